import { unbroken } from '../../composables/useMoney';
import type { ListColumn } from './widget-types';

/**
 * What columns without room of their own say in the cell of that one: two lines where one is too long, an amount whole.
 */
export const textsUnder = <Row>(key: string, stowed: readonly Pick<ListColumn<Row>, 'under'>[], row: Row) =>
  stowed.flatMap(({ under }) => (under?.key === key && under.text(row)) || []).map(unbroken);
