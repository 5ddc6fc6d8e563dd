// Two towns of one server that sell at the same time: each pays, writes and calls with its own accounts, and none of their
// keys gets out.

import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { openAppCloud } from '../../../../test/support/appCloud'
import type { AppCloud } from '../../../../test/support/appCloud'
import { installTown } from '../../../../test/support/borgochiaro'
import { addLine, choose, request, signIn, TOWN_LAUNCHER } from '../../../../test/support/customers'
import { PATIENCE } from '../../../../test/support/patience'
import { listen } from '../../../../test/support/phoneAndCloud'
import { addTowns, SECOND } from '../../../../test/support/moreTowns'
import { testCloud } from '../../../../test/support/services'
import { DISPATCH_KEY } from '../../../../tools/standIns/accounts'
import { cardService } from '../../../../tools/standIns/cards/service'
import { dispatchService } from '../../../../tools/standIns/dispatch'
import { mailService } from '../../../../tools/standIns/mail'
import type { SentMail } from '../../../../tools/standIns/mail'
import { AndroidPushService } from '../../../../tools/standIns/push/android'
import type { AndroidMessage } from '../../../../tools/standIns/push/android'
import { smsService } from '../../../../tools/standIns/sms'
import type { SentSms } from '../../../../tools/standIns/sms'
import type { StandIn } from '../../../../tools/standIns/standIn'
import { TENANT } from '../../../served/town/tenant'
import { openStripe } from '../../../../runtime/connectors/stripe/stripe'
import { definition } from '../../../tables/definition'
import { inOwnSession } from '../../../../runtime/application/serverSessions'
import { Utente } from '../../accounts/utente'
import { generaNotifica } from '../../promotions/campaign.cloud'
import { Ordine } from '../ordine'

/**
 * Per order, the first test expects one text message, two mails and three pushes. Its literal
 * totals for both towns rest on this number, so they must change together with it.
 */
const ORDERS = 3
/**
 * Gives 32 hexadecimal digits. A key this long can't turn up by chance in the logs or tables that
 * the second test searches.
 */
const random = (): string => crypto.randomUUID().replaceAll('-', '')
const TOWNS = [
  { tenant: TENANT, launcher: TOWN_LAUNCHER, name: 'Borgochiaro', sender: '+390000000001' },
  { ...SECOND, name: 'Altrove', sender: '+390000000002' },
].map((town) => ({
  ...town,
  cards: random(),
  sms: { id: `AC${random()}`, token: random() },
  project: random(),
}))
type Town = (typeof TOWNS)[number]

/**
 * Both towns send mail with this one key, so their mails can only be told apart by sender name and
 * subject, not by account.
 */
const MAIL_KEY = random()
const sms: SentSms[] = []
const pushes: AndroidMessage[] = []
const mails: SentMail[] = []
const logged: string[] = []
const heard: string[] = []
let services: Record<'cards' | 'dispatch' | 'sms' | 'mail', StandIn> & { android: AndroidPushService }
let cloud: AppCloud
/**
 * Grows in beforeAll by three keys for each town. The second test looks for every entry, so a new
 * kind of key has to be added here to be covered.
 */
const secrets: string[] = [MAIL_KEY]

beforeAll(async () => {
  const accounts = new Map(TOWNS.map(({ sms: { id, token } }) => [id, token]))
  services = {
    cards: cardService({ accounts: TOWNS.map(({ cards }) => cards) }),
    dispatch: dispatchService([DISPATCH_KEY], () => {}),
    sms: smsService(accounts, (message) => sms.push(message)),
    mail: mailService([MAIL_KEY], (mail) => mails.push(mail)),
    android: new AndroidPushService((message) => pushes.push(message)),
  }
  // The services start before the cloud opens, because the cloud is given their origins as its
  // addresses.
  await Promise.all(Object.values(services).map((service) => service.start()))
  cloud = await openAppCloud({
    install: installTown,
    services: {
      STRIPE_URL: services.cards.origin,
      TOOKAN_URL: services.dispatch.origin,
      TWILIO_URL: services.sms.origin,
      SENDGRID_URL: services.mail.origin,
      SENDGRID_KEY: MAIL_KEY,
      MAIL_SENDER: 'no-reply@towns.test',
      FCM_URL: services.android.origin,
      FCM_KEY: services.android.serviceAccount('merchants'),
    },
    // Each entry is kept as JSON text, so a key hidden deep inside a logged object is found by a
    // plain text search as well.
    register: (application) => (application.logWriter = (entry) => void logged.push(JSON.stringify(entry))),
  })
  // The second town needs its row before the loop below. An SQL update that matches no row changes
  // nothing and reports no error.
  await addTowns(cloud.sql, [SECOND])
  for (const { tenant, name, sender, cards, sms: account, project } of TOWNS) {
    const [secret, key] = [`sk_test_${cards}`, services.android.serviceAccount(project)]
    // In the service account's text, line breaks are written as a backslash and an n. One piece
    // between two of them is remembered, because it contains no break and so matches whether a
    // text shows the breaks escaped or real.
    secrets.push(secret, account.token, key.split('\\n')[2]!)
    await cloud.sql.query(
      `update "App" set "Nome" = $2, "StripeSecretKey" = $3, "TwlApi" = $4, "TwlToken" = $5, "TwlTelefono" = $6, "ChiaveGoogle" = $7
        where "Codice" = $1`,
      [tenant, name, secret, account.id, account.token, sender, key],
    )
  }
  // Every user gets one device, which reuses the user's key as its own. The token names the town
  // before the colon, so a push shows later whose device it was meant for. This runs after the
  // towns are added, or the second town's users would have no device.
  await cloud.sql.query(
    `insert into "Dispositivo" ("Codice", "IDApp", "IDUtente", "TokenNotifiche")
      select "Codice", "IDApp", "Codice", 'gcm-' || "IDApp" || ':' || "Username" from "Utente"`,
  )
})
afterAll(async () => {
  await cloud.close()
  await Promise.all(Object.values(services).map((service) => service.stop()))
})

/**
 * Buys as the town's customer, one order after the other, since each round fills the cart and
 * sends it before the next begins. A failed expectation rejects the promise, which the first test
 * passes on and the second ignores.
 */
async function sell({ tenant, launcher }: Town): Promise<void> {
  const { phone, cloud: application } = listen(await signIn(cloud, 'ada', launcher), heard)
  // Any active product of the shop from a price of 5 will do, so the limit needs no order. Without
  // a match, rows[0] is undefined and the destructuring below throws.
  const { rows } = await cloud.sql.query<Record<'product' | 'shop' | 'method' | 'campaign', string>>(
    `select p."Codice" product, n."Codice" shop, m."Codice" "method", c."Codice" campaign
       from "Negozio" n join "Prodotto" p on p."IDNegozio" = n."Codice"
       join "ModalitaPagamento" m on m."IDApp" = n."IDApp" join "Notifica" c on c."IDApp" = n."IDApp"
      where n."IDApp" = $1 and n."Nome" = 'Da Gino' and not "Assemblato" and p."Attivo" and m."Carta" and "Prezzo" >= 5 limit 1`,
    [tenant],
  )
  const { product, shop, method, campaign } = rows[0]!
  for (let count = 0; count < ORDERS; count++) {
    expect(await Utente.setCartaCredito(phone, 'pm_card_visa')).toEqual({ EsitoBool: true, Testo: '' })
    const { carte } = await Utente.carteSalvate(phone)
    await addLine(phone, product, { Quantita: 4 })
    const scelte = await choose(cloud.sql, shop, { IDMetodoPagamento: method })
    const sent = await request(phone, scelte, { carta: carte[0]!.id })
    expect(await Ordine.inviaOrdine(phone, sent)).toMatchObject({ EsitoBool: true })
    // The campaign runs in a session of its own on the application, not in the customer's.
    await inOwnSession(application, (session) => generaNotifica(session, campaign))
  }
}

test('each town works with its own accounts', async () => {
  await Promise.all(TOWNS.map(sell))
  const counts = () => [sms, mails, pushes].map(({ length }) => length)
  // The counts are polled, as messages may arrive after the orders are answered. Two towns with
  // three orders each make 6 texts, 12 mails and 18 pushes. The checks for each town below need
  // these complete lists.
  await vi.waitFor(() => expect(counts()).toEqual([6, 12, 18]), PATIENCE)
  for (const { tenant, name, sender, cards, sms: account, project } of TOWNS) {
    // Messages are picked by account and then compared by sender and name. If one town used the
    // other's account, one list would be too long and the other too short.
    expect(
      sms.filter(({ account: id }) => id === account.id).map(({ from, text }) => [from, text.includes(name)]),
    ).toEqual(Array.from({ length: ORDERS }, () => [sender, true]))
    // Picked by project, compared by the town in the token. Nine for each town make up all 18, so
    // no push went out under another project.
    const tokens = pushes
      .filter((message) => message.project === project)
      .map(({ token }) => token.split(':')[0])
    expect(tokens).toEqual(Array.from({ length: ORDERS * 3 }, () => tenant))
    expect(mails.filter(({ from, subject }) => from.name === name && subject.endsWith(name))).toHaveLength(
      ORDERS * 2,
    )
    // Asks the card service directly with the town's own key, so the list shows what was really
    // booked on that account. The order keys are put in upper case because the sets compare letter
    // by letter. Sets also ignore sequence and repetitions.
    const stripe = openStripe(testCloud({ stripeUrl: services.cards.origin, stripeKey: `sk_test_${cards}` }))
    const { data } = await stripe.getPaymentIntentsList({})
    const { rows } = await cloud.sql.query<{ Codice: string }>(
      'select upper("Codice"::text) "Codice" from "Ordine" where "IDApp" = $1',
      [tenant],
    )
    expect(new Set(data.map(({ metadata }) => metadata.ordine))).toEqual(
      new Set(rows.map(({ Codice }) => Codice)),
    )
  }
})

test('their keys stay where they are, also when a service fails or refuses', async () => {
  // Orders may well fail in this test, so both rounds use allSettled. Only what is written down
  // along the way matters.
  for (const service of Object.values(services)) service.fail('page', { times: 2 })
  await Promise.allSettled(TOWNS.map(sell))
  for (const service of Object.values(services)) service.work()
  // The card service knows neither of these new keys, so the second round meets refusals instead
  // of failures. The change isn't undone, so tests that need working payments must run before this
  // one.
  await cloud.sql.query(`update "App" set "StripeSecretKey" = 'sk_test_' || "Codice"`)
  await Promise.allSettled(TOWNS.map(sell))
  const stored: string[] = []
  // Only App may hold the keys. Casting a whole row to text covers all its columns, including
  // those added later.
  for (const { name } of definition.tables)
    if (name !== 'App')
      stored.push(
        ...(await cloud.sql.query<{ row: string }>(`select t::text "row" from "${name}" t`)).rows.map(
          ({ row }) => row,
        ),
      )
  // With an empty list, the search below would succeed without having looked at anything.
  expect([logged.length, heard.length, stored.length].every(Boolean)).toBe(true)
  const places = { logged, heard, stored }
  for (const [place, texts] of Object.entries(places))
    expect(
      secrets.filter((secret) => texts.some((text) => text.includes(secret))),
      place,
    ).toEqual([])
})
