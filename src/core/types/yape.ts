/** An incoming Yape as the shop's phone reported it. */
export interface AvisoYape {
  avisoId: string;
  monto: number;
  /** The payer, as the notification names them. */
  nombre: string;
  publicadoAt: string;
}

/** Who saw a Yape payment arrive, and in which account. */
export interface YapeStamp {
  numero: string;
  titular: string;
  verificadoPor: string;
  verificadoAt: string;
  /** "aviso": confirmed by the phone's notice; "manual": by looking at the phone. */
  via: 'aviso' | 'manual';
  avisoId?: string;
  pagador?: string;
}

/** The cashier's confirmation as the window sends it with a payment. A `YapeStamp` is stored in its place. */
export interface YapeConfirmation {
  yapeVerificado?: boolean;
  yapeAviso?: { avisoId: string; pagador: string };
}
