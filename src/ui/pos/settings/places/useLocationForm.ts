import { computed, onMounted, reactive, shallowRef, watch } from 'vue';
import type { FiscalEstablishment } from '../../../../core/types/backend-services';
import type { LocationFields, LocationReadModel, LocationType } from '../../../../core/types/locations';
import { changedFields } from '../../../composables/changed-fields';
import { useAction } from '../../../composables/useAction';
import { useUnsavedCard } from '../../../composables/useSettingsCard';
import { usePos } from '../../../stores/pos-store';
import { trimmed } from './trimmed';

export const TYPE_OPTIONS: { value: LocationType; label: string }[] = [
  { value: 'store', label: 'Tienda (vende)' },
  { value: 'warehouse', label: 'Depósito (solo stock)' },
  { value: 'cash_desk', label: 'Caja' },
  { value: 'transit', label: 'Tránsito' },
];

const fieldsOf = (location?: LocationReadModel): Required<LocationFields> => ({
  code: location?.code ?? '',
  name: location?.name ?? '',
  type: location?.type ?? 'store',
  establishmentCode: location?.establishmentCode ?? '',
  address: location?.address ?? '',
  ubigeo: location?.ubigeo ?? '',
});

/** The form of a warehouse, new or stored. Of a stored one only the changed fields are sent. */
export function useLocationForm(location?: LocationReadModel) {
  const pos = usePos();
  const form = reactive(fieldsOf(location));
  const { busy, error, run } = useAction();
  const changes = () => changedFields(fieldsOf(location), trimmed({ ...form }));
  useUnsavedCard(computed(() => Object.keys(changes()).length > 0));

  /** The addresses registered with the tax authority. Empty if the business has no invoicing service. */
  const establishments = shallowRef<FiscalEstablishment[]>([]);
  onMounted(async () => {
    establishments.value = await pos.listFiscalEstablecimientos().catch(() => []);
  });
  const establishment = computed(() => establishments.value.find(({ codigo }) => codigo === form.establishmentCode));
  // The address of such a place isn't typed, because documents must have the one that the tax authority knows.
  watch(establishment, (chosen) => {
    if (chosen) Object.assign(form, { address: chosen.direccion ?? '', ubigeo: chosen.ubigeo ?? '' });
  });

  /** Answers whether the warehouse was saved. */
  const save = async () =>
    (await run(async () => {
      const fields = trimmed({ ...form });
      if (!fields.code) throw new Error('El código es obligatorio.');
      if (!fields.name) throw new Error('El nombre es obligatorio.');
      if (location) await pos.updateLocation({ locationId: location.locationId, ...changes() });
      else await pos.createLocation(fields);
      return true;
    })) === true;

  return { form, establishments, establishment, busy, error, save };
}
