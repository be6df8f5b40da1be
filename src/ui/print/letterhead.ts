import { direccionDelNegocio } from '../../core/domain/settings/ubigeo-catalog';
import { currencySymbol } from '../composables/useMoney';
import { useTenantConfig } from '../composables/useTenantConfig';
import type { usePos } from '../stores/pos-store';
import { logoDelPapel } from './paper-logo';
import type { ReceiptPrintDoc } from './receipt-doc';

interface LetterheadOptions {
  /** "ticket": in pure black and white, for the thermal printer; PDFs and A4 sheets keep the colours. */
  logo: 'ticket' | 'colour';
  /** Of the site that sold; absent: the business's own. */
  address?: string;
}

/** What every document that the business hands out has at its head. */
export async function letterhead(
  pos: ReturnType<typeof usePos>,
  { logo, address }: LetterheadOptions,
): Promise<Pick<ReceiptPrintDoc, 'headline' | 'headMeta' | 'logo' | 'practica' | 'sym'>> {
  const profile = useTenantConfig().config.value.businessProfile;
  return {
    sym: currencySymbol(),
    headline: profile?.tradeName || profile?.legalName || '',
    headMeta: [profile?.taxId ? `RUC: ${profile.taxId}` : '', address || direccionDelNegocio(profile)],
    logo: await logoDelPapel(pos, logo === 'ticket'),
    practica: pos.workspace === 'practice',
  };
}
