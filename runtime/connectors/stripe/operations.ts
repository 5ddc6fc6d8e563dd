// What the card service can do for an app: one row for each operation, with the call of the service's published package
// that it makes. Arguments and answers are the service's own: ids first, then a record of parameters.

import type { Stripe as Client } from 'stripe'
import { missingId } from './failure'

/**
 * Maps the names of operations to calls of the service's package. Each row takes a client and
 * gives back the function to call with the operation's arguments, so building the table sends
 * nothing. Rows that pass their arguments on unchanged come from `call`, which also refuses empty
 * strings; rows that add, replace or choose parameters are written out. `satisfies` checks the
 * shape of the rows but keeps their exact types, so callers still see the package's own parameters
 * and answers. The `never[]` lets functions with any parameters count as a `Call`.
 */
export type Call = (...parameters: never[]) => Promise<unknown>
/**
 * Any key of the client fits here, even one that is no resource. The narrowing to usable methods
 * happens in `MethodOf`.
 */
type Resource = keyof Client
/** Names of the calls that a resource of the service takes. */
type MethodOf<R extends Resource> = {
  /**
   * Each key gets its own name as its type, or `never` when its value isn't a function that
   * returns a promise. Indexing the result with all keys joins the names into one union, from
   * which `never` drops out.
   */
  [Name in keyof Client[R]]: Client[R][Name] extends Call ? Name : never
}[keyof Client[R]]

/**
 * Makes a row from two names that the compiler checks against the package: a method that the
 * resource doesn't have is a type error, not a failure at run time. The client comes later, so the
 * same row serves clients with different keys.
 */
function call<R extends Resource, M extends MethodOf<R>>(
  resource: R,
  method: M,
): (client: Client) => Client[R][M] {
  return (client) => {
    const owner = client[resource]
    // The package's methods reach their client through `this`. Taken off the resource without
    // `bind`, they would lose it.
    const send = owner[method].bind(owner)
    // Looks at the arguments themselves, not into records: an empty string inside the parameters
    // passes, and so does an argument left out. The failure is thrown at once, before any request,
    // and not as a rejected promise.
    const checked: Call = (...parameters) => {
      // An empty id would make the service do something else: "update" without an id is "create".
      if (parameters.some((parameter) => parameter === '')) throw missingId()
      // The package's promise is handed on as it is, without `await`, so what the package adds to
      // the promise of a list, such as walking through its pages, is still there.
      return send(...parameters)
    }
    return checked
  }
}

/**
 * Some names differ from the package's. `confirmPayment` captures a charge, whereas
 * `confirmPaymentIntent` confirms and `capturePaymentIntent` takes the money. Bank accounts and
 * cards of an account share the same calls for external accounts, so `createBankAccount` and
 * `createCardAccount` do the same; what is created depends on the parameters.
 */
export const OPERATIONS = {
  createPayToken: call('tokens', 'create'),
  getPayToken: call('tokens', 'retrieve'),

  createCustomer: call('customers', 'create'),
  getCustomer: call('customers', 'retrieve'),
  getCustomerList: call('customers', 'list'),
  updateCustomer: call('customers', 'update'),
  deleteCustomer: call('customers', 'del'),
  deleteCustomerDiscount: call('customers', 'deleteDiscount'),

  createPaymentSource: call('customers', 'createSource'),
  getPaymentSource: call('customers', 'retrieveSource'),
  /** Lists only cards, unless options are given. */
  getPaymentSourceList:
    ({ customers }) =>
    (customer: string, options: Client.CustomerListSourcesParams = { object: 'card' }) =>
      customers.listSources(customer, options),
  updatePaymentSource: call('customers', 'updateSource'),
  deletePaymentSource: call('customers', 'deleteSource'),

  createPayment: call('charges', 'create'),
  getPayment: call('charges', 'retrieve'),
  updatePayment: call('charges', 'update'),
  getPaymentList: call('charges', 'list'),
  confirmPayment: call('charges', 'capture'),

  createPlan: call('plans', 'create'),
  getPlan: call('plans', 'retrieve'),
  updatePlan: call('plans', 'update'),
  getPlanList: call('plans', 'list'),
  deletePlan: call('plans', 'del'),

  // The customer is written last and wins: "c" with options that name "x" sends customer=c. It is
  // written into the caller's own record, which holds it afterwards. Without options a new record
  // is made for each call.
  createSubscription:
    ({ subscriptions }) =>
    (customer: string, options: Client.SubscriptionCreateParams = {}) =>
      subscriptions.create(Object.assign(options, { customer })),
  getSubscription: call('subscriptions', 'retrieve'),
  updateSubscription: call('subscriptions', 'update'),
  getSubscriptionList: call('subscriptions', 'list'),
  /** Ends the subscription at once. With true it ends when the paid period does. */
  deleteSubscription:
    ({ subscriptions }) =>
    (subscription: string, atPeriodEnd?: boolean) =>
      atPeriodEnd === true
        ? subscriptions.update(subscription, { cancel_at_period_end: true })
        : subscriptions.cancel(subscription),
  deleteSubscriptionDiscount: call('subscriptions', 'deleteDiscount'),

  // As with subscriptions, the first argument replaces a customer named in the options, and the
  // caller's record is the one that is sent.
  createInvoice:
    ({ invoices }) =>
    (customer: string, options: Client.InvoiceCreateParams = {}) =>
      invoices.create(Object.assign(options, { customer })),
  getInvoice: call('invoices', 'retrieve'),
  getInvoiceLines: call('invoices', 'listLineItems'),
  /** The invoice of this customer. Without one the options name the customer. */
  getUpcomingInvoice:
    ({ invoices }) =>
    (customer: string, options: Client.InvoiceCreatePreviewParams = {}) =>
      invoices.createPreview(customer === '' ? options : Object.assign(options, { customer })),
  // There is no separate request for the lines: the whole preview is asked for, and the list
  // inside it is returned. The customer has no argument here, so it must stand in the options.
  getUpcomingInvoiceLines:
    ({ invoices }) =>
    async (options?: Client.InvoiceCreatePreviewParams) =>
      (await invoices.createPreview(options)).lines,
  updateInvoice: call('invoices', 'update'),
  getInvoiceList: call('invoices', 'list'),
  payInvoice: call('invoices', 'pay'),

  createInvoiceItem: call('invoiceItems', 'create'),
  getInvoiceItem: call('invoiceItems', 'retrieve'),
  updateInvoiceItem: call('invoiceItems', 'update'),
  getInvoiceItemList: call('invoiceItems', 'list'),
  deleteInvoiceItem: call('invoiceItems', 'del'),

  createCoupon: call('coupons', 'create'),
  getCoupon: call('coupons', 'retrieve'),
  updateCoupon: call('coupons', 'update'),
  getCouponList: call('coupons', 'list'),
  deleteCoupon: call('coupons', 'del'),

  /** The charge of a payment that has succeeded is its `latest_charge`. */
  createRefund:
    ({ refunds }) =>
    (charge: string, options: Client.RefundCreateParams = {}) =>
      refunds.create(Object.assign(options, { charge })),
  getRefund: call('refunds', 'retrieve'),
  updateRefund: call('refunds', 'update'),
  getRefundsList: call('refunds', 'list'),

  createPayout: call('payouts', 'create'),
  getPayout: call('payouts', 'retrieve'),
  updatePayout: call('payouts', 'update'),
  getPayoutList: call('payouts', 'list'),

  createAccount: call('accounts', 'create'),
  getAccount: call('accounts', 'retrieve'),
  updateAccount: call('accounts', 'update'),
  deleteAccount: call('accounts', 'del'),
  rejectAccount: call('accounts', 'reject'),
  getAccountsList: call('accounts', 'list'),
  createLoginLink: call('accounts', 'createLoginLink'),
  getAccountCapability: call('accounts', 'retrieveCapability'),
  updateAccountCapability: call('accounts', 'updateCapability'),
  getAccountsCapabilityList: call('accounts', 'listCapabilities'),

  createBankAccount: call('accounts', 'createExternalAccount'),
  getBankAccount: call('accounts', 'retrieveExternalAccount'),
  updateBankAccount: call('accounts', 'updateExternalAccount'),
  deleteBankAccount: call('accounts', 'deleteExternalAccount'),
  /** Also lists cards, unless the options leave them out. */
  getBankAccountsList: call('accounts', 'listExternalAccounts'),
  createCardAccount: call('accounts', 'createExternalAccount'),
  getCardAccount: call('accounts', 'retrieveExternalAccount'),
  updateCardAccount: call('accounts', 'updateExternalAccount'),
  deleteCardAccount: call('accounts', 'deleteExternalAccount'),
  // The kind is forced, not a default: options with "bank_account" still list cards. In
  // `getPaymentSourceList` it is the other way round, as any options given there, even an empty
  // record, replace the filter for cards. `as const` keeps the literal type that the package's
  // parameters ask for.
  getCardsAccountList:
    ({ accounts }) =>
    (account: string, options: Client.AccountListExternalAccountsParams = {}) =>
      accounts.listExternalAccounts(account, Object.assign(options, { object: 'card' as const })),

  getApplicationFee: call('applicationFees', 'retrieve'),
  getApplicationFeesList: call('applicationFees', 'list'),
  createApplicationFeeRefund: call('applicationFees', 'createRefund'),
  getApplicationFeeRefund: call('applicationFees', 'retrieveRefund'),
  updateApplicationFeeRefund: call('applicationFees', 'updateRefund'),
  getApplicationFeeRefundsList: call('applicationFees', 'listRefunds'),

  getCountrySpec: call('countrySpecs', 'retrieve'),
  getCountrySpecsList: call('countrySpecs', 'list'),

  createTransfer: call('transfers', 'create'),
  getTransfer: call('transfers', 'retrieve'),
  updateTransfer: call('transfers', 'update'),
  getTransfersList: call('transfers', 'list'),
  createTransferReversal: call('transfers', 'createReversal'),
  getTransferReversal: call('transfers', 'retrieveReversal'),
  updateTransferReversal: call('transfers', 'updateReversal'),
  getTransfersReversalsList: call('transfers', 'listReversals'),

  createPaymentIntent: call('paymentIntents', 'create'),
  getPaymentIntent: call('paymentIntents', 'retrieve'),
  updatePaymentIntent: call('paymentIntents', 'update'),
  confirmPaymentIntent: call('paymentIntents', 'confirm'),
  capturePaymentIntent: call('paymentIntents', 'capture'),
  cancelPaymentIntent: call('paymentIntents', 'cancel'),
  getPaymentIntentsList: call('paymentIntents', 'list'),

  createSetupIntent: call('setupIntents', 'create'),
  getSetupIntent: call('setupIntents', 'retrieve'),
  updateSetupIntent: call('setupIntents', 'update'),
  confirmSetupIntent: call('setupIntents', 'confirm'),
  cancelSetupIntent: call('setupIntents', 'cancel'),
  getSetupIntentsList: call('setupIntents', 'list'),

  createPaymentMethod: call('paymentMethods', 'create'),
  getPaymentMethod: call('paymentMethods', 'retrieve'),
  updatePaymentMethod: call('paymentMethods', 'update'),
  getPaymentMethodsList: call('paymentMethods', 'list'),
  attachPaymentMethod: call('paymentMethods', 'attach'),
  detachPaymentMethod: call('paymentMethods', 'detach'),
} satisfies Record<string, (client: Client) => Call>
