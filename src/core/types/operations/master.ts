import type { MasterCatalogueState } from '../backend-services';
import type { MasterCard, MasterLookupResult } from '../master-cards';
import type { PackingTable } from './form';

/** The catalogue of barcodes that all shops share. */
export interface MasterOperations {
  /** Null for a code that nobody knows. */
  lookupMasterProduct(code: string): MasterLookupResult | null;
  searchMasterProducts(q: string, limit?: number): MasterCard[];
  estadoMaestroLocal(): MasterCatalogueState;
}

export const masterOperations: PackingTable<MasterOperations> = {
  lookupMasterProduct: 'given',
  searchMasterProducts: ['q', 'limit'],
  estadoMaestroLocal: 'none',
};
