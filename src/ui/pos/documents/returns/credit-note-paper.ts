import { formatFiscalNumber } from '../../../../core/domain/document-numbers';
import { roundMoney } from '../../../../core/domain/rounding';
import type { ReceiptFiscal } from '../../../../core/types/fiscal';
import type { ReceiptCreditNote } from '../../../../core/types/returns';
import type { SaleReturnListRow } from '../../../../core/types/sale-lists';
import { letterhead } from '../../../print/letterhead';
import { fiscalCodes } from '../../../print/qr-sunat';
import { moneyText, type ReceiptPrintDoc } from '../../../print/receipt-doc';
import type { usePos } from '../../../stores/pos-store';
import { dateAndTime, feeOf, reasonOf, refundsOfRow } from './return-texts';

interface CreditNotePaperOptions {
  logo: 'ticket' | 'colour';
  /** The comprobante of the returned sale. */
  original: ReceiptFiscal | null | undefined;
  labelOf: (methodCode: string) => string;
  /** What the customer comes back with, and what it holds. */
  voucher?: { code: string; balance?: number };
}

/** A paper for each credit note of a return; without an electronic one it has an internal note. */
export const creditNotePapers = (
  pos: ReturnType<typeof usePos>,
  row: SaleReturnListRow,
  options: CreditNotePaperOptions,
): Promise<ReceiptPrintDoc[]> =>
  Promise.all(
    row.creditNotes.length > 0
      ? row.creditNotes.map((note) => creditNotePaper(pos, row, options, note))
      : [creditNotePaper(pos, row, options)],
  );

async function creditNotePaper(
  pos: ReturnType<typeof usePos>,
  row: SaleReturnListRow,
  { logo, original, labelOf, voucher }: CreditNotePaperOptions,
  note?: ReceiptCreditNote,
): Promise<ReceiptPrintDoc> {
  const { documentNumber, customerName, customerDoc } = row;
  const { fiscal, credits = original } = note ?? {};
  const total = note?.total ?? row.total;
  const taxTotal = note?.igv ?? row.taxTotal;
  const fee = feeOf(row);
  const head = await letterhead(pos, { logo });
  const codes =
    fiscal &&
    (await fiscalCodes(pos, {
      ...fiscal,
      igv: taxTotal,
      total,
      fechaISO: fiscal.emittedAt || row.date,
      docCliente: customerDoc,
    }));
  return {
    ...head,
    headline: head.headline || 'Nota de crédito',
    title: `Nota de crédito ${fiscal ? formatFiscalNumber(fiscal) : documentNumber}`.trim(),
    metaLine: `Código de devolución: ${documentNumber || '—'} · ${dateAndTime(row.date)}`,
    ...(fiscal ? { fiscal, fiscalQrSvg: codes?.fiscalQrSvg } : { docTitle: 'NOTA DE CRÉDITO INTERNA' }),
    ...(customerName && { cliente: { nombre: customerName, doc: customerDoc } }),
    modifica: {
      ...(credits
        ? { tipo: credits.tipo === 'factura' ? 'Factura' : 'Boleta', numero: formatFiscalNumber(credits) }
        : { tipo: 'Venta', numero: row.saleNumber }),
      motivo: reasonOf(row),
    },
    lines: row.items.map(({ name, unitCode, quantity, unitPrice, credit }) => ({
      name,
      unitCode,
      quantity,
      unitPrice,
      lineTotal: credit,
    })),
    // What the sale's other documents said has a note of its own.
    ...(total < row.total && {
      previos: [
        { label: 'Total de la devolución', value: moneyText(head.sym, row.total) },
        { label: 'En otros comprobantes', value: `− ${moneyText(head.sym, roundMoney(row.total - total))}` },
      ],
    }),
    payments: [
      ...refundsOfRow(row).map(({ methodCode, amount }) => ({ label: `Reembolso ${labelOf(methodCode)}`, amount })),
      // Without it the customer wonders where the rest of the credit went.
      ...(fee > 0 ? [{ label: 'Cargo por reposición', amount: fee }] : []),
    ],
    subtotal: note?.base ?? row.subtotal,
    taxTotal,
    total,
    ...(voucher && {
      avisosTitulo: 'VALE PARA TU PRÓXIMA COMPRA',
      avisos: [
        { label: 'Código', value: voucher.code, strong: true },
        ...(voucher.balance === undefined
          ? []
          : [{ label: 'Saldo a favor', value: moneyText(head.sym, voucher.balance) }]),
      ],
    }),
  };
}
