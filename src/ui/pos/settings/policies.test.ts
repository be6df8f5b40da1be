import { expect, it } from 'vitest';
import { buildDefaultTenantConfig } from '../../../core/domain/settings/tenant-config';
import type { TenantConfig } from '../../../core/types/tenant-config';
import { changedFields } from '../../composables/changed-fields';
import { type PolicyDraft, policyChanges, policyDraft } from './policy-draft';
import { policyLines } from './policy-lines';

const config = buildDefaultTenantConfig('bodega');
const sent = (typed: Partial<PolicyDraft>, stored: TenantConfig = config) => {
  const before = policyDraft(config);
  const draft = { ...before, ...typed };
  return policyChanges({ before, draft, changes: changedFields(before, draft), now: policyDraft(stored) });
};
const NO_FEES = { changed_mind: 0, wrong_item: 0, defective: 0, damaged: 0, other: 0 };
const planning = { windowDays: 30, leadTimeDays: 7, safetyDays: 3, coverDays: 14 };

it.each<[string, Partial<PolicyDraft>, unknown]>([
  ['nothing', {}, {}],
  ['one choice', { taxRegime: 'rus' }, { taxRegime: 'rus' }],
  ['an emptied term, which is no limit', { returnWindowDays: '' }, { returnWindowDays: 0 }],
  ['an emptied detracción amount, which is the usual one', { detractionThreshold: '' }, { detractionThreshold: 700 }],
  [
    'fees that are charged',
    { restockingFeePolicy: { ...NO_FEES, other: 5, damaged: '' } },
    { restockingFeePolicy: { other: 5 } },
  ],
  [
    'the changed days of the reorder rule, but no emptied ones',
    { demandPlanning: { ...planning, windowDays: '', coverDays: 20 } },
    { demandPlanning: { coverDays: 20 } },
  ],
])('sends what was changed: %s', (_, typed, changes) => {
  expect(sent(typed)).toEqual(changes);
});

it('leaves the fee that another till has set in the meantime', () => {
  const stored = { ...config, restockingFeePolicy: { damaged: 10 } };
  expect(sent({ restockingFeePolicy: { ...NO_FEES, changed_mind: 5 } }, stored)).toEqual({
    restockingFeePolicy: { changed_mind: 5, damaged: 10 },
  });
});

it.each<[Partial<PolicyDraft>, string]>([
  [{ layawayDays: -3 }, 'plazo de las separaciones tiene que ser 0 o más'],
  [{ priceOverrideMaxDiscountPct: 120 }, 'descuento libre tiene que ser de 0 a 100'],
  [{ restockingFeePolicy: { ...NO_FEES, other: 101 } }, 'cargo por reposición tiene que ser de 0 a 100'],
  [{ demandPlanning: { ...planning, windowDays: 0 } }, 'cada plazo de reabastecimiento tiene que ser de 1 a 3650'],
])('names an impossible figure in place of ignoring it: %o', (typed, reason) => {
  expect(() => sent(typed)).toThrow(`No se guardó nada: ${reason}.`);
});

it('shows every policy as a text, also those that the company never set', () => {
  const { timeZone: _, demandPlanning: __, transferMode: ___, ...old } = config;
  const money = (amount: number) => `S/ ${amount.toFixed(2)}`;
  const now = Date.parse('2025-03-05T14:30:00Z');
  const read = (changes: Partial<TenantConfig>) => {
    const lines = policyLines({ ...(old as TenantConfig), ...changes }, { locations: [], money, now });
    return Object.fromEntries(
      Object.values(lines)
        .flat()
        .map(({ label, text }) => [label, text]),
    );
  };
  expect(read({ returnWindowDays: 0, restockingFeePolicy: { damaged: 5, changed_mind: 10 } })).toMatchObject({
    'Buscador de producto en la venta': 'Rápido — la lista bajo el buscador (minimarket, autoservicio)',
    Transferencias: 'Un paso (instantánea)',
    'Plazo de devolución': 'Sin límite',
    'Cargo por reposición': 'Se arrepintió 10% · Dañado 5%',
    'Tolerancia conciliación facturas': '2% o S/ 5.00 (lo mayor)',
    'Reabastecimiento (días)': 'ventana 30 · reposición 7 · seguridad 3 · cobertura 14',
    'Zona horaria': 'America/Lima · ahora son las 09:30',
  });
  expect(
    read({ purchaseOrderApproval: 'above_amount', purchaseOrderApprovalThreshold: 500, timeZone: 'Marte/Olimpo' }),
  ).toMatchObject({
    'Aprobación de órdenes de compra': 'Desde un monto · desde S/ 500.00',
    'Zona horaria': 'Marte/Olimpo · ahora son las —',
  });
});
