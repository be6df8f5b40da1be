import type { Actor } from './actor';
import type { LocationReadModel } from './locations';

/** Where to put a product that arrives, and why there. */
export interface StorageSuggestion {
  productId: string;
  locationId: string;
  /** The latest reception put it there, most of its stock is there, or it is the site's usual place. */
  motivo: 'ultima_recepcion' | 'stock' | 'por_defecto';
}

export interface StorageSuggestionsQuery {
  actor: Actor;
  siteId?: string;
  /** Where the goods arrive, when no site is named. */
  locationId?: string;
  productIds: string[];
}

export interface StorageSuggestions {
  /** The location's own id if it is a site of its own. */
  siteId: string;
  ubicaciones: Pick<LocationReadModel, 'locationId' | 'code' | 'name' | 'type'>[];
  porDefecto?: string;
  sugerencias: StorageSuggestion[];
}
