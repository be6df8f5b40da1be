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

/** The settings travel whole: a change made on top of old ones would bring all of those back everywhere. */
function requireNewestSettings({ sync, workspace }: CoreService) {
  if (workspace === 'real' && sync.moreFollows) {
    throw new Error(
      'Esta terminal todavía está recibiendo los datos del negocio. Cambia la configuración cuando termine.',
    );
  }
}

export const settings = (service: CoreService): Asynchronous<SettingsOperations> => ({
  getTenantConfig: async () => service.requireContext().tenantConfigStore.getByTenantId(service.tenantId),
  updatePaymentMethods: raising(service, async (paymentMethods) => {
    requireNewestSettings(service);
    const core = service.requireContext();
    const config = await updatePaymentMethods(core, await signed(service, { paymentMethods }));
    service.adoptTenantConfig(config);
    return config;
  }),
  updatePolicies: raising(service, async (changes) => {
    requireNewestSettings(service);
    const config = await command(service, updatePolicies)(changes);
    service.adoptTenantConfig(config);
    if (service.workspace === 'real') service.practiceEnabled = config.practiceEnabled !== false;
    // A shop that only invoices gets its one location with the policy.
    if (!service.locationId) await resolveBoundLocation(service);
    return config;
  }),
  updateBusinessProfile: raising(service, async (profile) => {
    requireNewestSettings(service);
    const config = await command(service, updateBusinessProfile)(profile);
    service.adoptTenantConfig(config);
    return config;
  }),
  markNotificationRead: raising(service, silent(idCommand(service, 'notificationId', markNotificationRead))),
});
