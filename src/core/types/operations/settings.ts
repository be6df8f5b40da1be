import type {
  PaymentMethod,
  TenantConfig,
  UpdateBusinessProfileCommand,
  UpdatePoliciesCommand,
} from '../tenant-config';
import type { PackingTable, Request } from './form';

/** The company's configuration, and what the bell shows. */
export interface SettingsOperations {
  getTenantConfig(): TenantConfig | null;
  updatePaymentMethods(paymentMethods: PaymentMethod[]): TenantConfig;
  updatePolicies(changes: Request<UpdatePoliciesCommand>): TenantConfig;
  updateBusinessProfile(profile: Request<UpdateBusinessProfileCommand>): TenantConfig;
  markNotificationRead(notificationId: string): void;
}

export const settingsOperations: PackingTable<SettingsOperations> = {
  getTenantConfig: 'none',
  updatePaymentMethods: 'given',
  updatePolicies: 'given',
  updateBusinessProfile: 'given',
  markNotificationRead: 'given',
};
