import type { Asynchronous } from '../../../../core/types/operations/form';
import type { SalesOperations } from '../../../../core/types/operations/sales';
import { addPaymentToSale } from '../../../../core/use-cases/sales/add-payment';
import { deliverSale } from '../../../../core/use-cases/sales/delivery';
import { extendLayaway } from '../../../../core/use-cases/sales/layaways';
import { correctSalePaymentMethod } from '../../../../core/use-cases/sales/payment-method-correction';
import { createSale, updateOpenSaleItems } from '../../../../core/use-cases/sales/sales';
import { voidSale } from '../../../../core/use-cases/sales/void-sale';
import type { CoreService } from '../core-service';
import { command, commandWithSeries, confirmed, raising, signedWithSeries } from '../forms';
import { requireWholeHistory, withWholeHistory } from '../whole-history';

export const sales = (service: CoreService): Asynchronous<SalesOperations> => ({
  /** The window can't choose from which location it sells. */
  async createSale(request) {
    await requireWholeHistory(service);
    return createSale(service.requireContext(), {
      ...(await signedWithSeries(service, confirmed(service, request, 'priceAuthorizedBy'))),
      locationId: service.requireBoundLocation(),
    });
  },
  updateOpenSaleItems: (request) =>
    command(service, updateOpenSaleItems)(confirmed(service, request, 'priceAuthorizedBy')),
  addPayment: withWholeHistory(service, commandWithSeries(service, addPaymentToSale)),
  voidSale: command(service, voidSale),
  correctPaymentMethod: raising(service, command(service, correctSalePaymentMethod)),
  deliverSale: command(service, deliverSale),
  extendLayaway: command(service, extendLayaway),
});
