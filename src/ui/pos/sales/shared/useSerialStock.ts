import { shallowRef } from 'vue';
import { serialKey } from '../../../../core/domain/stock/serials';
import { usePos } from '../../../stores/pos-store';

/** The pieces of a list that people type or scan: one a line, or between commas. */
export const splitSerials = (text: string) =>
  text
    .split(/[\n,]/)
    .map((serial) => serial.trim())
    .filter(Boolean);

/** After a refusal: what is scanned next takes the place of the serial that was read last. */
export function selectLatestSerial({ target }: Event) {
  if (!(target instanceof HTMLTextAreaElement)) return;
  const { value } = target;
  target.setSelectionRange(Math.max(value.lastIndexOf(','), value.lastIndexOf('\n')) + 1, value.length);
}

/** Checks typed serial numbers against the stock of one product, wherever its units lie. */
export function useSerialStock(pos = usePos()) {
  /** As they are written in the stock; nothing until it is known. */
  const inStock = shallowRef<ReadonlyMap<string, string>>();
  let asked = '';

  return {
    async cargar(productId: string) {
      asked = productId;
      inStock.value = undefined;
      const layers = await pos.listInventoryLayers(productId).catch(() => undefined);
      // Another product may have been picked in the meantime.
      if (asked !== productId || !layers) return;
      const held = layers.filter(({ remainingQuantity }) => remainingQuantity > 0);
      const serials = held.flatMap(({ serialNumbers }) => serialNumbers ?? []);
      inStock.value = new Map(serials.map((serial) => [serialKey(serial), serial]));
    },

    asInStock: (serial: string) => inStock.value?.get(serialKey(serial)) ?? serial,

    /** Why these can't be sold, or nothing. */
    problema(serials: readonly string[], inThisSale: ReadonlySet<string> = new Set()): string {
      if (serials.length === 0) return 'Ingresa al menos una serie.';
      if (new Set(serials.map(serialKey)).size < serials.length) return 'Hay números de serie repetidos.';
      const sold = new Set([...inThisSale].map(serialKey));
      const repeated = serials.find((serial) => sold.has(serialKey(serial)));
      if (repeated) return `La serie ${repeated} ya está en esta venta.`;
      const stock = inStock.value;
      if (!stock) return '';
      if (stock.size === 0) return 'No hay unidades de este producto en ningún almacén.';
      const missing = serials.find((serial) => !stock.has(serialKey(serial)));
      return missing ? `La serie ${missing} no está en stock.` : '';
    },
  };
}
