import type { BusinessProfile } from '../../types/tenant-config';
import { withoutAccents } from '../text';
import { UBIGEO_TABLE } from './ubigeo-data';

/** A district. Its code has two digits for the department, two for the province and two for the district itself. */
export interface UbigeoRow {
  codigo: string;
  departamento: string;
  provincia: string;
  distrito: string;
}

let table: readonly UbigeoRow[] | undefined;

/** All districts, by code. */
export function ubigeoTable(): readonly UbigeoRow[] {
  table ??= UBIGEO_TABLE.split('\n').map((line) => {
    const [codigo = '', departamento = '', provincia = '', distrito = ''] = line.split('|');
    return { codigo, departamento, provincia, distrito };
  });
  return table;
}

export function ubigeoPorCodigo(code: string | null | undefined) {
  const wanted = code?.trim();
  return ubigeoTable().find(({ codigo }) => codigo === wanted);
}

const byName = (one: string, other: string) => one.localeCompare(other, 'es');
const distinctSorted = (names: string[]) => [...new Set(names)].sort(byName);

export const departamentos = () => distinctSorted(ubigeoTable().map(({ departamento }) => departamento));

export const provinciasDe = (department: string) =>
  distinctSorted(
    ubigeoTable()
      .filter(({ departamento }) => departamento === department)
      .map(({ provincia }) => provincia),
  );

export const distritosDe = (department: string, province: string) =>
  ubigeoTable()
    .filter(({ departamento, provincia }) => departamento === department && provincia === province)
    .sort((one, other) => byName(one.distrito, other.distrito));

const comparable = (name: string) => withoutAccents(name.toUpperCase()).trim();

/** The district that an address names at its end, as in "Av. Larco 345 LIMA - LIMA - MIRAFLORES". */
export function ubigeoDesdeDireccion(address: string | null | undefined): UbigeoRow | undefined {
  const [district, province, streetAndDepartment] = (address ?? '')
    .split(/\s+-\s+/)
    .map(comparable)
    .reverse();
  if (!district || !province || !streetAndDepartment) return undefined;
  const candidates = ubigeoTable().filter(
    ({ distrito, provincia }) => comparable(distrito) === district && comparable(provincia) === province,
  );
  const inDepartment = candidates.filter(({ departamento }) => streetAndDepartment.endsWith(comparable(departamento)));
  if (inDepartment.length === 1) return inDepartment[0];
  return candidates.length === 1 ? candidates[0] : undefined;
}

/** The address with department, province and district at its end, as fiscal documents print it. */
export function direccionCompleta(address: string | null | undefined, code?: string | null) {
  const given = address?.trim();
  if (!given) return undefined;
  const row = ubigeoPorCodigo(code);
  if (!row || ubigeoDesdeDireccion(given) || comparable(given).endsWith(comparable(row.distrito))) return given;
  return `${given} ${row.departamento} - ${row.provincia} - ${row.distrito}`;
}

export const direccionDelNegocio = (profile: Pick<BusinessProfile, 'address' | 'addressUbigeo'> | null | undefined) =>
  direccionCompleta(profile?.address, profile?.addressUbigeo) ?? '';
