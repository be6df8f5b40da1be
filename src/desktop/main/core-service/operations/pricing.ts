import type { Asynchronous } from '../../../../core/types/operations/form';
import type { PricingOperations } from '../../../../core/types/operations/pricing';
import {
  createPriceList,
  listPriceLists,
  setPriceListActive,
  updatePriceList,
} from '../../../../core/use-cases/catalogue/price-lists';
import {
  createPromotion,
  listPromotions,
  setPromotionActive,
  updatePromotion,
} from '../../../../core/use-cases/catalogue/promotions';
import type { CoreService } from '../core-service';
import { command, heavyTenantQuery, raising, tenantQuery } from '../forms';

export const pricing = (service: CoreService): Asynchronous<PricingOperations> => ({
  listPriceLists: tenantQuery(service, listPriceLists),
  createPriceList: raising(service, command(service, createPriceList)),
  updatePriceList: raising(service, command(service, updatePriceList)),
  setPriceListActive: raising(service, command(service, setPriceListActive)),
  listPromotions: tenantQuery(service, listPromotions),
  createPromotion: raising(service, command(service, createPromotion)),
  updatePromotion: raising(service, command(service, updatePromotion)),
  setPromotionActive: raising(service, command(service, setPromotionActive)),
  getPromotionReport: heavyTenantQuery(service, 'buildPromotionReport'),
  listPromotionSales: heavyTenantQuery(service, 'listPromotionSales'),
});
