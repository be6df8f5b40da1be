import { shallowReactive } from 'vue';
import { roundMoney } from '../../../core/domain/rounding';
import type { AllFields } from '../../../core/types/all-fields';
import type { CustomerReadModel } from '../../../core/types/customers';
import type { ProductReadModel } from '../../../core/types/products';
import type { QuotationReadModel } from '../../../core/types/quotations';
import type { SaleReceiptLine } from '../../../core/types/receipts';
import type {
  OccasionalCustomer,
  PaymentPart,
  SaleLine,
  SaleLineInput,
  SaleReadModel,
} from '../../../core/types/sales';

/** One line of a cart on the screen. */
export interface CartLine extends Omit<SaleLineInput, 'kind' | 'entregaDiferida'> {
  baseUnitCode: string;
  conversionFactor: number;
  /** Quoted, typed by the cashier or taken from a corrected sale: no list, volume price or promotion changes it. */
  priceLocked?: boolean;
  /** In a correction: the place of the corrected sale's line that this one stands for. */
  origen?: number;
}

/** Cart lines are replaced, never changed: whoever watches the cart sees every change of it. */
export type Cart = readonly Readonly<CartLine>[];

/** The held sale that a tab edits, as the core has it. */
export interface HeldSale {
  total: number;
  /** What they took of promotions with a limit is theirs again. */
  lines: readonly (SaleReceiptLine | SaleLine)[];
  /** Whoever it is for; the cashier may choose somebody else. */
  customer?: CustomerReadModel;
  occasional?: OccasionalCustomer;
}

/** A line of a paid sale, as the customer still holds it. */
export interface LineaOriginal {
  saleLineIndex: number;
  productId: string;
  unitCode: string;
  /** Sold less returned. */
  quantity: number;
  unitPrice: number;
  lineTotal: number;
  /** As sold. */
  lineQuantity: number;
  /** Where the line came to another amount than quantity × price and nothing of it was returned. */
  agreedAmount?: number;
}

/** The paid sale that a tab corrects. */
export interface CorreccionDeVenta {
  saleId: string;
  /** Its name in titles. */
  label: string;
  originales: LineaOriginal[];
  /** It has a fiscal document. */
  conComprobante: boolean;
  /** It has a registered customer. */
  conCliente: boolean;
  /** The customer hasn't collected everything, and what is still in the warehouse can't come back. */
  porEntregar: boolean;
  /** The methods that it was paid with, store credit and credit aside. */
  mediosCobrados: string[];
}

/** The state of one sale tab; it lives as long as the tab and is stored nowhere. */
export interface SaleDraft {
  /** A quotation is written on the same screens. */
  readonly quoteMode: boolean;
  cart: Cart;
  /** As the core last returned it. */
  sale?: SaleReadModel;
  /** The payment dialog has been asked for. */
  cobroOpen: boolean;
  customer?: CustomerReadModel;
  /** For this sale only; never together with `customer`. */
  occasional?: OccasionalCustomer;

  editingSaleId?: string;
  held?: HeldSale;
  /** The price list stored on the order that the tab has loaded. */
  editingPriceListId?: string;
  /** Advances already taken on the held sale. */
  editingPayments: readonly Pick<PaymentPart, 'methodCode' | 'amount'>[];

  /** The saved quotation that this quote tab edits or has just saved, and what was saved of it. */
  quotation?: QuotationReadModel;
  quotationSavedItems: string;
  /** The quotation that this sale carries out. */
  fromQuotation?: QuotationReadModel;
  correccion?: CorreccionDeVenta;

  /** Called before the cart is replaced as a whole: nothing is being taken out of it. */
  silenciarBorrados: () => void;
}

/** What every sale starts with; a finished one goes back to it. */
const NO_SALE = {
  cart: [],
  sale: undefined,
  cobroOpen: false,
  customer: undefined,
  occasional: undefined,
  editingSaleId: undefined,
  held: undefined,
  editingPriceListId: undefined,
  editingPayments: [],
  fromQuotation: undefined,
} satisfies Partial<SaleDraft>;

export const newSaleDraft = (quoteMode = false): SaleDraft =>
  shallowReactive({ ...NO_SALE, quoteMode, quotationSavedItems: '', silenciarBorrados: () => undefined });

export function clearSaleDraft(draft: SaleDraft) {
  draft.silenciarBorrados();
  Object.assign(draft, NO_SALE);
}

/** Money already taken on the held sale that the tab has loaded. */
export const advancePaid = ({ editingPayments }: SaleDraft) =>
  roundMoney(editingPayments.reduce((sum, { amount }) => sum + amount, 0));

/** A layaway with an advance: its documents name its lines and its goods are set aside, so the lines stay. */
export const isFrozen = (draft: SaleDraft) => advancePaid(draft) > 0;

/** Of a held sale: nobody has chosen somebody else here. */
export const keepsBuyer = ({ customer, occasional, held }: SaleDraft) =>
  customer?.customerId === held?.customer?.customerId && occasional === held?.occasional;

/** A product as it enters a cart. The cart prices it, unless `fields` brings a locked price. */
export function cartLineOf(
  product: ProductReadModel,
  presentationIndex: number,
  quantity: number,
  fields: Partial<CartLine> = {},
): CartLine {
  const { productId, sku, name, baseUnitCode, defaultTaxRate: taxRate, presentations } = product;
  // Devices are sold one by one, whatever pack was chosen.
  const presentation = (!fields.serialNumbers && presentations[presentationIndex]) || presentations[0];
  return {
    productId,
    sku,
    name,
    quantity,
    unitPrice: presentation.salePrice,
    taxRate,
    unitCode: presentation.unitCode,
    baseUnitCode,
    conversionFactor: presentation.conversionFactor,
    ...fields,
  };
}

/** So many base units of a product, as the till adds them by itself. */
export const looseLineOf = (product: ProductReadModel, quantity: number) =>
  cartLineOf(
    product,
    Math.max(
      0,
      product.presentations.findIndex(({ conversionFactor }) => conversionFactor === 1),
    ),
    quantity,
  );

/** Every device has a line of its own. */
export const isDevice = ({ serialNumbers }: CartLine) => (serialNumbers?.length ?? 0) > 0;

/** The place of the line that more of the same goods join; −1 where they start a line. */
export const lineToJoin = (cart: Cart, added: CartLine) =>
  isDevice(added)
    ? -1
    : cart.findIndex(
        (line) => line.productId === added.productId && line.unitCode === added.unitCode && !isDevice(line),
      );

type ToldOfLine = AllFields<Omit<CartLine, 'priceLocked' | 'origen'>>;

/** What the core is told of a cart. The order of the fields is fixed: signatures are compared as text. */
export const toSaleItems = (lines: Cart): SaleLineInput[] =>
  lines.map(
    (line): ToldOfLine => ({
      productId: line.productId,
      sku: line.sku,
      name: line.name,
      quantity: line.quantity,
      unitPrice: line.unitPrice,
      taxRate: line.taxRate,
      unitCode: line.unitCode,
      baseUnitCode: line.baseUnitCode,
      conversionFactor: line.conversionFactor,
      serialNumbers: line.serialNumbers,
      originSiteId: line.originSiteId,
      shipFromSiteId: line.shipFromSiteId,
      transferTwoStep: line.transferTwoStep,
    }),
  );

/** Two quotations with the same signature say the same to the same customer. */
export const firmaDeCotizacion = (
  cart: Cart,
  customer: CustomerReadModel | undefined,
  occasional: OccasionalCustomer | undefined,
) => JSON.stringify([toSaleItems(cart), customer?.customerId ?? occasional?.name ?? null]);
