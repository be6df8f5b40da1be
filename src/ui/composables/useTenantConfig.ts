import { computed, effectScope, readonly, shallowRef, watch } from 'vue';
import type { TenantConfig } from '../../core/types/tenant-config';
import { usePos } from '../stores/pos-store';

/** What is known of the company's configuration; an absent policy reads as its default. */
type KnownConfig = Partial<TenantConfig>;

const config = shallowRef<KnownConfig>({});
const asked = shallowRef(false);
let following = false;
let latest = 0;

async function read() {
  const turn = ++latest;
  try {
    const answer = await usePos().getTenantConfig();
    if (turn === latest) config.value = answer ?? {};
  } catch {
    // The last known configuration stays in force.
  }
  if (turn === latest) asked.value = true;
}

/** One reading per change of the company serves the whole window; it belongs to no screen, so it outlives them all. */
function follow() {
  if (following) return;
  following = true;
  const pos = usePos();
  effectScope(true).run(() =>
    watch(
      () => pos.isInitialized && `${pos.tenantId} ${pos.areaVersions.tenant}`,
      (version) => {
        if (version) void read();
      },
      { immediate: true },
    ),
  );
}

/** The company's configuration, always the newest one; `settled` once it was asked for, well or badly. */
export function useTenantConfig() {
  follow();
  return { config: readonly(config), settled: computed(() => asked.value) };
}

/** A configuration just saved, as the core answers it: in force at once, without waiting for the next reading. */
export function applyTenantConfig(saved: KnownConfig) {
  config.value = saved;
}
