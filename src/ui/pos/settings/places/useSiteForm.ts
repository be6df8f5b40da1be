import { computed, reactive } from 'vue';
import type { SiteChanges, SiteReadModel } from '../../../../core/types/sites';
import type { TransferMode } from '../../../../core/types/tenant-config';
import { changedFields } from '../../../composables/changed-fields';
import { useAction } from '../../../composables/useAction';
import { useUnsavedCard } from '../../../composables/useSettingsCard';
import { usePos } from '../../../stores/pos-store';
import { restockChange, restockDraft } from './site-restock';
import { yapeChange, yapeDraft } from './site-yape';
import { trimmed } from './trimmed';

/** Who receives the goods that arrive at a site. Empty: the business's own rule applies. */
export const TRANSFER_RULES: readonly { value: TransferMode | ''; label: string; listed: string }[] = [
  { value: '', label: 'Lo que diga el negocio', listed: 'Según el negocio' },
  { value: 'one_step', label: 'Nadie en particular — la trae quien va', listed: 'La trae quien va' },
  { value: 'two_step', label: 'Alguien la revisa y confirma lo que llegó', listed: 'Confirman al recibir' },
];

const fieldsOf = (site?: SiteReadModel) => ({
  code: site?.code ?? '',
  name: site?.name ?? '',
  address: site?.address ?? '',
  ubigeo: site?.ubigeo ?? '',
  establishmentCode: site?.establishmentCode ?? '',
  transferMode: site?.transferMode ?? ('' as const),
});

/**
 * The form of a site, new or stored. Of a stored one only the changed fields are sent. `usable`: the site's warehouses
 * that are in use.
 */
export function useSiteForm(site: SiteReadModel | undefined, usable: () => readonly string[]) {
  const pos = usePos();
  const form = reactive(fieldsOf(site));
  const restock = reactive(restockDraft(site?.restock));
  const yape = reactive(yapeDraft(site?.yape));
  const { busy, error, run } = useAction();

  /** Fields that are missing here stay as they are stored. */
  function changes(): SiteChanges {
    const texts = changedFields(fieldsOf(site), trimmed({ ...form }));
    const { transferMode, ...others } = texts;
    return {
      ...others,
      ...(transferMode !== undefined && { transferMode: transferMode || null }),
      ...restockChange(restockDraft(site?.restock), { ...restock }, usable()),
      ...yapeChange(site?.yape, yape),
    };
  }
  useUnsavedCard(computed(() => Object.keys(changes()).length > 0));

  /** Answers whether the site was saved. */
  const save = async () =>
    (await run(async () => {
      if (site) await pos.updateSite({ siteId: site.siteId, ...changes() });
      else {
        const { transferMode, ...texts } = trimmed({ ...form });
        await pos.createSite({ ...texts, ...(transferMode && { transferMode }) });
      }
      return true;
    })) === true;

  return { form, restock, yape, busy, error, save };
}
