// A stand-in for the card service's script. It changes payments directly at the service, as the real one does. So the
// cloud never has to believe a page.

import { TEST_CARDS } from '../testCards'
import { askOwner } from './dialog'
import { CardField } from './field'
import type { FieldOptions, FieldType } from './field'
import { readExpiry } from './parts'
import type { PartName } from './parts'

/**
 * currentScript is set only while the script first runs, so the address is taken now and not in a
 * method. Paths are resolved against it: "payment_methods" lands beside the script itself.
 */
const address = (document.currentScript as HTMLScriptElement).src

interface ServiceError {
  type: string
  message: string
  code?: string
  decline_code?: string
}

/**
 * Serves payments and setups alike. Where there is no amount, the owner is asked about the card
 * instead of a payment.
 */
interface Intent {
  id: string
  status: string
  amount?: number
  last_payment_error?: ServiceError | null
  last_setup_error?: ServiceError | null
}

interface CardData {
  /** A card that the service knows, or one that the user types into a field. */
  payment_method?: string | { card: CardField }
}

interface ConfirmOptions {
  /**
   * When false, an intent that needs the owner is handed back as it is, and the page can call
   * handleNextAction later.
   */
  handleActions?: boolean
}

type Result = { error: ServiceError } | Record<string, object>

/**
 * Shaped like an error of the service, so a page can't tell whether the refusal came from there or
 * from createCard.
 */
const REFUSED = {
  type: 'card_error',
  code: 'card_declined',
  message: 'La carta è stata rifiutata.',
} as const
const NO_AUTHENTICATION =
  'Non siamo riusciti ad autenticare la carta. Scegli un altro metodo di pagamento e riprova.'

/** The service's messages in the page's language. */
const MESSAGES: ReadonlyMap<string, string> = new Map([
  ['generic_decline', REFUSED.message],
  ['insufficient_funds', 'La carta non ha fondi sufficienti.'],
  ['payment_intent_authentication_failure', NO_AUTHENTICATION],
  ['setup_intent_authentication_failure', NO_AUTHENTICATION],
])

/**
 * Marks what the page should get as an error in the result. Anything else that is thrown rejects
 * the promise, see result().
 */
class Refusal extends Error {
  constructor(readonly content: ServiceError) {
    super(content.message)
  }
}

/**
 * The fields of one card. There is at most one of each type, so createCard finds each part without
 * doubt when the fields are separate.
 */
class Elements {
  private readonly fields: CardField[] = []

  create(type: FieldType, options?: FieldOptions): CardField {
    if (this.getElement(type)) throw new Error(`Can only create one Element of type ${type}.`)
    // The array itself is passed and not a copy, so a field created first also finds those that
    // follow.
    const field = new CardField(type, this.fields, options)
    this.fields.push(field)
    return field
  }

  getElement(type: FieldType): CardField | null {
    return this.fields.find(({ elementType }) => elementType === type) ?? null
  }
}

/**
 * The object that pages work with. Its public methods wrap their work in result(), and requests go
 * through send(), which adds the key. A payment's status is asked from the service each time and
 * isn't kept here.
 */
export class Stripe {
  constructor(private readonly key: string) {
    if (!key) throw new Error('Please call Stripe() with your publishable key. You used an empty string.')
    if (key.startsWith('sk_')) throw new Error('You should not use your secret key with Stripe.js.')
  }

  elements(): Elements {
    return new Elements()
  }

  createPaymentMethod({ card }: { type: 'card'; card: CardField }): Promise<Result> {
    return result('paymentMethod', () => this.createCard(card))
  }

  /** Fails unless the payment waits for the owner of its card. */
  handleNextAction({ clientSecret }: { clientSecret: string }): Promise<Result> {
    // The prefix only chooses the name under which the intent is returned. The work is the same
    // for both kinds.
    return result(clientSecret.startsWith('seti_') ? 'setupIntent' : 'paymentIntent', async () => {
      const intent = await this.ask<Intent>('GET', clientSecret)
      if (intent.status !== 'requires_action')
        throw new Error('handleNextAction: The Intent supplied is not in the requires_action state.')
      return this.authenticate(clientSecret, intent)
    })
  }

  retrievePaymentIntent(clientSecret: string): Promise<Result> {
    return result('paymentIntent', () => this.ask<Intent>('GET', clientSecret))
  }

  retrieveSetupIntent(clientSecret: string): Promise<Result> {
    return result('setupIntent', () => this.ask<Intent>('GET', clientSecret))
  }

  confirmCardPayment(clientSecret: string, data?: CardData, options?: ConfirmOptions): Promise<Result> {
    return result('paymentIntent', () => this.confirm(clientSecret, data, options))
  }

  confirmCardSetup(clientSecret: string, data?: CardData, options?: ConfirmOptions): Promise<Result> {
    return result('setupIntent', () => this.confirm(clientSecret, data, options))
  }

  /**
   * Makes a payment method from the fields if there are any, confirms the intent with it, and asks
   * the owner if the service demands it.
   */
  private async confirm(
    clientSecret: string,
    { payment_method }: CardData = {},
    { handleActions = true }: ConfirmOptions = {},
  ): Promise<Intent> {
    // Comes before any request about the intent, so a mistake in the fields leaves the intent
    // untouched.
    const card = typeof payment_method === 'object' ? await this.createCard(payment_method.card) : null
    const known = await this.ask<Intent>('GET', clientSecret)
    // An intent that already waits for its owner isn't confirmed again, but goes straight to the
    // question. If the page brings a new method, it is confirmed anew with that one.
    const isWaiting = !payment_method && known.status === 'requires_action'
    const method = card?.id ?? (payment_method as string | undefined)
    const intent = isWaiting
      ? known
      : await this.ask<Intent>('POST', clientSecret, 'confirm', method ? { payment_method: method } : {})
    return handleActions && intent.status === 'requires_action'
      ? this.authenticate(clientSecret, intent)
      : intent
  }

  /**
   * Amounts are in cents: 1610 is asked as 16,10 €. A missing amount or 0 leads to the question
   * about the card.
   */
  private async authenticate(clientSecret: string, { amount }: Intent): Promise<Intent> {
    const euro = ((amount ?? 0) / 100).toLocaleString('it-IT', { style: 'currency', currency: 'EUR' })
    const isOwner = await askOwner(amount ? `Confermi il pagamento di ${euro}?` : 'Confermi la tua carta?')
    // The answer goes to the service, and the intent that comes back decides. Form values are
    // texts, hence "true" or "false".
    const intent = await this.ask<Intent>('POST', clientSecret, 'authenticate', { is_owner: String(isOwner) })
    const error = intent.last_payment_error ?? intent.last_setup_error
    // The status alone isn't enough, as an intent that never had a card can have it too. With an
    // error beside it, the attempt has failed.
    if (intent.status === 'requires_payment_method' && error) throw new Refusal(error)
    return intent
  }

  private async createCard(card: CardField): Promise<{ id: string }> {
    // The page passes one field, but the card is spread over its group. Fields that aren't mounted
    // don't count.
    const fields = card.group.filter(({ isMounted }) => isMounted)
    if (!fields.includes(card)) throw new Error('The Element that you use is not mounted any more.')
    // The first problem in the order in which the fields were created, so the page shows one
    // message at a time.
    const problem = fields.map((field) => field.problem()).find((found) => found !== null)
    if (problem) throw new Refusal(problem)
    // Takes the part from the first field that has it filled in, be it a combined field or a
    // separate one.
    const digits = (name: PartName): string => fields.map((field) => field.digitsOf(name)).find(Boolean) ?? ''
    // The number of a real card must never leave this page.
    if (!TEST_CARDS.some(({ number }) => number === digits('number'))) throw new Refusal(REFUSED)
    const { month, year } = readExpiry(digits('expiry'))
    return this.send('POST', 'payment_methods', {
      type: 'card',
      'card[number]': digits('number'),
      'card[exp_month]': String(month),
      'card[exp_year]': String(year),
      'card[cvc]': digits('cvc'),
    })
  }

  /**
   * The id is the part of the secret before "_secret_": "pi_1_secret_x" with "confirm" gives
   * "intents/pi_1/confirm". Without an action the path ends at the id. The whole secret is sent
   * along as a parameter.
   */
  private ask<T>(
    method: 'GET' | 'POST',
    client_secret: string,
    action?: string,
    values: Record<string, string> = {},
  ): Promise<T> {
    const path = ['intents', client_secret.split('_secret_')[0]!, action].filter(Boolean).join('/')
    return this.send(method, path, { ...values, client_secret })
  }

  private async send<T>(method: 'GET' | 'POST', path: string, values: Record<string, string>): Promise<T> {
    // The key comes last, so no value of the same name can replace it.
    const form = new URLSearchParams({ ...values, key: this.key })
    // A GET request can't have a body in fetch, so its values go into the query.
    const url = new URL(method === 'GET' ? `${path}?${form.toString()}` : path, address)
    // Only a failed connection ends up as null. An HTTP error status doesn't reject in fetch; such
    // an answer is recognised below by the error in its content.
    const answer = await fetch(url, method === 'GET' ? {} : { method, body: form }).catch(() => null)
    if (!answer)
      throw new Refusal({
        type: 'api_connection_error',
        message: 'Il servizio di pagamento non è raggiungibile.',
      })
    const content = (await answer.json()) as T & { error?: ServiceError }
    if (content.error) throw new Refusal(content.error)
    return content
  }
}

/** A refusal of the service is part of the result. Only a wrong use of this script throws. */
async function result(name: string, work: () => Promise<object>): Promise<Result> {
  try {
    return { [name]: await work() }
  } catch (thrown) {
    if (!(thrown instanceof Refusal)) throw thrown
    const { content } = thrown
    // The decline code is tried first because it says more: with "insufficient_funds" the page
    // reads about missing funds, not just of a declined card. Codes without a translation keep the
    // message they came with.
    const message = MESSAGES.get(content.decline_code ?? content.code ?? '') ?? content.message
    return { error: { ...content, message } }
  }
}

// Pages call Stripe(key) without new, which a class doesn't allow, hence the function around it.
Object.assign(window, { Stripe: (key: string) => new Stripe(key) })
