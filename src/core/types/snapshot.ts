import type { PermissionKey, RoleCode } from './actor';
import type { AreaVersions } from './areas';
import type { PaymentMethod } from './tenant-config';

export type Workspace = 'real' | 'practice';

/** "active" with a connection to the company's backend, `offline` when the terminal works alone. */
export type SyncMode = 'active' | 'offline';

export interface SyncState {
  status: 'idle' | 'syncing' | 'error';
  lastSyncAt: string | null;
  lastError: string | null;
  lastBatchSize: number;
  /** How many events of this terminal the backend hasn't confirmed yet. Only the state of sending has it. */
  pendingCount?: number;
  /** How many of them are too large for the backend, even if each is sent alone. */
  tooLargeCount?: number;
}

export interface PullSyncState extends SyncState {
  lastNewCount: number;
  /** The backend has more than came in with the last turn. */
  moreFollows?: boolean;
  /** Set while the company's history is received for the first time. `until` is the time of the latest event so far. */
  receiving?: { until?: string } | null;
}

/** What the window may know about the worker on shift. */
export interface SnapshotWorker {
  userId: string;
  name: string;
  role: RoleCode;
  permissions: PermissionKey[];
}

/** The terminal's state, pushed to every window after each change. */
export interface CoreSnapshot {
  isInitialized: boolean;
  initError: string | null;
  syncMode: SyncMode;
  syncState: SyncState;
  pullSyncState: PullSyncState;
  /** Raised when stored data changed, for the screens that name no areas. */
  dataVersion: number;
  /** The same for each area, for the screens that name the areas they show. */
  areaVersions: AreaVersions;
  paymentMethods: PaymentMethod[];
  backendUrl: string;
  tenantId: string;
  /** The company's name for display, " (Práctica)" behind it in the practice company. */
  tenantDisplayName: string;
  terminalId: string;
  terminalLabel: string;
  appVersion: string;
  currentRole: RoleCode;
  roles: RoleCode[];
  activeWorker: SnapshotWorker | null;
  permissions: PermissionKey[];
  workspace: Workspace;
  practiceSeedError: string;
  pantallaBloqueada: boolean;
  /** Why a worker's shift was ended, for the sign-in screen; empty: no reason to tell. */
  sessionNotice: string;
  practiceEnabled: boolean;
}
