import { deliveryPlace } from '../../../core/domain/sales/delivery-places';
import { ubigeoDesdeDireccion, ubigeoPorCodigo } from '../../../core/domain/settings/ubigeo-catalog';
import type { DeliveryLocation } from '../../../core/types/customers';

/** A place that the customer is known by. The key names it in the dialog, where "otra" stands for one still to type. */
export interface LugarConocido {
  key: string;
  lugar: DeliveryLocation;
  origen: 'Dirección del cliente' | 'Dirección de entrega guardada';
}

export const OTRA = 'otra';

const comparable = (address: string) => address.trim().toUpperCase();

/** The customer's own address first, then the saved ones that differ from it. */
export function lugaresConocidos(
  direccionCliente: string,
  ubigeoCliente: string | undefined,
  guardadas: readonly DeliveryLocation[],
): LugarConocido[] {
  const direccion = direccionCliente.trim();
  const lugares: LugarConocido[] = guardadas
    .map((lugar, index) => ({ key: `g${index}`, lugar, origen: 'Dirección de entrega guardada' as const }))
    .filter(({ lugar }) => comparable(lugar.address) !== comparable(direccion));
  if (!direccion) return lugares;
  const ubigeo = ubigeoPorCodigo(ubigeoCliente) ?? ubigeoDesdeDireccion(direccion);
  return [{ key: 'cliente', lugar: deliveryPlace(direccion, ubigeo), origen: 'Dirección del cliente' }, ...lugares];
}

/** The place chosen before; else a saved one, since the customer's own address is where the goods rarely go apart. */
export function lugarInicial(lugares: readonly LugarConocido[], actual: DeliveryLocation | null | undefined): string {
  const inicial = actual
    ? lugares.find(
        ({ lugar }) =>
          comparable(lugar.address) === comparable(actual.address) && (lugar.ubigeo ?? '') === (actual.ubigeo ?? ''),
      )
    : (lugares.find(({ key }) => key !== 'cliente') ?? lugares[0]);
  return inicial?.key ?? OTRA;
}
