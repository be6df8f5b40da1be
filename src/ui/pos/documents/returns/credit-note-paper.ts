import { formatFiscalNumber } from '../../../../core/domain/document-numbers';
import type { ReceiptFiscal } from '../../../../core/types/fiscal';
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

/** What a credit note says on paper. Its base and tax are the stored ones: paper doesn't reckon. */
export async function creditNotePaper(
  pos: ReturnType<typeof usePos>,
  row: SaleReturnListRow,
  { logo, original, labelOf, voucher }: CreditNotePaperOptions,
): Promise<ReceiptPrintDoc> {
  const { documentNumber, fiscal, customerName, customerDoc, subtotal, taxTotal, total } = row;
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
      ...(original
        ? { tipo: original.tipo === 'factura' ? 'Factura' : 'Boleta', numero: formatFiscalNumber(original) }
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
    payments: [
      ...refundsOfRow(row).map(({ methodCode, amount }) => ({ label: `Reembolso ${labelOf(methodCode)}`, amount })),
      // Without it the customer wonders where the rest of the credit went.
      ...(fee > 0 ? [{ label: 'Cargo por reposición', amount: fee }] : []),
    ],
    subtotal,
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
