/** The report of goods taken out of carts before they were charged. Off: nothing is recorded and no screen shows it. */
export const CONTROL_DE_CAJA_ACTIVO: boolean = false;
