import { DEFAULT_CUSTOMER_DOC_THRESHOLD, needsCustomerDoc } from '../../../core/domain/tax';
import { confirmar } from '../../composables/usePrompt';
import { useTenantConfig } from '../../composables/useTenantConfig';

/**
 * From a certain total on, a sale needs its buyer's document number. True if the number isn't missing, or if the
 * cashier chooses to charge without it.
 */
export async function buyerIsKnown(total: number, docNumber: string | undefined) {
  const { customerDocThreshold } = useTenantConfig().config.value;
  if (!needsCustomerDoc(total, docNumber, customerDocThreshold)) return true;
  const threshold = customerDocThreshold ?? DEFAULT_CUSTOMER_DOC_THRESHOLD;
  return confirmar({
    title: 'Falta el DNI o RUC',
    message: `Desde ${threshold} la boleta necesita el DNI o RUC del comprador, y esta venta no lo tiene.`,
    confirmLabel: 'Cobrar igual',
    cancelLabel: 'Volver',
  });
}
