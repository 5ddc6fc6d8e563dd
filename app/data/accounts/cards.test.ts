// The cards that customers keep, with a stand-in of the card service.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { openAppCloud } from '../../../test/support/appCloud'
import type { AppCloud } from '../../../test/support/appCloud'
import { installTown } from '../../../test/support/borgochiaro'
import { addCustomers, signIn, TOWN_LAUNCHER as launcher } from '../../../test/support/customers'
import { testCloud } from '../../../test/support/services'
import { CARD_KEYS } from '../../../tools/standIns/accounts'
import { cardService } from '../../../tools/standIns/cards/service'
import type { StandIn } from '../../../tools/standIns/standIn'
import { openStripe } from '../../../runtime/connectors/stripe/stripe'
import { Cliente } from './cliente'
import { Utente } from './utente'

/**
 * Both are shared by the tests below, which run in order: customers registered at the service by
 * one test are still there for the next.
 */
let cloud: AppCloud
let service: StandIn

// The service has to run first, because the cloud is opened with its origin as the address to ask.
beforeAll(async () => {
  service = await cardService({ accounts: ['demo'] }).start()
  cloud = await openAppCloud({ install: installTown, services: { STRIPE_URL: service.origin } })
})
afterAll(async () => {
  await cloud.close()
  await service.stop()
})

// The limit on tried cards has to stop him, not the one of 100 requests: each attempt counts twice
// there, as keepCard calls changeCards twice, so even 20 attempts would use only 40.
test('nobody finds out which stolen cards still work', async () => {
  const { phone } = await signIn(cloud)
  const tryCard = async (token: string) => (await Utente.setCartaCredito(phone, token)).Testo
  let refused = 0
  while (refused < 50 && !(await tryCard('pm_card_visa_chargeDeclined')).startsWith('Troppi tentativi'))
    refused++
  // Some are forgotten meanwhile.
  expect(refused).toBeGreaterThanOrEqual(10)
  expect(refused).toBeLessThan(20)
  // A good card gets the same answer now, so the answer no longer tells one card from another.
  expect(await tryCard('pm_card_visa')).toContain('Troppi tentativi')
  await cloud.sql.query('truncate z_limit')
})

// A request counts before the profile is read, so listing uses up the limit even for a customer
// without cards. If nothing stopped him, the loop would end at 200 and the last line would fail.
test('nobody keeps the card service so busy that others can’t pay', async () => {
  const { phone } = await signIn(cloud, (await addCustomers(cloud.sql, 1))[0])
  let asked = 0
  while (asked < 200 && (await Utente.carteSalvate(phone)).EsitoBool) asked++
  expect(asked).toBeGreaterThanOrEqual(100)
  expect(asked).toBeLessThan(150)
})

test('a customer keeps cards, pays with the one he chose last and forgets the others', async () => {
  const { phone } = await signIn(cloud)
  const fine = { EsitoBool: true, Testo: '' }
  expect(await Utente.carteSalvate(phone)).toEqual({ ...fine, carte: [] })
  // Two taps make him known to the service once.
  expect(
    await Promise.all(
      ['pm_card_visa', 'pm_card_mastercard'].map((token) => Utente.setCartaCredito(phone, token)),
    ),
  ).toEqual([fine, fine])
  // Asks the service directly, past the profile and the limits of the app.
  const stripe = openStripe(testCloud({ stripeUrl: service.origin, stripeKey: CARD_KEYS.secret }))
  // The list covers the whole account. Listing cards, as the test before did, registers nobody,
  // and keepCard creates a customer only if the profile has no id or one that the service doesn't
  // know.
  expect((await stripe.getCustomerList()).data).toHaveLength(1)

  const { carte: cards } = await Utente.carteSalvate(phone)
  // Sorted, because either tap may have stored its card first.
  expect(cards.map(({ card }) => card.last4).toSorted()).toEqual(['4242', '4444'])
  expect(cards.filter(({ inUso }) => inUso)).toHaveLength(1)
  const other = cards.find(({ inUso }) => !inUso)!
  // This card already belongs to the customer, so it isn't attached again: only StripeCardID
  // changes.
  expect(await Utente.setCartaCredito(phone, other.id)).toEqual(fine)
  expect([...(await Cliente.loadCollection(phone, {}))][0]!.StripeCardID).toBe(other.id)
  expect(await Utente.deleteOtherCreditCards(phone, other.id)).toEqual(fine)
  expect(await Utente.carteSalvate(phone)).toEqual({ ...fine, carte: [{ ...other, inUso: true }] })
  // The failure isn't a card_error, so the answer comes without the advice to try another card.
  service.fail('error')
  expect(await Utente.carteSalvate(phone)).toEqual({
    EsitoBool: false,
    Testo: 'Il servizio di pagamento non risponde. Riprova tra poco.',
    carte: [],
  })
  service.work()

  const stranger = (await stripe.createCustomer({ description: 'eva' })).id
  const foreign = (await stripe.attachPaymentMethod('pm_card_mastercard', { customer: stranger })).id
  expect((await Utente.setCartaCredito(phone, foreign)).EsitoBool).toBe(false)
  // Only cards in the customer's own list are detached, and the id is looked up there too, so a
  // stranger's id matches nothing.
  await Utente.eliminaCarta(phone, foreign)
  expect((await stripe.getPaymentMethod(foreign)).customer).toBe(stranger)

  const refused = await Utente.setCartaCredito(phone, 'pm_card_visa_chargeDeclined')
  expect(refused.EsitoBool).toBe(false)
  expect(refused.Testo).toMatch(/^La carta è stata rifiutata.*Prova con un'altra carta/)
  expect(await Utente.eliminaCarta(phone, other.id)).toEqual(fine)
  // Detaching the card in use also clears it from the profile.
  expect([...(await Cliente.loadCollection(phone, {}))][0]!.StripeCardID).toBeNull()
  // The town has another account now, which doesn't know its customers yet.
  await cloud.sql.query(
    `update "Cliente" set "StripeCustomerID" = 'cus_earlier', "StripeCardID" = 'pm_earlier'`,
  )
  // An unknown customer counts as one without cards. The first card stored below then registers
  // him anew and is attached a second time.
  expect(await Utente.carteSalvate(phone)).toEqual({ ...fine, carte: [] })
  // A card that he types again stays one, and is forgotten as one.
  for (const token of ['pm_card_mastercard', 'pm_card_visa', 'pm_card_visa'])
    expect(await Utente.setCartaCredito(phone, token)).toEqual(fine)
  // The service holds three cards now, but the two with the same number share a fingerprint, and
  // only the newer is listed.
  const [typed, ...others] = (await Utente.carteSalvate(phone)).carte
  expect(typed).toMatchObject({ inUso: true, card: { last4: '4242' } })
  expect(others).toMatchObject([{ inUso: false, card: { last4: '4444' } }])
  expect(await Utente.eliminaCarta(phone, typed!.id)).toEqual(fine)
  // Had only the listed copy been detached, the older one would show up here.
  expect((await Utente.carteSalvate(phone)).carte).toEqual(others)
  // Without its keys the town takes no cards, and nobody should type one in vain.
  await cloud.sql.query(`update "App" set "PublishableKey" = null, "PublishableKeyTest" = null`)
  // The keys are read from the session's app, so he signs in again after the change.
  const late = await signIn(cloud)
  expect((await Utente.carteSalvate(late.phone)).Testo).toContain('Key mancante')

  // Without a customer the call fails outright, instead of answering with an Esito.
  const guest = await cloud.connect({ launcher })
  await expect(Utente.carteSalvate(guest.phone)).rejects.toThrow('remotely')
})
