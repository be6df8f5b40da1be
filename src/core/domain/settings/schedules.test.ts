import { describe, expect, it } from 'vitest';
import { enZona, normalizarHorario, resumenHorario, trabajadoresDelLocal } from './schedules';

const day = { desde: '08:00', hasta: '17:00' };

describe('work schedules', () => {
  it('keeps the days with hours and nothing else', () => {
    const horario = { 1: { ...day, nota: 'x' }, 3: null, 5: { desde: '22:00', hasta: '06:00' } };
    expect(normalizarHorario(horario)).toEqual({ 1: day, 5: { desde: '22:00', hasta: '06:00' } });
    expect(normalizarHorario(null)).toEqual({});
  });

  it.each([
    [[day], 'El horario no tiene el formato esperado.'],
    [{ 8: day }, 'Día inválido en el horario: «8».'],
    [{ 3: { desde: '8:00', hasta: '16:00' } }, 'El miércoles tiene una hora inválida (usa HH:MM, p. ej. 08:00).'],
    [{ 6: { desde: '08:00' } }, 'El sábado tiene una hora inválida (usa HH:MM, p. ej. 08:00).'],
    [{ 1: { desde: '08:00', hasta: '08:00' } }, 'El lunes empieza y termina a la misma hora.'],
  ])('refuses %j', (horario, message) => {
    expect(() => normalizarHorario(horario)).toThrow(message);
  });

  it.each([
    [{}, 'Sin horario'],
    [{ 2: day }, 'martes, 8:00 a 17:00'],
    [{ 1: day, 2: day, 3: day, 4: day, 5: day }, 'lunes a viernes, 8:00 a 17:00'],
    [{ 1: day, 3: day }, 'lun 8:00 a 17:00 · mié 8:00 a 17:00'],
    [{ 6: day, 7: { desde: '10:30', hasta: '14:00' } }, 'sáb 8:00 a 17:00 · dom 10:30 a 14:00'],
  ])('sums up %j', (horario, summary) => {
    expect(resumenHorario(horario)).toBe(summary);
  });

  it('reads an instant on the clock of the shop, not of the machine', () => {
    expect(enZona('2025-01-06T04:30:00Z', 'America/Lima')).toEqual({ dia: 7, minutos: 1410, fecha: '2025-01-05' });
  });

  it('lists the workers of a site', () => {
    const everywhere = { name: 'Ana', locationIds: [] };
    const here = { name: 'Luz', locationIds: ['deposito', 'otra'] };
    const elsewhere = { name: 'Raúl', locationIds: ['otra'] };
    const workers = [everywhere, here, elsewhere];
    const siteOfLocation = (id: string) => (id === 'deposito' ? 'centro' : id);
    expect(trabajadoresDelLocal(workers, 'centro', siteOfLocation)).toEqual([everywhere, here]);
    expect(trabajadoresDelLocal(workers, '', siteOfLocation)).toEqual(workers);
  });
});
