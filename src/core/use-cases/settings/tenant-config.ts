import { DomainError } from '../../domain/domain-error';
import { GENESIS_TIME } from '../../domain/events';
import { requireMinimumRole } from '../../domain/roles';
import { cleanPaymentMethods } from '../../domain/sales/payment-methods';
import { cleanBusinessProfile } from '../../domain/settings/business-profile';
import { isInvoicingOnly, operationModeOf } from '../../domain/settings/operation-mode';
import { applyPolicyChanges, checkedChoices, frozenSettingsChanged } from '../../domain/settings/policies';
import { buildDefaultTenantConfig, despuesDe } from '../../domain/settings/tenant-config';
import type { CommandBase } from '../../types/actor';
import type { CoreContext } from '../../types/context';
import type {
  TenantConfig,
  UpdateBusinessProfileCommand,
  UpdatePaymentMethodsCommand,
  UpdatePoliciesCommand,
} from '../../types/tenant-config';
import { newEvent, record, runCommand } from '../frame';
import { ensureInvoicingLocation } from '../stock/locations';

export async function storedConfig(core: CoreContext, tenantId: string) {
  const config = await core.tenantConfigStore.getByTenantId(tenantId);
  if (!config) throw new DomainError('No se encontró la configuración del negocio.');
  return config;
}

/**
 * The event's time is the version of the configuration. So it must be later than the stored version, even if this
 * terminal's clock is behind.
 */
async function recordConfig(core: CoreContext, command: CommandBase, config: TenantConfig) {
  const { tenantId } = config;
  const event = newEvent(core, command, {
    aggregateId: tenantId,
    aggregateType: 'tenant',
    type: 'TenantConfigUpdated',
    payload: config,
  });
  const version = despuesDe(event.deviceTs, await core.tenantConfigStore.getVersion?.(tenantId));
  await record(core, [{ ...event, deviceTs: version }], () => core.tenantConfigStore.saveTenantConfig(config, version));
  return config;
}

/** A business starts with the default policies. Their time is older than any change that somebody makes at any till. */
export async function ensureTenantConfig(core: CoreContext, tenantId: string) {
  if (await core.tenantConfigStore.getByTenantId(tenantId)) return;
  await core.tenantConfigStore.saveTenantConfig(buildDefaultTenantConfig(tenantId), GENESIS_TIME);
}

export async function updatePolicies(core: CoreContext, command: UpdatePoliciesCommand) {
  const config = await runCommand(core, null, command, async () => {
    const { actor, terminalId } = command;
    requireMinimumRole(actor, 'supervisor');
    if (command.navAccess !== undefined) requireMinimumRole(actor, 'admin');
    if (command.emissionPoints !== undefined) requireMinimumRole(actor, 'admin');
    const stored = await storedConfig(core, actor.tenantId);

    const choices = checkedChoices(command);
    if (choices.operationMode && choices.operationMode !== operationModeOf(stored)) {
      requireMinimumRole(actor, 'admin');
      if (
        isInvoicingOnly(choices) &&
        (await core.readModelStore.findOpenCashSessionByTerminal(actor.tenantId, terminalId))
      ) {
        throw new DomainError(
          'Cierra la caja de esta terminal antes de pasar a solo facturación: ' +
            'después no vas a tener la pantalla de Caja para hacerlo.',
        );
      }
    }

    const changed = applyPolicyChanges(stored, command, choices);
    const frozen = frozenSettingsChanged(stored, changed);
    if (frozen.length > 0 && (await core.readModelStore.hasStockMovements(actor.tenantId))) {
      throw new DomainError(
        `No puedes cambiar ${frozen.join(', ')}: ya hay movimientos de inventario y cambiarlo reinterpretaría el ` +
          'stock/costo existente. Estas políticas se fijan al iniciar el negocio.',
      );
    }
    return recordConfig(core, command, changed);
  });
  if (command.operationMode !== undefined && isInvoicingOnly(config)) {
    await ensureInvoicingLocation(core, config.tenantId, command.terminalId);
  }
  return config;
}

export function updatePaymentMethods(core: CoreContext, command: UpdatePaymentMethodsCommand) {
  return runCommand(core, null, command, async () => {
    requireMinimumRole(command.actor, 'supervisor');
    const stored = await storedConfig(core, command.actor.tenantId);
    return recordConfig(core, command, { ...stored, paymentMethods: cleanPaymentMethods(command.paymentMethods) });
  });
}

export function updateBusinessProfile(core: CoreContext, command: UpdateBusinessProfileCommand) {
  return runCommand(core, null, command, async () => {
    requireMinimumRole(command.actor, 'supervisor');
    const config = await storedConfig(core, command.actor.tenantId);
    const businessProfile = cleanBusinessProfile(command, config.businessProfile);
    return recordConfig(core, command, { ...config, businessProfile });
  });
}
