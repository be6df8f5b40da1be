import { describe, expect, it } from 'vitest';
import {
  departamentos,
  direccionCompleta,
  direccionDelNegocio,
  distritosDe,
  provinciasDe,
  ubigeoDesdeDireccion,
  ubigeoPorCodigo,
  ubigeoTable,
} from './ubigeo-catalog';

describe('the district table', () => {
  it('holds every district under a code of its own, in order', () => {
    const codes = ubigeoTable().map(({ codigo }) => codigo);
    expect(codes.length).toBeGreaterThan(1850);
    expect(codes.every((code) => /^\d{6}$/.test(code))).toBe(true);
    expect(codes).toEqual([...new Set(codes)].sort());
    expect(ubigeoTable().every(({ provincia, distrito }) => provincia && distrito)).toBe(true);
  });

  it('feeds the three selectors', () => {
    expect(departamentos()).toHaveLength(25);
    expect(provinciasDe('CALLAO')).toEqual(['CALLAO']);
    expect(provinciasDe('NARNIA')).toEqual([]);
    expect(distritosDe('LIMA', 'LIMA').map(({ distrito }) => distrito)).toContain('MIRAFLORES');
    expect(ubigeoPorCodigo(' 250401 ')).toMatchObject({ departamento: 'UCAYALI', distrito: 'PURUS' });
  });
});

describe('the end of an address', () => {
  it.each([
    ['Av. Larco 345 LIMA - LIMA - MIRAFLORES', '150122'],
    ['Jr. Unión 12 Áncash - Huaraz - Huaráz', '020101'],
    ['LIMA - MIRAFLORES', undefined],
    ['Av. Larco 345-B', undefined],
    ['', undefined],
  ])('%s names district %s', (address, code) => {
    expect(ubigeoDesdeDireccion(address)?.codigo).toBe(code);
  });

  it.each([
    ['Av. Grau 100', '150101', 'Av. Grau 100 LIMA - LIMA - LIMA'],
    ['Av. Larco 345 LIMA - LIMA - MIRAFLORES', '150122', 'Av. Larco 345 LIMA - LIMA - MIRAFLORES'],
    ['Av. Larco 345, Miraflores', '150122', 'Av. Larco 345, Miraflores'],
    [' Av. Grau 100 ', '999999', 'Av. Grau 100'],
    ['  ', '150101', undefined],
  ])('%s with code %s becomes %s', (address, code, complete) => {
    expect(direccionCompleta(address, code)).toBe(complete);
    expect(direccionDelNegocio({ address, addressUbigeo: code })).toBe(complete ?? '');
  });
});
