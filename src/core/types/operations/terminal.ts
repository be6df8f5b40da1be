import type { RoleCode } from '../actor';
import type { CoreSnapshot } from '../snapshot';
import type { Authorizer, CashTakeover, SignInResult } from '../workers';
import type { PackingTable } from './form';

/** The terminal's own state: start-up, shift, the location it works from. */
export interface TerminalOperations {
  initialize(): void;
  getState(): CoreSnapshot;
  setRole(role: RoleCode): void;
  signInWorker(cashierId: string, pin: string): SignInResult;
  authorizeBySupervisor(cashierId: string, pin: string): { userId: string; name: string; role: RoleCode };
  listAuthorizers(): Authorizer[];
  signOutWorker(): void;
  lockWorker(): void;
  cashTakeover(): CashTakeover | null;
  /** Empty while the terminal is tied to no location. */
  getTerminalLocationId(): string;
  setTerminalLocation(locationId: string): void;
  /** Null: the worker may use every location. */
  getAllowedLocations(): string[] | null;
  getTerminalSiteId(): string;
  /** How people call this terminal, or the one with that id. */
  currentTerminalLabel(terminalId?: string): string;
}

export const terminalOperations: PackingTable<TerminalOperations> = {
  initialize: 'none',
  getState: 'none',
  setRole: 'given',
  signInWorker: ['cashierId', 'pin'],
  authorizeBySupervisor: ['cashierId', 'pin'],
  listAuthorizers: 'none',
  signOutWorker: 'none',
  lockWorker: 'none',
  cashTakeover: 'none',
  getTerminalLocationId: 'none',
  setTerminalLocation: 'given',
  getAllowedLocations: 'none',
  getTerminalSiteId: 'none',
  currentTerminalLabel: 'given',
};
