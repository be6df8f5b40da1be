import type { SaleLineInput } from '../../types/sales';
import { UNIDADES_DE_SERVICIO } from '../catalogue/unit-catalog';
import { DomainError } from '../domain-error';

/** Every free-text service line has this product id. */
export const SERVICE_LINE_PRODUCT_ID = 'servicio';

export const esLineaDeServicio = (line: Pick<SaleLineInput, 'kind'>) => line.kind === 'service';

/** Checks a service line. Lines with goods aren't checked. */
export function assertLineaDeServicio(line: Pick<SaleLineInput, 'kind' | 'productId' | 'name' | 'unitCode'>) {
  if (!esLineaDeServicio(line)) return;
  if (line.productId !== SERVICE_LINE_PRODUCT_ID) {
    throw new DomainError('Una línea de servicio no lleva producto del catálogo.');
  }
  const description = line.name.trim();
  if (!description) throw new DomainError('Cada servicio necesita una descripción.');
  if (description.length > 500) {
    throw new DomainError('La descripción del servicio no puede pasar de 500 caracteres.');
  }
  if (!UNIDADES_DE_SERVICIO.some(({ code }) => code === line.unitCode)) {
    throw new DomainError('Un servicio se factura por servicio (ZZ) o por hora (HUR).');
  }
}
