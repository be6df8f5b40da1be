import type { SaleAdvance, SalePayment, SaleTotals } from '../../types/sales';
import { roundMoney, roundTo } from '../rounding';
import { IGV_STANDARD_RATE } from '../tax';

/** What a final receipt takes off for money that earlier documents already invoiced. */
export interface AdvanceDeduction {
  importeAnticipos: number;
  /** Without IGV. */
  valorAnticipos: number;
  subtotal: number;
  igv: number;
  aPagar: number;
}

/** What is paid ahead for exempt goods has no IGV either. */
export const igvRateOfAdvances = ({ taxTotal }: Pick<SaleTotals, 'taxTotal'>) => (taxTotal > 0 ? IGV_STANDARD_RATE : 0);

export function deducirAnticipos(
  { subtotal, taxTotal, total }: SaleTotals,
  advances: readonly { importe: number }[],
  igvPercentage = 100 * igvRateOfAdvances({ taxTotal }),
): AdvanceDeduction | null {
  const importeAnticipos = roundMoney(advances.reduce((sum, { importe }) => sum + importe, 0));
  if (importeAnticipos <= 0) return null;
  const rate = igvPercentage / 100;
  const valorAnticipos = roundMoney(importeAnticipos / (1 + rate));
  return {
    importeAnticipos,
    valorAnticipos,
    subtotal: roundMoney(subtotal - valorAnticipos),
    igv: roundMoney(taxTotal - roundTo(valorAnticipos * rate, 6)),
    aPagar: roundMoney(total - importeAnticipos),
  };
}

/** The one line of an advance's own receipt, in the words that the tax authority expects. */
export const descripcionAnticipo = (documentNumber: string) => `Anticipo ${documentNumber}****Pago Anticipado***`;

/** When each payment was taken. Old payments of a layaway have no time of their own; the advance made with them has. */
export const fechaDePagoHeredada = (
  payments: readonly (Pick<SalePayment, 'amount'> & Partial<Pick<SalePayment, 'at'>>)[],
  advances: readonly Pick<SaleAdvance, 'amount' | 'at'>[] = [],
) =>
  payments.map(({ amount, at }, index) => {
    const advance = advances[index];
    return at || (advance && Math.abs(advance.amount - amount) < 0.005 ? advance.at : undefined);
  });
