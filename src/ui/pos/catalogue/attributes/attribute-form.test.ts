import { describe, expect, it } from 'vitest';
import { composeProductName } from '../../../../core/domain/catalogue/product-names';
import type { AttributeDefinitionReadModel } from '../../../../core/types/attributes';
import {
  attributeChanges,
  attributeFields,
  codeFromName,
  domainOptions,
  nameOrder,
  newAttribute,
  sampleOf,
} from './attribute-form';

const definition = (fields: Partial<AttributeDefinitionReadModel>): AttributeDefinitionReadModel => ({
  tenantId: 't',
  attributeId: fields.code ?? '',
  code: '',
  name: '',
  dataType: 'list',
  appliesToAll: true,
  appliesToCategoryIds: [],
  required: false,
  values: [],
  active: true,
  createdAt: '',
  updatedAt: '',
  ...fields,
});

describe('an attribute being written', () => {
  it.each([
    ['Contenido neto', 'contenido_neto'],
    [' Presentación ', 'presentaci_n'],
  ])('derives the code of %s', (name, code) => expect(codeFromName(name)).toBe(code));

  it('saves what was changed, and a scope whole', () => {
    const before = attributeFields({ ...newAttribute(), appliesToAll: false, appliesToCategoryIds: ['drinks'] });
    expect(attributeChanges(before, { ...before, name: 'Sabor' })).toEqual({ name: 'Sabor' });
    expect(attributeChanges(before, { ...before, appliesToCategoryIds: ['sweets'] })).toEqual({
      appliesToAll: false,
      appliesToCategoryIds: ['sweets'],
    });
  });

  it('has no categories where it applies to all, and sends the unit of a measure even when it is any', () => {
    expect(attributeFields({ ...newAttribute(), appliesToCategoryIds: ['drinks'] })).toEqual({
      code: '',
      name: '',
      dataType: 'list',
      appliesToAll: true,
      appliesToCategoryIds: [],
      required: false,
    });
    expect(attributeFields({ ...newAttribute(), dataType: 'measure', unitDomain: '' })).toMatchObject({
      unitDomain: '',
    });
  });

  it('only widens the units of a measure that products hold', () => {
    expect(domainOptions('volume', true).map(({ value }) => value)).toEqual(['', 'volume']);
    expect(domainOptions('', true).map(({ value }) => value)).toEqual(['']);
    expect(domainOptions('', false)).toHaveLength(5);
  });
});

describe('the order of a name', () => {
  it('falls back to the usual one and never holds the category', () => {
    expect(nameOrder([])).toEqual(['type', 'brand', 'variant', 'net_content', 'container']);
    expect(nameOrder(['category', 'brand'])).toEqual(['brand']);
  });

  it('shows how a name would read', () => {
    const attributes = [
      definition({ code: 'type', name: 'Tipo', values: [{ valueId: '1', value: 'Arroz', active: true }] }),
      definition({ code: 'variant', name: 'Extra', values: [{ valueId: '1', value: 'Viejo', active: false }] }),
      definition({ code: 'net_content', dataType: 'measure', unitDomain: 'weight' }),
    ].map(sampleOf);
    expect(composeProductName(nameOrder(), { attributes })).toBe('ARROZ EXTRA 650KG');
  });
});
