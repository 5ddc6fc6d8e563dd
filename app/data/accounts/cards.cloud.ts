// The cards that a customer has stored at the card service, in the account of his town. His profile has the service's
// ids of the customer and of the card that he used last.

import { usesTestAccounts } from '../../../common/serviceSettings'
import { translatorOf } from '../../../runtime'
import type { Session } from '../../../runtime'
import { everyEntry, forNetwork, mayUse, StripeFailure } from '../../../runtime/cloud'
import type { Stripe } from '../../../runtime/cloud'
import { dbVyk } from '../../tables/dbVyk'
import { refusal, TROPPI_TENTATIVI } from '../../library/esitoFx'
import type { Esito } from '../../library/esitoFx'
import { cardRefusal } from '../../library/cardRefusal.cloud'
import { vlTipoLog } from '../../valueLists/app'
import { ALTRA_CARTA } from '../orders/checkout/checkoutChecks'
import { Refusal } from '../orders/checkout/refusal'
import { cardServiceKey, openCardService } from '../orders/payment/payments.cloud'
import { tryCard } from '../orders/payment/triedCards.cloud'
import { scriviLog, scriviLogApp } from '../tenants/scriviLog.cloud'
import { Cliente } from './cliente'
import type { SavedCard, SavedCards } from './utente'

const SENZA_CHIAVE = { t: 'Non è possibile eseguire il pagamento con carta: Key mancante' }

type Method = Awaited<ReturnType<Stripe['getPaymentMethodsList']>>['data'][number]

/**
 * What one customer, and one network, may ask the card service in an hour. It answers each town only so often in a second, and
 * nobody could pay while a stranger uses that up.
 */
const MOST_ASKED = { ofCustomer: 100, ofNetwork: 10_000 }

/** Stores a new card, or chooses a stored one. The next orders are paid with it. */
export async function setCartaCredito(session: Session, paymentMethodId: string): Promise<Esito> {
  const esito = await keepCard(session, paymentMethodId)
  if (!esito.EsitoBool) await scriviLogApp(session, '!doEsito.EsitoBool - setCartaCredito()', esito.Testo)
  return esito
}

async function keepCard(session: Session, paymentMethodId: string): Promise<Esito> {
  // Even if the service refuses the card, it keeps the customer.
  const esito = await changeCards(session, 'setCartaCredito CUS', async (stripe, cliente) => {
    cliente.StripeCustomerID ||= await createCustomer(stripe, cliente)
    await store(cliente)
  })
  if (!esito.EsitoBool) return esito
  return changeCards(session, 'setCartaCredito CARTA', async (stripe, cliente) => {
    const attach = (): Promise<Method> => {
      const customer = cliente.StripeCustomerID ?? ''
      return tryCard(session, () => stripe.attachPaymentMethod(paymentMethodId, { customer }))
    }
    let card: Method = await stripe.getPaymentMethod(paymentMethodId)
    if (card.customer !== cliente.StripeCustomerID)
      card = await attach().catch(async (error: unknown) => {
        if (!isUnknown(error)) throw error
        // The card is there, so it is the customer whom the service doesn't know.
        cliente.StripeCustomerID = await createCustomer(stripe, cliente)
        await store(cliente)
        return attach()
      })
    // The service's test cards get an id of their own for each customer.
    cliente.StripeCardID = card.id
    await store(cliente)
  })
}

export function eliminaCarta(session: Session, paymentMethodId: string): Promise<Esito> {
  return changeCards(session, 'eliminaCarta', (stripe, cliente) =>
    detach(stripe, cliente, (card, cards) =>
      cards.some((chosen) => chosen.id === paymentMethodId && isSameCard(card, chosen)),
    ),
  )
}

export function deleteOtherCreditCards(session: Session, cardId: string): Promise<Esito> {
  return changeCards(session, 'deleteOtherCreditCards', (stripe, cliente) =>
    detach(stripe, cliente, ({ id }) => id !== cardId),
  )
}

/** The stored cards, the newest first. One that was typed again is there once. */
export async function carteSalvate(session: Session): Promise<SavedCards> {
  const carte: SavedCard[] = []
  const esito = await withCardService(session, 'carteSalvate', async (stripe, cliente) => {
    const cards = await cardsOf(stripe, cliente)
    for (const method of cards) {
      const { id, card } = method
      const same = cards.filter((other) => isSameCard(other, method))
      if (!card || same[0] !== method) continue
      const { brand, last4, exp_month, exp_year } = card
      const inUso = same.some((typed) => typed.id === cliente.StripeCardID)
      carte.push({ id, inUso, card: { brand, last4, exp_month, exp_year } })
    }
  })
  return { ...esito, carte }
}

/** Runs one piece of work at a time for each customer. Otherwise two quick taps would register him twice. */
function changeCards(session: Session, name: string, work: CardWork): Promise<Esito> {
  return dbVyk(session).exclusively(`carte di ${session.visitor.customer}`, () =>
    withCardService(session, name, work),
  )
}

type CardWork = (stripe: Stripe, cliente: Cliente) => Promise<void>

/** When the service refuses, its reason is the answer. */
async function withCardService(session: Session, name: string, work: CardWork): Promise<Esito> {
  const { appAttiva } = session
  if (!hasKeys(session)) {
    await scriviLogApp(session, name, SENZA_CHIAVE.t)
    return refusal(translatorOf(session)(SENZA_CHIAVE))
  }
  const limits = [
    { id: `cards of ${session.visitor.customer}`, most: MOST_ASKED.ofCustomer, share: 10 },
    ...forNetwork(session, 'cards', MOST_ASKED.ofNetwork),
  ]
  if (!(await mayUse(session, dbVyk(session), limits))) return refusal(TROPPI_TENTATIVI)
  try {
    await work(openCardService(session, appAttiva), await profileOf(session))
    return { EsitoBool: true, Testo: '' }
  } catch (error) {
    if (error instanceof Refusal) return refusal(error.message)
    if (!(error instanceof StripeFailure)) throw error
    await scriviLog(session, vlTipoLog.Library, `${name} ${appAttiva?.Codice}`, JSON.stringify(error.message))
    const hint = error.type === 'card_error' ? translatorOf(session)(ALTRA_CARTA) : ''
    return refusal(cardRefusal(error, session.langCode) + hint)
  }
}

/** Whether the town's customers can type cards and pay with them. */
function hasKeys({ application, appAttiva }: Session): boolean {
  const isTest = usesTestAccounts(application.cloudServices)
  const publicKey = isTest ? appAttiva?.PublishableKeyTest : appAttiva?.PublishableKey
  return Boolean(publicKey && cardServiceKey(application, appAttiva))
}

async function createCustomer(stripe: Stripe, { Username, Email }: Cliente): Promise<string> {
  const { id } = await stripe.createCustomer({ description: Username ?? '', email: Email ?? '' })
  return id
}

/** The service stores a card anew each time that somebody types its number. */
function isSameCard(one: Method, other: Method): boolean {
  const number = one.card?.fingerprint
  return one.id === other.id || (Boolean(number) && number === other.card?.fingerprint)
}

async function detach(
  stripe: Stripe,
  cliente: Cliente,
  which: (card: Method, cards: readonly Method[]) => boolean,
): Promise<void> {
  const cards = await cardsOf(stripe, cliente)
  for (const card of cards.filter((stored) => which(stored, cards))) {
    await stripe.detachPaymentMethod(card.id)
    if (card.id === cliente.StripeCardID) cliente.StripeCardID = null
  }
  await store(cliente)
}

async function cardsOf(stripe: Stripe, { StripeCustomerID: customer }: Cliente): Promise<Method[]> {
  if (!customer) return []
  try {
    return await everyEntry((page) => stripe.getPaymentMethodsList({ customer, type: 'card', ...page }))
  } catch (error) {
    if (isUnknown(error)) return []
    throw error
  }
}

/** The service knows no customer of another account, as the town had while it was tried out, nor one that was deleted there. */
function isUnknown(error: unknown): boolean {
  return error instanceof StripeFailure && error.code === 'resource_missing'
}

async function profileOf(session: Session): Promise<Cliente> {
  const cliente = await Cliente.loadByKey(session, { Codice: session.visitor.customer })
  if (!cliente) throw new Error('The profile of the customer is not there')
  return cliente
}

/** The profile isn't validated here, because nobody is filling in a form. */
async function store(cliente: Cliente): Promise<void> {
  if (!(await cliente.save({ revalidate: false }))) throw new Error(cliente.getDocErrors())
}
