import type { Actor } from './actor';
import type {
  RestockCapacity,
  RestockMinutes,
  ShopFloorChange,
  StockChange,
  StoreRestockClaimReadModel,
} from './store-restock';

/** A transfer that refilled the shop floor. */
export interface RestockTransfer {
  at: string;
  /** "unmarked": made by a sale, because there was too little on the shelf. */
  kind: 'marked' | 'unmarked';
  /** Somebody had said "Lo llevo". */
  conLoLlevo: boolean;
  unidades: number;
}

export interface RestockShift {
  sessionId: string;
  openedAt: string;
  openedBy: string;
  closedAt?: string;
  closedBy?: string;
}

/** What the report is made from. The stock changes begin seven days before the period, oldest first. */
export interface RestockControlInput {
  desde: string;
  hasta: string;
  ahora: string;
  /** Time zone of the business. */
  zona: string;
  minutos: RestockMinutes;
  /** The products that are followed. */
  productos: readonly string[];
  /** Only for products whose reorder point is below the capacity. */
  puntoDeReposicion?: ReadonlyMap<string, number>;
  tiendaHoy: ReadonlyMap<string, number>;
  almacenHoy: ReadonlyMap<string, number>;
  movTienda: readonly ShopFloorChange[];
  movAlmacen: readonly StockChange[];
  claims: readonly Pick<
    StoreRestockClaimReadModel,
    'claimId' | 'productId' | 'claimedBy' | 'claimedAt' | 'closedAt' | 'status' | 'quantity'
  >[];
  traslados: readonly RestockTransfer[];
  turnos?: readonly RestockShift[];
  capacidades?: ReadonlyMap<string, RestockCapacity>;
  /** Sale price of a base unit. */
  precios?: ReadonlyMap<string, number>;
}

/** How long products were missing on the shelf, with and without stock in the warehouses. */
export interface EmptyShelfMinutes {
  agotadoConStockMin: number;
  productosAgotadosConStock: number;
  agotadoSinStockMin: number;
}

/** Restocks of the shop floor. "noMarcadas" were made by a sale, "deCierre" in a round without "Lo llevo". */
export interface RestockCounts {
  noMarcadas: number;
  unidadesNoMarcadas: number;
  reposicionesDeCierre: number;
  unidadesDeCierre: number;
}

export interface RestockControlDayRow extends EmptyShelfMinutes, RestockCounts {
  dia: string;
}

export interface RestockControlShiftRow extends EmptyShelfMinutes, RestockCounts {
  sessionId: string;
  openedAt: string;
  closedAt?: string;
  openedBy: string;
  responsable: string;
  /** What was still missing on the shelves when the shift was closed, although the warehouses had it. */
  alCierre?: { productos: number; unidades: number };
}

export interface RestockControlWorkerRow {
  workerId: string;
  repuso: number;
  unidades: number;
  atrasadas: number;
  soltadas: number;
  sinMarcar: number;
  cierres: number;
  cierresSinReponer: number;
  /**
   * Minutes from the moment when goods are needed until somebody says "Lo llevo". This and the three fields below are
   * absent if there is nothing to measure.
   */
  empezarPromMin?: number;
  empezarPeorMin?: number;
  /** Minutes from "Lo llevo" to the shelf. */
  terminarPromMin?: number;
  terminarPeorMin?: number;
}

export interface RestockControlProductRow {
  productId: string;
  minConStock: number;
  minSinStock: number;
  /** How often it was missing while the warehouses had it. */
  veces: number;
  ventaPerdida: number;
  ventaPerdidaSinStock: number;
}

export interface RestockControlReport {
  trabajadores: RestockControlWorkerRow[];
  dias: RestockControlDayRow[];
  turnos: RestockControlShiftRow[];
  agotadosConStockAhora: number;
  resumen: {
    ventaPerdida: number;
    ventaPerdidaSinStock: number;
    /** From 0 to 1; absent without opening time or products. */
    disponibilidad?: number;
    reposiciones: number;
    aTiempo: number;
  };
  faltantes: RestockControlProductRow[];
}

export interface StoreRestockControlQuery {
  actor: Actor;
  siteId: string;
  desde: string;
  hasta: string;
}

export interface StoreRestockControl extends RestockControlReport {
  siteId: string;
  desde: string;
  hasta: string;
  zona: string;
  minutos: RestockMinutes;
}
