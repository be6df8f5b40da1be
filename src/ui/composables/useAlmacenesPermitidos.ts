import { onMounted, shallowRef } from 'vue';
import { usePos } from '../stores/pos-store';

/** The warehouses in which the worker on shift may operate; none listed means all of them. */
export function useAlmacenesPermitidos() {
  const pos = usePos();
  const permitidos = shallowRef<string[] | null>(null);

  async function cargar() {
    try {
      permitidos.value = await pos.getAllowedLocations();
    } catch {
      permitidos.value = null;
    }
  }

  const operaEn = (locationId: string | null | undefined) =>
    !permitidos.value || (!!locationId && permitidos.value.includes(locationId));

  onMounted(cargar);
  return { permitidos, operaEn, cargar };
}

/**
 * Where the terminal stands, for a screen to begin with. None where the worker on shift may not operate: the screen
 * doesn't offer that place, and the core refuses whatever is done there.
 */
export async function almacenPropio() {
  const pos = usePos();
  const [own, allowed] = await Promise.all([
    pos.getTerminalLocationId().catch(() => ''),
    pos.getAllowedLocations().catch(() => null),
  ]);
  return !allowed || allowed.includes(own) ? own : '';
}
