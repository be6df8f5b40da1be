import { afterAll, beforeAll, expect, it, type Mock, vi } from 'vitest';
import type { RoleCode } from '../../../core/types/actor';
import { OPERATIONS, type OperationName } from '../../../core/types/operations';
import { askedTill, packed, usualRequest } from '../testing/asked-till';
import { type Known, makeBusyCompany } from '../testing/busy-company';
import { openStaffedTill } from '../testing/staffed-till';

/*
 * Anybody at a till, or a hostile script in its page, could ask for anything on any channel. So every operation is
 * tried with each role, on a locked screen and in the practice company.
 */

const ROLES: RoleCode[] = ['stocker', 'cashier', 'supervisor', 'admin'];

/**
 * The roles that can use each operation without further permissions. The tests fail for a new operation until it is
 * listed here.
 */
const MAY_ASK: [RoleCode[], string][] = [
  [
    ['admin'],
    `
    createCashier setCashierRole setCashierPriceLimit setCashierHorario approveInvoiceDiscrepancy
    reopenInitialLoad abrirPortalFiscal`,
  ],
  [
    ['supervisor', 'admin'],
    `
    setCashierEmail setCashierLocations setCashierPermissions habilitarCashierHoy setCashierPin
    resetCashierPassword
    updatePaymentMethods updatePolicies updateBusinessProfile createProduct updateProduct deactivateProduct
    activateProduct createCategory updateCategory defineAttribute updateAttribute addAttributeValue
    deactivateAttributeValue deactivateAttribute activateAttribute createPriceList updatePriceList
    setPriceListActive createPromotion updatePromotion setPromotionActive deactivateCustomer
    closeCashSession listOpenCashSessions getVentasDelDia getControlDeCaja voidSale correctPaymentMethod
    extendLayaway createLocation updateLocation deactivateLocation activateLocation createSite updateSite
    deactivateSite activateSite assignLocationToSite createPurchaseOrder updatePurchaseOrder
    addPurchaseOrderItem approvePurchaseOrder cancelPurchaseOrder closePurchaseOrderShort
    recordDirectPurchase recordQuickPurchase recordIncompleteReceipt saveDraftReceipt finalizeDraftReceipt
    discardDraftReceipt approveReceipt completePurchase updateIncompletePurchaseSupplier
    updateReceivedPurchaseItemCost adjustReceiptLineQuantity addIncompleteReceiptItem createSupplierInvoice
    matchReceiptToInvoice unmatchReceiptFromInvoice cancelSupplierInvoice recordLandedCost
    saveDraftLandedCost finalizeDraftLandedCost discardDraftLandedCost createSupplier updateSupplier
    deactivateSupplier reactivateSupplier approveAdjustment rejectAdjustment requestRecount
    setCountLineTraces resolveUnidentified createInventoryTake approveTakeProducts closeInventoryTake
    closeInitialLoad transferStock shipTransfer receiveTransfer cancelTransfer recordDispatchGuide
    getInterSiteAccount recordInterSiteSettlement voidInterSiteSettlement setReorderRule saveReorderDraft
    deleteReorderDraft generateReorderPurchaseOrders generateReorderTransfers getStoreCapacities
    setStoreCapacities getStoreRestockControl yapeVincular yapeDesconectar approveSupplierPayment
    registerSupplierCreditNote settleSupplierCredit createSupplierReturn resolveSupplierReturn devolverVenta
    corregirVenta suggestStorageLocations`,
  ],
  [
    ['cashier', 'supervisor', 'admin'],
    `
    createCustomer updateCustomer recordCustomerPayment openCashSession addCashMovement getEnvasesEnLaCalle
    createSale updateOpenSaleItems addPayment deliverSale createQuotation updateQuotation markQuotationSent
    acceptQuotation cancelQuotation registrarDepositoDetraccion yapeReclamar yapeLiberar
    recordSupplierPayment`,
  ],
  // These refill the shop floor. A cashier needs a permission for that.
  [
    ['stocker', 'supervisor', 'admin'],
    `
    getStoreRestockList getStoreRestockOverview claimStoreRestock releaseStoreRestockClaim
    completeStoreRestock`,
  ],
  [
    ROLES,
    `
    initialize getState setRole signInWorker authorizeBySupervisor listAuthorizers signOutWorker lockWorker
    cashTakeover getTerminalLocationId setTerminalLocation getAllowedLocations getTerminalSiteId
    currentTerminalLabel listCashiers listKnownCashiers changeMyPin listWorkSessions getTenantConfig
    markNotificationRead listCatalogue listProducts getProduct listStockLevels listCategories
    listAttributeDefinitions findAttributeByCode listPriceLists listPromotions getPromotionReport
    listPromotionSales listCustomers getCustomer listCustomerBalances listCustomerAging getCustomerStatement
    getStoreCreditBalance listStoreCreditBalances listStoreCreditMovements findOpenCashSession
    getCashSessionLedger listClosedCashSessions registrarBorradoCarrito listQuotations getQuotation
    enlaceDeCotizacion listLocations listSites listPurchaseOrders listPurchaseOrdersDetailed listPurchases
    listPurchasesDetailed listSupplierInvoices getSupplierInvoice listInvoiceMatches listUnbilledReceipts
    listLandedCosts listSuppliers listSupplierPrices getProductSuppliers listAdjustments listTakeSheets
    getAdjustment createAdjustment submitAdjustment addAdjustmentCountLines removeAdjustmentCountLine
    captureCount listInventoryTakes getInventoryTake listCountDifferences listTransfers getReceipt listReorderRules
    getReorderSuggestions suggestReorderPoints listReorderDrafts getTransferSuggestions
    listFiscalEstablecimientos listSeriesFiscales fiscalInvoicingEnabled fiscalPortalUrl
    fiscalTerminalNumbers consultarRucFiscal consultarDniFiscal logoDelNegocio tablasDeDetraccion
    listarDetracciones yapeAvisos yapeCelulares lookupMasterProduct searchMasterProducts estadoMaestroLocal
    listSupplierPayments listSupplierBalances listSupplierAging getSupplierStatement listOpenPurchaseOrders
    listSupplierReturns listSales listReturnableSales listReturnableLines listReturns getReturnsReport
    getProfitability getComprobantesReport listInventory listExpiringLots listInventoryLayers getStockCosts
    listStockMovements getProductLedger listStockCommitments recordStockEntry recordStockExit findBySerial
    traceOrigin getUnitHistory listSerialRegistry revisarSeries getDocumentTracking getNotifications
    setWorkspace resetPractice`,
  ],
];

const NAMES = Object.keys(OPERATIONS) as OperationName[];
const PIN = '1234';
const BUSINESS = 'bodega';

let staffed: Awaited<ReturnType<typeof openStaffedTill>>;
let till: ReturnType<typeof askedTill>;
let known: Known;
let writtenToBusiness: Mock;

beforeAll(async () => {
  for (const method of ['log', 'error'] as const) vi.spyOn(console, method).mockReturnValue();
  staffed = await openStaffedTill(Object.fromEntries(ROLES.map((role) => [role, role])), PIN);
  const { service, backend } = staffed;
  service.sync.stop();
  service.currentRole = 'admin';
  till = askedTill(service);
  const words = { cashierId: 'stocker', currentPin: PIN, newPin: '5678', password: 'una clave larga' };
  known = { ...(await makeBusyCompany(till.core, BUSINESS)), ...words };
  writtenToBusiness = till.watchWritesTo(BUSINESS);
  backend.answers['/v1/'] = () => ({ body: {} });
});
afterAll(() => staffed.close());

const takesOver = (role: RoleCode | null) => {
  staffed.service.activeWorker = role && {
    userId: role,
    name: role,
    role,
    permissions: [],
    maxDiscountPct: null,
    locationIds: [],
  };
};

/**
 * Calls the operation like a screen does. Answers its result, what it wrote and what it changed at the company's
 * backend.
 */
async function ask(name: OperationName, records = known) {
  const { requests } = staffed.backend;
  const before = requests.length;
  writtenToBusiness.mockClear();
  // This till has taken the notice of a payment for a sale, so it may also give it back.
  const outcome = await till.ask(name, packed(name, usualRequest(name, { ...records, avisoId: `for ${name}` })));
  // Everybody may sign in, and change their own PIN if they know the old one.
  const sent = requests.slice(before).filter(({ method, path }) => method !== 'GET' && !path.startsWith('/v1/auth/'));
  return { ...outcome, changes: sent.map(({ path }) => path), writes: writtenToBusiness.mock.calls.length };
}

it('each operation works only with the roles that are listed for it', async () => {
  const expected = MAY_ASK.flatMap(([roles, names]) =>
    names
      .trim()
      .split(/\s+/)
      .map((name) => [name, roles.join()]),
  );
  const found: string[][] = [];
  for (const name of NAMES) {
    const may: RoleCode[] = [];
    for (const role of ROLES) {
      takesOver(role);
      const { error, written, changes } = await ask(name);
      if (!error?.startsWith('[[insufficient_permissions]]')) may.push(role);
      else expect([written, changes], `${name} by ${role}`).toEqual([0, []]);
    }
    found.push([name, may.join()]);
  }
  expect(Object.fromEntries(found)).toEqual(Object.fromEntries(expected));
});

it('on a locked screen nothing can be changed, except by signing in', async () => {
  takesOver('admin');
  await till.core.lockWorker();
  for (const name of NAMES) {
    const { writes, changes, raised } = await ask(name);
    if (name !== 'signInWorker')
      expect({ writes, changes, raised }, name).toEqual({ writes: 0, changes: [], raised: 0 });
  }
});

it('nothing that is done in the practice company changes the real business', async () => {
  await till.core.setWorkspace('practice');
  takesOver('admin');
  const practised = { ...known, ...(await makeBusyCompany(till.core, 'practica')) };
  for (const name of NAMES) {
    for (const records of [practised, known]) {
      const { writes, changes } = await ask(name, records);
      expect({ writes, changes }, name).toEqual({ writes: 0, changes: [] });
    }
  }
});
