import { AdvancedUnitPolicy, PresentationUnitPolicy, SimpleUnitPolicy } from '../domain/catalogue/unit-policies';
import type { UnitPolicyResolver } from '../types/ports';
import type { TenantConfig } from '../types/tenant-config';
import type { UnitPolicy } from '../types/units';

/** One policy per way of measuring, shared by all companies. */
export class DefaultUnitPolicyResolver implements UnitPolicyResolver {
  private readonly policies: UnitPolicy[] = [
    new SimpleUnitPolicy(),
    new PresentationUnitPolicy(),
    new AdvancedUnitPolicy(),
  ];

  resolve({ measurementMode }: TenantConfig) {
    return this.policies.find((policy) => policy.mode === measurementMode);
  }
}
