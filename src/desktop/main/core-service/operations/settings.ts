import type { Asynchronous } from '../../../../core/types/operations/form';
import type { SettingsOperations } from '../../../../core/types/operations/settings';
import { markNotificationRead } from '../../../../core/use-cases/notifications';
import {
  updateBusinessProfile,
  updatePaymentMethods,
  updatePolicies,
} from '../../../../core/use-cases/settings/tenant-config';
import { resolveBoundLocation } from '../bound-location';
import type { CoreService } from '../core-service';
import { command, idCommand, raising, signed, silent } from '../forms';

export const settings = (service: CoreService): Asynchronous<SettingsOperations> => ({
  getTenantConfig: async () => service.requireContext().tenantConfigStore.getByTenantId(service.tenantId),
  updatePaymentMethods: raising(service, async (paymentMethods) => {
    const core = service.requireContext();
    const config = await updatePaymentMethods(core, await signed(service, { paymentMethods }));
    service.adoptTenantConfig(config);
    return config;
  }),
  updatePolicies: raising(service, async (changes) => {
    const config = await command(service, updatePolicies)(changes);
    service.adoptTenantConfig(config);
    if (service.workspace === 'real') service.practiceEnabled = config.practiceEnabled !== false;
    // A shop that only invoices gets its one location with the policy.
    if (!service.locationId) await resolveBoundLocation(service);
    return config;
  }),
  updateBusinessProfile: raising(service, async (profile) => {
    const config = await command(service, updateBusinessProfile)(profile);
    service.adoptTenantConfig(config);
    return config;
  }),
  markNotificationRead: raising(service, silent(idCommand(service, 'notificationId', markNotificationRead))),
});
