import type { PaymentPart } from '../../../../core/types/sales';
import type { PaymentMethod } from '../../../../core/types/tenant-config';
import type { InvoiceData } from '../buyer';
import type { CobroRequest } from '../cobro-request';

export interface CobroProps {
  total: number;
  /** What is left to charge. It may change while the customer pays. */
  balance: number;
  /** The sale is paid: the dialog only ends it. */
  paid?: boolean;
  /** Money already taken for this sale. */
  payments: readonly Pick<PaymentPart, 'methodCode' | 'amount'>[];
  methods: readonly PaymentMethod[];
  busy?: boolean;
  /** On the keyboard screen: the keys are shown, and Escape goes back to the cart. */
  canReopen?: boolean;
  /** Nobody has paid anything yet: closing goes back to the cart. */
  draft?: boolean;
  /** What the shop owes the customer. */
  storeCredit?: number;
  hasCustomer?: boolean;
  allowPartial?: boolean;
  /** Days that a layaway is kept unless the cashier says otherwise. */
  layawayDefault?: number;
  error?: string;
  /** Only for a buyer with RUC. */
  facturaA?: InvoiceData;
  /** Charges what was left to pay when the cashier said so; the answer tells whether money was taken. */
  onPay: (request: CobroRequest, balance: number) => Promise<boolean>;
  /** Absent where there is nothing to void. */
  onVoid?: (reason: string) => unknown;
}
