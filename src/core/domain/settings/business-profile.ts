/*
 * Merges a partial change into the stored business profile, over blank defaults, and returns a
 * complete, trimmed profile. Problems with the tax id or the detraction account are thrown as a
 * FieldError that names the field.
 */
import type { BusinessProfile } from '../../types/tenant-config';
import { esRuc } from '../documents/customer-documents';
import { normalizarCuentaDetraccion } from '../documents/detraccion';
import { FieldError } from '../domain-error';
import { optionalText } from '../required-text';

export const EMPTY_PROFILE: Readonly<BusinessProfile> = {
  tradeName: '',
  legalName: '',
  taxId: '',
  address: '',
  phone: '',
  email: '',
  currency: 'PEN',
  logo: '',
};

function detractionAccount(given: string) {
  try {
    return normalizarCuentaDetraccion(given);
  } catch (error) {
    throw new FieldError(error instanceof Error ? error.message : String(error), 'detractionAccount');
  }
}

/** The profile after the changes. Each caller knows only some of the fields: what it doesn't send stays. */
export function cleanBusinessProfile(
  changes: Partial<BusinessProfile>,
  known: Partial<BusinessProfile> | undefined,
): BusinessProfile {
  const stored: BusinessProfile = { ...EMPTY_PROFILE, ...known };
  // Only an absent or null value falls back to the stored one; an empty string counts as a change
  // and clears the field.
  const text = (field: keyof BusinessProfile) => optionalText(changes[field] ?? stored[field]) ?? '';
  const taxId = text('taxId');
  // Only a changed number is checked, so a stored one that fails the check doesn't block edits to
  // other fields.
  if (taxId && taxId !== stored.taxId && !esRuc(taxId)) {
    throw new FieldError('El RUC tiene 11 dígitos y empieza con 10, 15, 17 o 20. Revisa el número.', 'taxId');
  }
  const address = text('address');
  // A district belongs to its address: a new address doesn't inherit the old one's.
  const keptUbigeo = address === optionalText(stored.address) ? stored.addressUbigeo : undefined;
  // Currency is the one text that cannot be cleared: an empty one becomes PEN. The detraction
  // account is normalized only when it is sent.
  return {
    tradeName: text('tradeName'),
    legalName: text('legalName'),
    taxId,
    address,
    addressUbigeo: optionalText(changes.addressUbigeo ?? keptUbigeo),
    phone: text('phone'),
    email: text('email'),
    currency: text('currency') || EMPTY_PROFILE.currency,
    logo: text('logo'),
    detractionAccount:
      changes.detractionAccount === undefined ? stored.detractionAccount : detractionAccount(changes.detractionAccount),
  };
}
