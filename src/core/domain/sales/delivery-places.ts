import type { DeliveryLocation } from '../../types/customers';
import type { UbigeoRow } from '../settings/ubigeo-catalog';

export const deliveryPlace = (address: string, ubigeo: UbigeoRow | null | undefined): DeliveryLocation => ({
  address: address.trim(),
  ...(ubigeo && {
    ubigeo: ubigeo.codigo,
    department: ubigeo.departamento,
    province: ubigeo.provincia,
    district: ubigeo.distrito,
  }),
});

/** "MIRAFLORES · LIMA · LIMA", or nothing for a place without district. */
export const districtLine = ({ department, province, district }: DeliveryLocation) =>
  district ? [district, province, department].filter(Boolean).join(' · ') : '';
