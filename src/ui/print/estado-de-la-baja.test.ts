import { expect, test } from 'vitest';
import type { ReceiptFiscal } from '../../core/types/fiscal';
import { estadoDeLaBaja } from './estado-de-la-baja';

const rejected = { estado: 'rechazada' };
const note = { serie: 'FC01', numero: '15' };

test.each<[Partial<ReceiptFiscal>, string, string]>([
  [{ status: 'voided', baja: rejected }, 'Anulada ante SUNAT', 'voided'],
  [{ baja: { estado: 'solicitada' } }, 'Baja solicitada a SUNAT', 'pending'],
  [{ baja: rejected }, 'Baja rechazada · se revertirá con nota de crédito', 'rejected'],
  [
    { baja: rejected, ncReversion: { ...note, status: 'pending' } },
    'Baja rechazada · NC FC01-00000015 en camino',
    'pending',
  ],
  [{ baja: rejected, ncReversion: { ...note, status: 'accepted' } }, 'Revertida con NC FC01-00000015', 'voided'],
  [{ status: 'rejected', externalId: 'x' }, 'SUNAT rechazó el comprobante', 'rejected'],
  [{ status: 'pending' }, 'Se enviará y se dará de baja ante SUNAT', 'pending'],
])('%j: %s', (fields, texto, tono) => {
  const boleta: ReceiptFiscal = { tipo: 'boleta', serie: 'B001', numero: '1', status: 'accepted', emittedAt: '' };
  expect(estadoDeLaBaja({ ...boleta, ...fields })).toEqual({ texto, tono });
});
