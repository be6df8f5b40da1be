import { expect, test } from 'vitest';
import { buildDefaultTenantConfig } from '../domain/settings/tenant-config';
import { DefaultUnitPolicyResolver } from './unit-policy-resolver';

test('a company measures by the policy of its mode', () => {
  const resolver = new DefaultUnitPolicyResolver();
  const config = buildDefaultTenantConfig('shop');
  const advanced = { ...config, measurementMode: 'advanced' as const };
  expect(resolver.resolve(advanced)?.mode).toBe('advanced');
  expect(resolver.resolve(advanced)).toBe(resolver.resolve(advanced));
});
