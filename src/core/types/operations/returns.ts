import type { DevolverVentaCommand, LineaDevolvibleView, ReturnsReport, SaleReturnReadModel } from '../returns';
import type { CorreccionDeVenta, CorregirVentaCommand } from '../sale-commands';
import type { DaysAsked, ReturnableSale, SaleListRow, SaleReturnListRow } from '../sale-lists';
import type { PackingTable, Request } from './form';

/** Sales as the lists show them, and what customers bring back of them. */
export interface ReturnsOperations {
  /**
   * Newest first. With `days` all sales of these days, otherwise the latest hundred and, however old, all that are open
   * or still have goods to hand over.
   */
  listSales(days?: DaysAsked): SaleListRow[];
  /** The newest two hundred paid ones. */
  listReturnableSales(): ReturnableSale[];
  listReturnableLines(saleId: string): LineaDevolvibleView[];
  devolverVenta(
    saleReturn: Request<DevolverVentaCommand, 'aplicadoAVenta'>,
  ): Pick<SaleReturnReadModel, 'storeCreditVoucher' | 'documentNumber'>;
  corregirVenta(correction: Request<CorregirVentaCommand>): CorreccionDeVenta;
  /** Newest first; with an id only that one. */
  listReturns(returnId?: string): SaleReturnListRow[];
  getReturnsReport(): ReturnsReport;
}

export const returnsOperations: PackingTable<ReturnsOperations> = {
  listSales: 'given',
  listReturnableSales: 'none',
  listReturnableLines: 'given',
  devolverVenta: 'given',
  corregirVenta: 'given',
  listReturns: 'given',
  getReturnsReport: 'none',
};
