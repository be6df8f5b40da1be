import type { UNIDADES_DE_SERVICIO } from '../../../../core/domain/catalogue/unit-catalog';
import { SERVICE_LINE_PRODUCT_ID } from '../../../../core/domain/documents/service-lines';
import { IGV_STANDARD_RATE, splitLineTax } from '../../../../core/domain/tax';
import type { SaleLineInput } from '../../../../core/types/sales';

/** A service in the seller's own words; amounts as typed. */
export interface ServiceInvoiceLine {
  id: number;
  descripcion: string;
  unidad: (typeof UNIDADES_DE_SERVICIO)[number]['code'];
  cantidad: number | '';
  precio: number | '';
}

let lastId = 0;
export const newServiceLine = (): ServiceInvoiceLine => ({
  id: ++lastId,
  descripcion: '',
  unidad: 'ZZ',
  cantidad: 1,
  precio: '',
});

export const serviceAmounts = ({ cantidad, precio }: ServiceInvoiceLine, pricesIncludeIgv: boolean) =>
  splitLineTax(Number(cantidad), Number(precio), IGV_STANDARD_RATE, pricesIncludeIgv);

export const isComplete = ({ descripcion, cantidad, precio }: ServiceInvoiceLine) =>
  descripcion.trim() !== '' && Number(cantidad) > 0 && Number(precio) > 0;

export const toSaleLine = ({ descripcion, unidad, cantidad, precio }: ServiceInvoiceLine): SaleLineInput => ({
  kind: 'service',
  productId: SERVICE_LINE_PRODUCT_ID,
  sku: '',
  name: descripcion.trim(),
  quantity: Number(cantidad),
  unitPrice: Number(precio),
  taxRate: IGV_STANDARD_RATE,
  unitCode: unidad,
});
