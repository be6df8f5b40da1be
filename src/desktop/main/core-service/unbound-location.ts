/** A terminal that works from no location yet. */
export const UNBOUND_LOCATION = '';
