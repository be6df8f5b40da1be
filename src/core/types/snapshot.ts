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
  /** Events of this terminal that wait for the backend's word; only the sending side tells it. */
  pendingCount?: number;
  /** Those among them that the backend doesn't take even alone, for their size. */
  tooLargeCount?: number;
}

export interface PullSyncState extends SyncState {
  lastNewCount: number;
  /** While the company's history comes in for the first time: how far it is, as the moment of the latest event. */
  receiving?: { until?: string } | null;
}

/** The worker on shift, as the window may know of them. */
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
  /** The same by what changed, for the screens that say what they show. */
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
  sessionNotice: string;
  practiceEnabled: boolean;
}
