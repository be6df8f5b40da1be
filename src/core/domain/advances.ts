import type { SaleTotals } from '../types/sales';
import { roundMoney, roundTo } from './rounding';

/** What a final receipt takes off for money that earlier documents already invoiced. */
export interface AdvanceDeduction {
  importeAnticipos: number;
  /** Without IGV. */
  valorAnticipos: number;
  subtotal: number;
  igv: number;
  aPagar: number;
}

export function deducirAnticipos(
  { subtotal, taxTotal, total }: SaleTotals,
  advances: readonly { importe: number }[],
  igvPercentage = 18,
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
