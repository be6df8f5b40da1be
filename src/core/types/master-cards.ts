/** A card of the master catalogue that all shops share: what a barcode is, before the shop sells it. */
export interface MasterCard {
  gtin: string;
  name: string;
  brand: string | null;
  manufacturer: string | null;
  category: string | null;
  subcategory: string | null;
  contentValue: number | null;
  contentUnit: string | null;
  container: string | null;
  /** The barcode of the single unit, when the card is a pack. */
  baseGtin: string | null;
  packSize: number | null;
  /** The canonical business line. */
  rubro: string | null;
}

export interface MasterLookupResult {
  card: MasterCard;
  /** The cards of the same product sold loose; only when there are any. */
  loose?: MasterCard[];
}
