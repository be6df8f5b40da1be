/** Halves go up, also below zero; the same double arithmetic everywhere, so that screen and core agree to the cent. */
export function roundTo(value: number, decimals: number) {
  const factor = 10 ** decimals;
  return Math.floor(value * factor + 0.5) / factor;
}

export const roundMoney = (value: number) => roundTo(value, 2);

export const roundQuantity = (value: number) => roundTo(value, 4);
