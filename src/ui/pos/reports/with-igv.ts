/** Whether an amount with IGV tells more than the one without: it is known, and another one. */
export const showsGross = (net: number, gross: number | undefined) =>
  gross !== undefined && Math.abs(gross - net) >= 0.005;
