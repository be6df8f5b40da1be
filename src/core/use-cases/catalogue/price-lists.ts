import { agreedPriceKey, normalizeAdjustmentPct, normalizePriceListItems } from '../../domain/catalogue/price-lists';
import { DomainError } from '../../domain/domain-error';
import { editedEntries } from '../../domain/edited-entries';
import { editedFields, enteredFields } from '../../domain/events';
import { requireMinimumRole } from '../../domain/roles';
import type { CommandBase } from '../../types/actor';
import type { CoreContext } from '../../types/context';
import type {
  CreatePriceListCommand,
  PriceListReadModel,
  SetPriceListActiveCommand,
  UpdatePriceListCommand,
} from '../../types/price-lists';
import { ownRecord, recordSaver, runCommand } from '../frame';

const savePriceList = recordSaver('price_list', 'priceListId', (store, saved: PriceListReadModel) =>
  store.savePriceList(saved),
);

export const listPriceLists = (core: CoreContext, tenantId: string, includeInactive = false) =>
  core.readModelStore.listPriceLists(tenantId, includeInactive);

export function createPriceList(core: CoreContext, command: CreatePriceListCommand) {
  return runCommand(core, 'price-list.create', command, async () => {
    requireMinimumRole(command.actor, 'supervisor');
    const { tenantId } = command.actor;
    const code = listCode(command.code);
    const name = listName(command.name);
    await refuseTakenCode(core, tenantId, code);
    const now = core.clock.nowISO();
    const list: PriceListReadModel = {
      tenantId,
      priceListId: core.idGenerator.nextId(),
      code,
      name,
      adjustmentPct: normalizeAdjustmentPct(command.adjustmentPct),
      items: normalizePriceListItems(command.items),
      active: true,
      createdAt: now,
      updatedAt: now,
    };
    return savePriceList(core, command, 'PriceListCreated', list, enteredFields(list));
  });
}

export function updatePriceList(core: CoreContext, command: UpdatePriceListCommand) {
  return runCommand(core, 'price-list.update', command, async () => {
    requireMinimumRole(command.actor, 'supervisor');
    const list = await findPriceList(core, command);
    const { adjustmentPct, items } = command;
    const code = command.code === undefined ? list.code : listCode(command.code);
    if (code !== list.code) await refuseTakenCode(core, list.tenantId, code);
    const changed: PriceListReadModel = {
      ...list,
      code,
      name: command.name === undefined ? list.name : listName(command.name),
      adjustmentPct: adjustmentPct === undefined ? list.adjustmentPct : normalizeAdjustmentPct(adjustmentPct),
      items: items === undefined ? list.items : normalizePriceListItems(items),
      updatedAt: core.clock.nowISO(),
    };
    return savePriceList(core, command, 'PriceListUpdated', changed, {
      ...enteredFields(changed),
      changed: editedFields(list, changed),
      entries: editedEntries(list.items, changed.items, agreedPriceKey),
    });
  });
}

/** Customers of a list that is switched off pay the catalogue's prices. */
export function setPriceListActive(core: CoreContext, command: SetPriceListActiveCommand) {
  return runCommand(core, 'price-list.set-active', command, async () => {
    requireMinimumRole(command.actor, 'supervisor');
    const list = await findPriceList(core, command);
    const { active, priceListId } = command;
    const type = active ? 'PriceListActivated' : 'PriceListDeactivated';
    return savePriceList(core, command, type, { ...list, active, updatedAt: core.clock.nowISO() }, { priceListId });
  });
}

const findPriceList = async (core: CoreContext, { actor, priceListId }: CommandBase & { priceListId: string }) =>
  ownRecord(await core.readModelStore.getPriceListById(priceListId), actor, 'Lista de precios no encontrada.');

function listCode(given: string) {
  const code = given.trim().toUpperCase();
  if (!code) throw new DomainError('La lista de precios necesita un código.');
  return code;
}

function listName(given: string) {
  const name = given.trim();
  if (!name) throw new DomainError('La lista de precios necesita un nombre.');
  return name;
}

async function refuseTakenCode(core: CoreContext, tenantId: string, code: string) {
  if (await core.readModelStore.getPriceListByCode(tenantId, code)) {
    throw new DomainError(`Ya existe una lista de precios con el código "${code}".`);
  }
}
