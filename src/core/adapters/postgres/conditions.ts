/*
 * Conditions that an index covers: the database takes it only for a query that says the same, so both sides take it
 * from here.
 */

/** Sales that keep goods or money of a customer. */
export const SET_ASIDE = `((status = 'open' AND jsonb_typeof(advances) = 'array' AND advances <> '[]')
  OR (status = 'paid' AND delivery_status IN ('pending', 'partial')))`;
/** Sold without stock, at least in part. */
export const WITHOUT_STOCK = `(status = 'paid' AND jsonb_path_exists(items, '$[*] ? (@.provisionalQuantity > 0)'))`;
