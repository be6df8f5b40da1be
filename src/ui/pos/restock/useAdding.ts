import { reactive } from 'vue';
import type { ListColumn } from '../../components/common/widget-types';
import type { ChosenPrice } from '../../composables/supplier-offers';
import { useAction } from '../../composables/useAction';
import { type BoardRow, candidateOf } from './board-rows';
import type { BoardSupply } from './board-supply';
import type { ReabStore } from './reab-store';

/** How a list's products get into the order: how many stands beside each, and `add` asks the board for the rest. */
export function useAdding(
  board: ReabStore,
  supply: BoardSupply,
  /** The supplier whose goods the list shows, where it shows one's only. */
  asked: () => Pick<ChosenPrice, 'supplierId' | 'supplierName'> | undefined = () => undefined,
) {
  /** Each warehouse needs its own. */
  const typed = reactive(new Map<string, number>());
  const keyOf = (productId: string) => `${board.locationId}|${productId}`;
  const quantityOf = ({ productId, suggestedQty }: BoardRow) =>
    typed.get(keyOf(productId)) ?? Math.max(0, Math.round(suggestedQty));
  const { run } = useAction();

  return {
    quantityOf,
    type: (productId: string, quantity: number) => typed.set(keyOf(productId), quantity),
    add: (row: BoardRow) =>
      run(async () => {
        const place = board.locationId;
        const quotes = await supply.quotesFor(row.productId);
        if (place !== board.locationId) return;
        const line = board.cartLine(row.productId);
        board.requestAdd(candidateOf(row, quotes, quantityOf(row), { line, asked: asked() }));
      }),
  };
}

/** What a list needs to order from it: only for who may see what goods cost. */
export const orderingColumns = (priceTitle: string): ListColumn<BoardRow>[] => [
  { key: 'price', title: priceTitle, width: '108px' },
  { key: 'quantity', title: 'Cantidad', width: '100px' },
  { key: 'add', title: 'Añadir', untitled: true, side: 'right', width: '68px' },
];

export type Adding = ReturnType<typeof useAdding>;
