import { useKeysInFront } from '../../../keys/keys-in-front';
import { isStrayText } from '../../../keys/stray-text';
import { selectoresDeClienteAbiertos } from '../customers/selectores-de-cliente';
import type { SaleTab } from '../sale-tab';

export const isDialogOpen = () => document.querySelector('[aria-modal="true"]') !== null;

interface SaleKeys {
  /** Function keys and what they do, beside F4 for the customer. */
  keys: Readonly<Record<string, () => unknown>>;
  /** To put the cursor where text that is typed nowhere belongs. */
  catchText: () => void;
}

/** The keys of a sale screen that act wherever the cursor stands, while it is in front and no dialog lies over it. */
export function useWindowKeys(sale: SaleTab, { keys, catchText }: SaleKeys) {
  const actions = new Map(Object.entries(keys));
  actions.set('F4', () => {
    if (selectoresDeClienteAbiertos.value === 0) sale.pickingCustomer = true;
  });

  function onKey(event: KeyboardEvent) {
    if (isDialogOpen()) return;
    const act = actions.get(event.key);
    if (act) {
      event.preventDefault();
      if (!event.repeat && !sale.busy && !sale.paying) act();
    } else if (isStrayText(event)) catchText();
  }

  useKeysInFront(onKey);
}
