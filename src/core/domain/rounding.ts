/** Rounds halves up, also below zero. Screen and core use the same arithmetic, so that they agree to the cent. */
export function roundTo(value: number, decimals: number) {
  const factor = 10 ** decimals;
  return Math.floor(value * factor + 0.5) / factor;
}

export const roundMoney = (value: number) => roundTo(value, 2);

/** Rounds as facturas do: 1.005 becomes 1.01, although the computer holds it as slightly less. */
export const facturaCents = (value: number) => roundMoney(value + Number.EPSILON);

export const roundQuantity = (value: number) => roundTo(value, 4);

/** Adds up amounts and rounds to the cent after each of them, as a till does. */
export const sumMoney = (amounts: Iterable<number>) => {
  let sum = 0;
  for (const amount of amounts) sum = roundMoney(sum + amount);
  return sum;
};

/**
 * How many times a part fits completely into a quantity. Dividing decimals may give slightly too little: 0.3 / 0.1 is
 * less than 3.
 */
export const wholeTimes = (quantity: number, part: number) => Math.floor(quantity / part + 1e-9);
