import { almacenesDeCompra, arrivalOf } from '../../../core/domain/purchasing/purchases';
import { folioDeTraslado } from '../../../core/domain/stock/transfers';
import { compareText, fold } from '../../../core/domain/text';
import type { PurchaseListRow, PurchaseStatus } from '../../../core/types/purchases';
import type { TransferReadModel, TransferStatus } from '../../../core/types/transfers';
import { numeroDeRecepcion, proveedorDe } from './purchase-texts';

/** Goods that came in: from a supplier, or from another warehouse. */
export interface ReceptionHistoryRow {
  id: string;
  kind: 'compra' | 'transferencia';
  sourceId: string;
  docNumber: string;
  origin: string;
  destination: string;
  /** Where the goods went. */
  placeIds: readonly string[];
  lines: number;
  date: string;
  state: ReceptionState;
  operator: string;
  /** What is searched. */
  text: string;
  /** Its products, where the row knows them; receptions are found by theirs in the core. */
  productText: string;
}

export type ReceptionState = 'recibida' | 'parcial' | 'borrador';

export const RECEPTION_STATE_LABEL: Readonly<Record<ReceptionState, string>> = {
  recibida: 'Recibida',
  parcial: 'Parcial',
  borrador: 'Borrador',
};

const RECEIPT_STATES: Partial<Record<PurchaseStatus, ReceptionState>> = {
  received: 'recibida',
  approved: 'recibida',
  incomplete: 'parcial',
  draft: 'borrador',
};
const TRANSFER_STATES: Partial<Record<TransferStatus, ReceptionState>> = {
  received: 'recibida',
  partially_received: 'parcial',
};

interface Names {
  placeOf: (locationId: string) => string;
  operatorOf: (userId: string) => string;
}

type Row = Omit<ReceptionHistoryRow, 'text'>;

function receiptRow(receipt: PurchaseListRow, { placeOf, operatorOf }: Names): Row | undefined {
  const state = RECEIPT_STATES[receipt.status];
  if (!state) return undefined;
  const placeIds = receipt.locationIds.length > 0 ? receipt.locationIds : almacenesDeCompra({ ...receipt, items: [] });
  return {
    id: `p:${receipt.purchaseId}`,
    kind: 'compra',
    sourceId: receipt.purchaseId,
    docNumber: numeroDeRecepcion(receipt),
    origin: proveedorDe(receipt),
    destination: placeIds.map(placeOf).join(', '),
    placeIds,
    lines: receipt.itemCount,
    date: arrivalOf(receipt),
    state,
    operator: operatorOf(receipt.createdBy),
    productText: '',
  };
}

function transferRow(transfer: TransferReadModel, { placeOf, operatorOf }: Names): Row | undefined {
  const state = TRANSFER_STATES[transfer.status];
  if (!state) return undefined;
  const { transferId, destinationLocationId } = transfer;
  return {
    id: `t:${transferId}`,
    kind: 'transferencia',
    sourceId: transferId,
    docNumber: folioDeTraslado(transfer),
    origin: placeOf(transfer.sourceLocationId),
    destination: placeOf(destinationLocationId),
    placeIds: [destinationLocationId],
    lines: transfer.lines.length,
    date: transfer.receivedAt ?? transfer.shippedAt,
    state,
    operator: operatorOf(transfer.createdBy),
    productText: fold(transfer.lines.map(({ sku, name }) => `${sku} ${name}`).join('\n')),
  };
}

/** The newest first; what was called off or is still on its way isn't there. */
export function receptionHistory(
  receipts: readonly PurchaseListRow[],
  transfers: readonly TransferReadModel[],
  names: Names,
): ReceptionHistoryRow[] {
  // Years of receptions name few suppliers and places.
  const folded = new Map<string, string>();
  function foldOnce(text: string) {
    const known = folded.get(text) ?? fold(text);
    folded.set(text, known);
    return known;
  }
  const rows: ReceptionHistoryRow[] = [];
  function list(row: Row | undefined) {
    if (!row) return;
    const { docNumber, origin, destination, operator } = row;
    rows.push(Object.assign(row, { text: `${fold(docNumber)} ${foldOnce(`${origin} ${destination} ${operator}`)}` }));
  }
  for (const receipt of receipts) list(receiptRow(receipt, names));
  for (const transfer of transfers) list(transferRow(transfer, names));
  return rows.sort((one, other) => compareText(other.date, one.date));
}
