import type { CoreApi, DesktopBridge } from '../../core/types/desktop-bridge';

/** The objects that the host gives this page; whatever it doesn't offer is absent. */
export const bridge = () => globalThis as unknown as Partial<DesktopBridge> & { coreApi: CoreApi };
