/** Returnable containers on a cash movement, with the deposit that was asked for them at that time. */
export interface EnvaseLine {
  code: string;
  label: string;
  /** Whole units. */
  quantity: number;
  /** Per unit. */
  deposit: number;
}

/** Containers of one type that customers hold, over all shifts. */
export interface EnvasesEnLaCalleRow {
  code: string;
  label: string;
  salieron: number;
  volvieron: number;
  /** Negative if more containers came back than were recorded as given out. */
  enLaCalle: number;
  /** Deposit money held for them. */
  garantia: number;
}

/** Containers of one type that moved in one shift. */
export interface EnvasesDelTurnoRow {
  code: string;
  label: string;
  salieron: number;
  volvieron: number;
  /** Deposits taken less deposits given back. */
  neto: number;
}
