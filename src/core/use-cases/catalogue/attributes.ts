import {
  activateAttributeDefinitionModel,
  addAttributeValueToModel,
  buildAttributeDefinitionModel,
  deactivateAttributeDefinitionModel,
  deactivateAttributeValueInModel,
  normalizeAttributeCode,
  updateAttributeDefinitionModel,
} from '../../domain/catalogue/attributes';
import { DomainError } from '../../domain/domain-error';
import { editedFields, enteredFields } from '../../domain/events';
import { requireMinimumRole } from '../../domain/roles';
import type {
  AddAttributeValue,
  AttributeDefinitionReadModel,
  DeactivateAttributeValue,
  DefineAttribute,
  SwitchAttribute,
  UpdateAttribute,
} from '../../types/attributes';
import type { CoreContext } from '../../types/context';
import type { EventContents, EventType } from '../../types/event-contents';
import { ownRecord, recordSaver, runCommand } from '../frame';

const saveDefinition = recordSaver('attribute', 'attributeId', (store, saved: AttributeDefinitionReadModel) =>
  store.saveAttributeDefinition(saved),
);

export function defineAttribute(core: CoreContext, command: DefineAttribute): Promise<AttributeDefinitionReadModel> {
  return runCommand(core, null, command, async () => {
    requireMinimumRole(command.actor, 'supervisor');
    const definition = buildAttributeDefinitionModel({
      ...command,
      tenantId: command.actor.tenantId,
      attributeId: core.idGenerator.nextId(),
      nowISO: core.clock.nowISO(),
    });
    await assertCodeIsFree(core, definition);
    await assertScopeExists(core, definition);
    return saveDefinition(core, command, 'AttributeDefined', definition, describedFields(definition));
  });
}

/** What products already hold must stay valid, so code, type and unit domain are fixed once an attribute is in use. */
export function updateAttribute(core: CoreContext, command: UpdateAttribute): Promise<AttributeDefinitionReadModel> {
  return runCommand(core, null, command, async () => {
    requireMinimumRole(command.actor, 'supervisor');
    const definition = await ownDefinition(core, command);
    const { code = definition.code, dataType = definition.dataType } = command;
    const codeChanges = normalizeAttributeCode(code) !== definition.code;
    if ((codeChanges || dataType !== definition.dataType) && (await isInUse(core, definition))) {
      throw new DomainError('No se puede cambiar la clave o el tipo: el atributo ya está en uso por productos.');
    }
    if (codeChanges) await assertCodeIsFree(core, { ...definition, code: normalizeAttributeCode(code) });
    const unitDomain = command.unitDomain?.trim();
    const narrows = unitDomain && definition.unitDomain && unitDomain !== definition.unitDomain;
    if (narrows && (await isInUse(core, definition))) {
      throw new DomainError(
        'El atributo ya está en uso: la unidad solo se puede ampliar a «cualquiera», no cambiar por otra (los valores ya cargados dejarían de ser válidos).',
      );
    }
    const changed = updateAttributeDefinitionModel(definition, { ...command, nowISO: core.clock.nowISO() });
    await assertScopeExists(core, changed);
    return saveDefinition(core, command, 'AttributeUpdated', changed, {
      ...describedFields(changed),
      changed: editedFields(definition, changed),
    });
  });
}

export function addAttributeValue(core: CoreContext, command: AddAttributeValue) {
  const valueId = core.idGenerator.nextId();
  return changeDefinition(
    core,
    command,
    'AttributeValueAdded',
    (definition, nowISO) => addAttributeValueToModel(definition, valueId, command.value, nowISO),
    { attributeId: command.attributeId, valueId, value: command.value?.trim() },
  );
}

export const deactivateAttributeValue = (core: CoreContext, command: DeactivateAttributeValue) =>
  changeDefinition(
    core,
    command,
    'AttributeValueDeactivated',
    (definition, nowISO) => deactivateAttributeValueInModel(definition, command.valueId, nowISO),
    { attributeId: command.attributeId, valueId: command.valueId },
  );

const switchAttribute = (
  core: CoreContext,
  command: SwitchAttribute,
  type: 'AttributeActivated' | 'AttributeDeactivated',
  change: (definition: AttributeDefinitionReadModel, nowISO: string) => AttributeDefinitionReadModel,
) => changeDefinition(core, command, type, change, { attributeId: command.attributeId });

export const deactivateAttribute = (core: CoreContext, command: SwitchAttribute) =>
  switchAttribute(core, command, 'AttributeDeactivated', deactivateAttributeDefinitionModel);

export const activateAttribute = (core: CoreContext, command: SwitchAttribute) =>
  switchAttribute(core, command, 'AttributeActivated', activateAttributeDefinitionModel);

export const listAttributeDefinitions = (core: CoreContext, tenantId: string, includeInactive = false) =>
  core.readModelStore.listAttributeDefinitions(tenantId, includeInactive);

export const findAttributeByCode = (core: CoreContext, tenantId: string, code: string) =>
  core.readModelStore.getAttributeDefinitionByCode(tenantId, code);

function changeDefinition<Type extends EventType<'attribute'>>(
  core: CoreContext,
  command: SwitchAttribute,
  type: Type,
  change: (definition: AttributeDefinitionReadModel, nowISO: string) => AttributeDefinitionReadModel,
  payload: EventContents['attribute'][Type],
): Promise<AttributeDefinitionReadModel> {
  return runCommand(core, null, command, async () => {
    requireMinimumRole(command.actor, 'supervisor');
    const changed = change(await ownDefinition(core, command), core.clock.nowISO());
    return saveDefinition(core, command, type, changed, payload);
  });
}

const ownDefinition = async (core: CoreContext, { attributeId, actor }: SwitchAttribute) =>
  ownRecord(await core.readModelStore.getAttributeDefinitionById(attributeId), actor, 'No se encontró el atributo.');

async function isInUse(core: CoreContext, { tenantId, attributeId }: AttributeDefinitionReadModel) {
  const products = await core.readModelStore.listProducts(tenantId, true);
  return products.some(({ attributes }) => attributes?.some((assigned) => assigned.attributeId === attributeId));
}

async function assertCodeIsFree(core: CoreContext, { tenantId, attributeId, code }: AttributeDefinitionReadModel) {
  const holder = await core.readModelStore.getAttributeDefinitionByCode(tenantId, code);
  if (holder && holder.attributeId !== attributeId) {
    throw new DomainError(`Ya existe un atributo con el código "${code}".`);
  }
}

async function assertScopeExists(core: CoreContext, definition: AttributeDefinitionReadModel) {
  for (const categoryId of definition.appliesToCategoryIds) {
    const category = await core.readModelStore.getCategoryById(categoryId);
    if (category?.tenantId !== definition.tenantId) {
      throw new DomainError(`No se encontró la categoría "${categoryId}".`);
    }
  }
}

const describedFields = (definition: AttributeDefinitionReadModel) => {
  const { values, ...fields } = enteredFields(definition);
  return fields;
};
