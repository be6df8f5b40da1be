import { computed, proxyRefs, shallowRef, watch } from 'vue';
import { STORE_CREDIT_METHOD } from '../../../../core/domain/documents/store-credit';
import { roundMoney } from '../../../../core/domain/rounding';
import { cartTotal } from '../../../../core/domain/sales/cart-pricing';
import { diferenciaDeCorreccion } from '../../../../core/domain/sales/sale-correction';
import type { CorregirVentaCommand } from '../../../../core/types/sale-commands';
import type { PaymentInput } from '../../../../core/types/sales';
import type { Action } from '../../../composables/useAction';
import { useTenantConfig } from '../../../composables/useTenantConfig';
import { usePos } from '../../../stores/pos-store';
import { useTabActions } from '../../../tabs/useTabActions';
import { autoPrintSaleTicket } from '../../documents/auto-print-sale';
import { clearSaleDraft, type SaleDraft, toSaleItems } from '../sale-draft';
import type { SalePricing } from '../useSalePricing';

/** What a correction left behind once the core has recorded it. */
export interface CorreccionHecha {
  /** What the customer paid, or below 0 got back. */
  diferencia: number;
  ventaNuevaId?: string;
  ventaNuevaNumero?: string;
  /** The code with which the customer spends what is owed to them. */
  vale?: string;
}

interface CorrectionContext {
  draft: SaleDraft;
  pricing: Pick<SalePricing, 'systemPrices'>;
  action: Action;
}

/** Puts a paid sale right: what the cart lacks comes back, what it has more is sold, and only the difference is settled. */
export function useCorreccionVenta({ draft, pricing, action }: CorrectionContext) {
  const pos = usePos();
  const { config } = useTenantConfig();
  const { openReceipt } = useTabActions();
  const hecha = shallowRef<CorreccionHecha>();

  const dif = computed(() => {
    const pricesIncludeIgv = config.value.salePricesIncludeIgv ?? true;
    const changes = diferenciaDeCorreccion(draft.correccion?.originales ?? [], draft.cart, pricesIncludeIgv);
    // What is added becomes a sale of its own, with the promotions that it gets by itself.
    const prices = pricing.systemPrices(changes.agregar);
    const charged = changes.agregar.map((line, index) => {
      const { listUnitPrice, promotion } = prices[index] ?? {};
      return { ...line, listUnitPrice, ...promotion };
    });
    return { ...changes, agregado: cartTotal(charged, pricesIncludeIgv) };
  });
  const hayCambios = computed(
    () => draft.correccion !== undefined && dif.value.quitar.length + dif.value.agregar.length > 0,
  );
  const diferencia = computed(() => {
    if (hecha.value) return hecha.value.diferencia;
    return draft.correccion ? roundMoney(dif.value.agregado - dif.value.quitado) : 0;
  });

  // The payment dialog tells by itself of another total. Where money would go back instead, or more of it, a key that was
  // on its way must not say yes.
  watch([diferencia, () => draft.cobroOpen], ([now, isOpen], [before, wasOpen]) => {
    if (now === before || !isOpen || !wasOpen || hecha.value || action.busy.value || Math.min(now, before) > 0) return;
    draft.cobroOpen = false;
    action.error.value = 'La diferencia cambió mientras la cerrabas: revísala y vuelve a cobrar.';
  });

  async function corregir(settlement: Pick<CorregirVentaCommand, 'pago' | 'sobrante'>) {
    const { correccion } = draft;
    if (!correccion || !hayCambios.value || hecha.value) return false;
    const corrected = await action.run(async () => {
      const { quitar, agregar } = dif.value;
      const { ventaNueva, devolucion } = await pos.corregirVenta({
        saleId: correccion.saleId,
        quitar,
        agregar: toSaleItems(agregar),
        ...settlement,
      });
      const keepsCredit = settlement.sobrante?.methodCode === STORE_CREDIT_METHOD;
      hecha.value = {
        diferencia: diferencia.value,
        ventaNuevaId: ventaNueva?.saleId,
        ventaNuevaNumero: ventaNueva?.documentNumber,
        // The voucher that only paid the new sale is spent.
        vale: keepsCredit ? devolucion?.storeCreditVoucher : undefined,
      };
      return true;
    });
    return corrected === true;
  }

  /** The customer pays the difference; how the sale closes follows from the corrected one. */
  const pagar = ({
    methodCode,
    amount,
    reference,
    splits,
    storeCreditVoucher,
    yapeVerificado,
    yapeAviso,
  }: PaymentInput) =>
    corregir({ pago: { methodCode, amount, reference, splits, storeCreditVoucher, yapeVerificado, yapeAviso } });

  const devolver = (methodCode: string) => corregir(diferencia.value < 0 ? { sobrante: { methodCode } } : {});

  /** Shows the receipt that counts now. The tab was opened for the correction and goes with it. */
  function terminar(print = false, change = 0) {
    const { ventaNuevaId, ventaNuevaNumero } = hecha.value ?? {};
    const { correccion } = draft;
    if (ventaNuevaId) {
      void autoPrintSaleTicket(pos, ventaNuevaId, print, change);
      openReceipt('venta', ventaNuevaId, { label: ventaNuevaNumero ?? 'Venta' });
    } else if (correccion) openReceipt('venta', correccion.saleId, { label: correccion.label });
    hecha.value = undefined;
    clearSaleDraft(draft);
    draft.correccion = undefined;
  }

  return proxyRefs({ dif, diferencia, hayCambios, hecha, pagar, devolver, terminar });
}
