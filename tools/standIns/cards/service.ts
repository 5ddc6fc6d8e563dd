// The stand-in for the card service. The cloud uses addresses below "/v1/", and the pages' script those below "/page/".

import { randomBytes } from 'node:crypto'
import { pageScript } from '../pageScript'
import { StandIn } from '../standIn'
import type { ServiceRequest, ServiceResponse } from '../standIn'
import { Account } from './account'
import type { Intent } from './account'
import * as customers from './customers'
import * as intents from './intents'
import { keepAccounts, restoreAccounts } from './keeping'
import { flag, parseForm, readParameters, required, text } from './parameters'
import type { Form, Shape, Values } from './parameters'
import { Refusal, invalid } from './refusal'
import * as refunds from './refunds'

export interface CardServiceOptions {
  /**
   * Names of accounts. Each has the keys "sk_test_NAME" and "pk_test_NAME". Keys with "live" work, too, but refuse test
   * cards.
   */
  accounts: readonly string[]
  /** The file in which the accounts are saved. Without it they are empty at each start. */
  file?: string
  /** What a request waits for. Meanwhile the service refuses other requests with the same idempotency key. */
  work?: () => Promise<unknown> | undefined
  /**
   * Gives milliseconds, as `Date.now` does. The accounts get whole seconds.
   */
  clock?: () => number
}

interface Route {
  method: string
  path: RegExp
  /**
   * Works in two steps: the call itself reads the form and may refuse it, and the function that it
   * returns does the work. The caller can thus note the idempotency key in between.
   */
  answer: (account: Account, form: Form, id: string) => () => object
}

/**
 * Reads the parameters first, and then does the work. When reading fails, the idempotency key isn't used up. When the
 * work fails, repetitions get the same error.
 */
function route<S extends Shape>(
  line: string,
  shape: S,
  work: (account: Account, values: Values<S>, id: string) => object,
): Route {
  // 'POST /v1/customers/ID' becomes the method "POST" and the pattern `^/v1/customers/([^/]+)$`.
  // As an id can't contain a slash and the pattern covers the whole path, it doesn't match
  // ".../ID/capture" as well.
  const [method = '', path = ''] = line.split(' ')
  return {
    method,
    path: new RegExp(`^${path.replace('ID', '([^/]+)')}$`),
    answer(account, form, id) {
      // This must stay outside the returned function. Inside it, a wrong parameter would only be
      // noticed after the idempotency key had been taken.
      const values = readParameters(shape, form)
      return () => work(account, values, id)
    },
  }
}

const PAYMENTS = '/v1/payment_intents'
const SETUPS = '/v1/setup_intents'

/**
 * No request fits two of these routes, so their order doesn't matter. `ID` may stand in a path
 * once, and its value reaches the work as the third argument.
 */
const ROUTES: readonly Route[] = [
  route('POST /v1/customers', customers.CUSTOMER, customers.createCustomer),
  route('GET /v1/customers', customers.LIST, customers.listCustomers),
  route('GET /v1/customers/ID', {}, (account, _, id) => customers.findCustomer(account, id)),
  route('POST /v1/customers/ID', customers.CUSTOMER, customers.updateCustomer),
  route('DELETE /v1/customers/ID', {}, customers.deleteCustomer),

  route('GET /v1/payment_methods', customers.CARD_LIST, customers.listCards),
  route('GET /v1/payment_methods/ID', {}, (account, _, id) => customers.findCard(account, id).method),
  route('POST /v1/payment_methods/ID/attach', customers.ATTACHMENT, customers.attachCard),
  route('POST /v1/payment_methods/ID/detach', {}, customers.detachCard),

  route(`POST ${PAYMENTS}`, intents.NEW_PAYMENT, intents.createPayment),
  route(`GET ${PAYMENTS}`, intents.PAYMENT_LIST, intents.listPayments),
  route(`GET ${PAYMENTS}/ID`, {}, ({ payments }, _, id) => intents.find(payments, id)),
  route(`POST ${PAYMENTS}/ID`, intents.PAYMENT_CHANGE, intents.updatePayment),
  route(`POST ${PAYMENTS}/ID/capture`, intents.CAPTURE, intents.capturePayment),
  route(`POST ${PAYMENTS}/ID/confirm`, intents.CONFIRMATION, (account, values, id) =>
    intents.confirm(account, intents.find(account.payments, id), values),
  ),
  route(`POST ${PAYMENTS}/ID/cancel`, intents.CANCELLATION, (account, values, id) =>
    intents.cancel(account, intents.find(account.payments, id), values),
  ),

  route('POST /v1/refunds', refunds.REFUND, refunds.createRefund),
  route('GET /v1/refunds', refunds.LIST, refunds.listRefunds),
  route('GET /v1/refunds/ID', {}, refunds.findRefund),

  route(`POST ${SETUPS}`, intents.NEW_SETUP, intents.createSetup),
  route(`GET ${SETUPS}/ID`, {}, ({ setups }, _, id) => intents.find(setups, id)),
  route(`POST ${SETUPS}/ID/confirm`, intents.CONFIRMATION, (account, values, id) =>
    intents.confirm(account, intents.find(account.setups, id), values),
  ),
  route(`POST ${SETUPS}/ID/cancel`, intents.CANCELLATION, (account, values, id) =>
    intents.cancel(account, intents.find(account.setups, id), values),
  ),
]

/** Pages don't have the account's key. They find an intent by its secret, which they send with each request. */
const SECRET = { client_secret: text } satisfies Shape

/**
 * The page's address doesn't tell a payment from a setup, so both kinds are searched together. A
 * missing secret is refused like a wrong one.
 */
function ownIntent(account: Account, { client_secret }: Values<typeof SECRET>, id: string): Intent {
  const all: ReadonlyMap<string, Intent> = new Map<string, Intent>([...account.payments, ...account.setups])
  const intent = intents.find(all, id)
  if (intent.client_secret !== client_secret)
    throw invalid('The client_secret provided does not match any associated intent.', 'resource_missing')
  return intent
}

/**
 * These are reached with the public key. Where an intent is concerned, `SECRET` is part of the
 * shape and `ownIntent` checks it before anything is done. In the confirmation the fixed values
 * follow `...values`, so they win over what the page sends.
 */
const PAGE_ROUTES: readonly Route[] = [
  route('POST /page/payment_methods', customers.NEW_CARD, customers.createCard),
  route('GET /page/intents/ID', SECRET, (account, values, id) => ownIntent(account, values, id)),
  route('POST /page/intents/ID/confirm', { ...SECRET, ...intents.CONFIRMATION }, (account, values, id) =>
    // A card that the user has typed in can't lead him to another page.
    intents.confirm(account, ownIntent(account, values, id), {
      ...values,
      return_url: 'https://page.example',
      use_stripe_sdk: true,
    }),
  ),
  route('POST /page/intents/ID/authenticate', { ...SECRET, is_owner: flag }, (account, values, id) =>
    intents.authenticate(account, ownIntent(account, values, id), required(values.is_owner, 'is_owner')),
  ),
]

interface KnownAnswer {
  content: string
  /** Null while the request is being done. */
  response: ServiceResponse | null
}

/**
 * Sets up the accounts and returns a service that isn't started yet. The functions inside share
 * `accounts` and `known`, which live as long as this one service.
 */
export function cardService({
  accounts: names,
  file,
  work: waitForWork,
  clock = Date.now,
}: CardServiceOptions): StandIn {
  const now = (): number => Math.floor(clock() / 1000)
  // The names lack "sk_" and "pk_", so both keys of an account lead to the same entry:
  // "sk_test_town" and "pk_test_town" to "test_town". Test and live accounts share nothing but the
  // clock.
  const accounts = new Map(
    names.flatMap((name) => [
      [`test_${name}`, new Account(false, now)],
      [`live_${name}`, new Account(true, now)],
    ]),
  )
  // Has to happen before the first request, which would otherwise meet empty accounts.
  if (file) restoreAccounts(file, accounts)
  // Answers by API key and idempotency key. They aren't saved in the file, so after a new start a
  // repeated request is done again.
  const known = new Map<string, KnownAnswer>()
  const script = pageScript(new URL('page/script.ts', import.meta.url))

  return new StandIn(async (request) => {
    // A script tag sends no key, so this is answered before any account is looked for.
    if (request.path === '/page/stripe.js') return script()
    const isPage = request.path.startsWith('/page/')
    const response = await (isPage ? answerPage(request) : answerCloud(request)).catch((error: unknown) => {
      if (error instanceof Refusal) return error.response
      throw error
    })
    // Done after the work, so that the file has its result. Refused requests lead here, too.
    if (file && request.method !== 'GET') keepAccounts(file, accounts)
    // The id is made for each request, so a repeated answer has the old body but a new id.
    const headers = { 'request-id': `req_${randomBytes(7).toString('hex')}`, ...response.headers }
    // The app's pages come from another origin, and without this header the browser wouldn't let
    // their script read the answer.
    return { ...response, headers: isPage ? { ...headers, 'access-control-allow-origin': '*' } : headers }
  })

  async function answerPage({ method, path, query, body }: ServiceRequest): Promise<ServiceResponse> {
    const form = parseForm(method === 'GET' ? query : new URLSearchParams(String(body)))
    const key = form.get('key')
    // The key travels among the parameters, but no shape names it. If it stayed, reading would
    // refuse it as unknown.
    form.delete('key')
    const work = begin(PAGE_ROUTES, method, path, accountOf(typeof key === 'string' ? key : '', 'pk'), form)
    // Pages have no idempotency keys, and their work starts at once, without `waitForWork`.
    return { status: 200, body: forPages(work()) }
  }

  async function answerCloud(request: ServiceRequest): Promise<ServiceResponse> {
    const { method, path, query, headers, body } = request
    const key = /^Bearer (.+)$/.exec(headers.authorization ?? '')?.[1] ?? ''
    const account = accountOf(key, 'sk')
    const content = String(body)
    const form = parseForm(method === 'POST' ? new URLSearchParams(content) : query)
    // Comes before the idempotency key is looked at, so a form that can't be read is refused
    // without leaving a trace in `known`.
    const work = begin(ROUTES, method, path, account, form)
    const repetitionKey = headers['idempotency-key']
    if (method !== 'POST' || typeof repetitionKey !== 'string') return finish(work)

    // With the API key in the name, two accounts can use the same idempotency key without getting
    // each other's answers.
    const name = `${key} ${repetitionKey}`
    const earlier = known.get(name)
    if (earlier) return repeated(earlier, `${path} ${content}`)
    const answer: KnownAnswer = { content: `${path} ${content}`, response: null }
    // Noted before the first `await`, with the response still null. A second request that arrives
    // during the work finds it and is refused instead of doing the work twice.
    known.set(name, answer)
    answer.response = await finish(work)
    return answer.response
  }

  // Turns a refusal by the work into an ordinary response, so that `answerCloud` can keep it like
  // a success.
  async function finish(work: () => object): Promise<ServiceResponse> {
    await waitForWork?.()
    try {
      // The answer is kept for repetitions. A copy is kept, because the object may change later.
      return { status: 200, body: structuredClone(work()) }
    } catch (error) {
      // The error may carry a whole intent, which can change later, so this is copied as well.
      if (error instanceof Refusal) return structuredClone(error.response)
      throw error
    }
  }

  // The kind must fit the place: a "pk" key is refused at the cloud's addresses, and an "sk" key
  // at the pages'. For "sk_test_town" the first three characters are cut off and "test_town" is
  // looked up.
  function accountOf(key: string, kind: 'sk' | 'pk'): Account {
    const account = key.startsWith(`${kind}_`) ? accounts.get(key.slice(kind.length + 1)) : undefined
    if (account) return account
    // Only the ends of the key are shown: "sk_test_town" becomes "sk_test_****town".
    const message = key
      ? `Invalid API Key provided: ${key.slice(0, 8)}****${key.slice(-4)}`
      : 'You did not provide an API key.'
    throw new Refusal(401, { type: 'invalid_request_error', message })
  }
}

/**
 * Finds the route and reads the form, but leaves the work to the caller. A known path with the
 * wrong method gets 404, like an unknown path.
 */
function begin(
  routes: readonly Route[],
  method: string,
  path: string,
  account: Account,
  form: Form,
): () => object {
  const found = routes.find((candidate) => candidate.method === method && candidate.path.test(path))
  if (!found)
    throw new Refusal(404, {
      type: 'invalid_request_error',
      message: `Unrecognized request URL (${method}: ${path}).`,
    })
  // The id is decoded after the path has been matched, so "a%2Fb" is one id with a slash in it.
  // Routes without an id get an empty string.
  return found.answer(account, form, decodeURIComponent(found.path.exec(path)?.[1] ?? ''))
}

/**
 * The content is compared first: another request under the same key gets 400 even while the first
 * is still being done. Only an equal one gets 409.
 */
function repeated({ content, response }: KnownAnswer, asked: string): ServiceResponse {
  if (content !== asked)
    throw new Refusal(400, {
      type: 'idempotency_error',
      message:
        'Keys for idempotent requests can only be used with the same parameters they were first used with.',
    })
  if (!response)
    throw new Refusal(409, {
      type: 'idempotency_error',
      code: 'idempotency_key_in_use',
      message: 'There is currently another in-progress request using this Idempotency Key.',
    })
  // Makes a new object, so the stored answer stays without the header that marks a repetition.
  return { ...response, headers: { 'idempotent-replayed': 'true' } }
}

/** Fields of an intent that pages don't get. */
const HIDDEN: ReadonlySet<string> = new Set(['customer', 'metadata', 'transfer_data'])

/**
 * Looks only at the outermost fields; what is nested in the others goes out as it is.
 */
function forPages(answer: object): object {
  return Object.fromEntries(Object.entries(answer).filter(([name]) => !HIDDEN.has(name)))
}
