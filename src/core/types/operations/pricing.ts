import type {
  CreatePriceListCommand,
  PriceListReadModel,
  SetPriceListActiveCommand,
  UpdatePriceListCommand,
} from '../price-lists';
import type {
  CreatePromotionCommand,
  PromotionReadModel,
  PromotionReportPeriod,
  PromotionReportRow,
  PromotionSaleRow,
  SetPromotionActiveCommand,
  UpdatePromotionCommand,
} from '../promotions';
import type { PackingTable, Request } from './form';

/** Price lists and promotions. */
export interface PricingOperations {
  listPriceLists(includeInactive?: boolean): PriceListReadModel[];
  createPriceList(list: Request<CreatePriceListCommand>): PriceListReadModel;
  updatePriceList(changes: Request<UpdatePriceListCommand>): PriceListReadModel;
  setPriceListActive(change: Request<SetPriceListActiveCommand>): PriceListReadModel;
  listPromotions(includeInactive?: boolean): PromotionReadModel[];
  createPromotion(promotion: Request<CreatePromotionCommand>): PromotionReadModel;
  updatePromotion(changes: Request<UpdatePromotionCommand>): PromotionReadModel;
  setPromotionActive(change: Request<SetPromotionActiveCommand>): PromotionReadModel;
  getPromotionReport(period: PromotionReportPeriod): PromotionReportRow[];
  listPromotionSales(promotionId: string): PromotionSaleRow[];
}

export const pricingOperations: PackingTable<PricingOperations> = {
  listPriceLists: 'given',
  createPriceList: 'given',
  updatePriceList: 'given',
  setPriceListActive: 'given',
  listPromotions: 'given',
  createPromotion: 'given',
  updatePromotion: 'given',
  setPromotionActive: 'given',
  getPromotionReport: 'given',
  listPromotionSales: 'given',
};
