import { onMounted, shallowRef } from 'vue';
import { usePos } from '../stores/pos-store';

/** The warehouses in which the worker may work. Null means all. */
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
 * The terminal's own place, as the first choice of a screen. Empty if the worker may not work there: the screen doesn't
 * offer it, and the core would refuse.
 */
export async function almacenPropio() {
  const pos = usePos();
  const [own, allowed] = await Promise.all([
    pos.getTerminalLocationId().catch(() => ''),
    pos.getAllowedLocations().catch(() => null),
  ]);
  return !allowed || allowed.includes(own) ? own : '';
}
