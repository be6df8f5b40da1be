import { ventanaDePeriodo } from '../../composables/periodo';

/** Two days of a filter, both included; an empty one leaves its side open. */
interface Days {
  from: string;
  to: string;
}

/** Before any shop of today sold anything. */
export const FIRST_DAY = '2000-01-01';
const LAST_DAY = '2999-12-31';

/** While a year is typed its field already tells 0002, 0020 and 0202: days that nobody means. */
const whole = (day: string) => (day >= FIRST_DAY ? day : '');

export const daysTyped = ({ from, to }: Days): Days => ({ from: whole(from), to: whole(to) });

/** As instants, which thousands of rows are quickly compared with. The second lies outside. */
export const spanOfDays = ({ from, to }: Days): Days =>
  ventanaDePeriodo({ modo: 'custom', desde: from || FIRST_DAY, hasta: to || LAST_DAY }) ?? { from: '', to: '' };
