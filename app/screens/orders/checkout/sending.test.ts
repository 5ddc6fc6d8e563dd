// A customer whose network fails at the moment of sending.

import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { generateUID36 } from '../../../../common/ids'
import { FILLING } from '../../../../common/screens'
import { openAppCloud } from '../../../../test/support/appCloud'
import type { AppCloud } from '../../../../test/support/appCloud'
import { installTown, PASSWORDS } from '../../../../test/support/borgochiaro'
import {
  addCustomers,
  addLine,
  choose,
  findProducts,
  TOWN_LAUNCHER,
} from '../../../../test/support/customers'
import { PATIENCE } from '../../../../test/support/patience'
import type { PhoneAndCloud } from '../../../../test/support/phoneAndCloud'
import { InterruptedError } from '../../../../runtime'
import type { Session, StripeHandler } from '../../../../runtime'
import { startOfDay } from '../../../library/dates'
import { loadCart } from '../../../session/cart'
import { newCheckout, reopenCheckout } from '../../../session/checkout'
import { signIn } from '../../../session/identity'
import { loadTexts, speak } from '../../../session/language'
import { vlRuolo, vlStatoOrdine, vlTipoConsegna } from '../../../valueLists/app'
import { Utente } from '../../../data/accounts/utente'
import type { OrderAnswer } from '../../../data/orders/checkout/orderRequest'
import { VModPagameto } from '../../../data/orders/checkout/modalitaPagamento'
import { Ordine } from '../../../data/orders/ordine'
import { Negozio } from '../../../data/shops/negozio'
import { NegozioTipoConsegna } from '../../../data/shops/negozioTipoConsegna'
import { Appl } from '../../../data/tenants/appl'
import { Main } from '../../navigation/main'
import { Carrello } from './checkout'
import { showPlaced, tellOfLastOrder } from './lastOrder'
import { placeOrder } from './placeOrder'

type Extra = Carrello['page']['content']['Extra']

/**
 * Opened once for the whole file. Nothing here empties it between tests, so carts and orders of
 * one test are still there for the next.
 */
let cloud: AppCloud
beforeAll(async () => {
  cloud = await openAppCloud({
    install: installTown,
    register: ({ classes }) => classes.register('Carrello', Carrello),
  })
})
afterAll(() => cloud.close())

/** Somebody signs in. `hear` answers the questions that he reads. */
async function openPage(hear: (message: string) => void, name = 'ada'): Promise<PhoneAndCloud> {
  const link = await cloud.connect({ launcher: TOWN_LAUNCHER })
  const { phone } = link
  phone.application.info.launcherID = TOWN_LAUNCHER
  phone.appAttiva = await Appl.loadByKey(phone, { IDLauncher: TOWN_LAUNCHER })
  // Each name signs in with Ada's password, so a customer from addCustomers needs the same one.
  await signIn(phone, () => Utente.accedi(phone, name, PASSWORDS.ada, vlRuolo.Cliente))
  newCheckout(phone)
  // Popups of another type, such as the notice that something is on its way, get null and aren't
  // heard. An alert gets 1, which counts as agreement wherever it asks a question. Without that no
  // test would come past "Confermi l'invio dell'ordine?".
  vi.spyOn(phone, 'popup').mockImplementation(async (options) => {
    if (options.type !== 'alert') return null
    // Cuts the text at the first full stop, colon or tag, so that tests compare no sums and no
    // further sentences. "Confermi l'invio dell'ordine?<br><b>Totale: …" becomes "Confermi l'invio
    // dell'ordine?", and "Nessuna risposta dal server: l'ordine…" becomes "Nessuna risposta dal
    // server".
    hear(String(options.message).replace(/[.:<].*/, ''))
    return 1
  })
  return link
}

/** Adds a product and chooses everything. */
async function fillCart(phone: Session): Promise<void> {
  const [product] = await findProducts(cloud)
  await addLine(phone, product!.Codice, { Quantita: 10 })
  // The checks before sending count the lines in the phone's own cart, so it has to be loaded
  // after the line was added.
  await loadCart(phone)
  const choices = await choose(cloud.sql, product!.IDNegozio)
  const DataConsegna = startOfDay(choices.Giorno).toDate()
  // Home delivery comes after the choices and so wins over a type among them. It is the type for
  // which the checkout also asks whether the shop delivers to the address.
  Object.assign(phone.doDatiOrdine!, choices, { TipoConsegna: vlTipoConsegna.Domicilio, DataConsegna })
}

/** Ada has chosen everything. */
async function openCheckout(
  hear: (message: string) => void,
): Promise<{ link: PhoneAndCloud; checkout: Carrello }> {
  const link = await openPage(hear)
  const { phone } = link
  await fillCart(phone)
  const checkout = phone.createView('Carrello', {}).show() as Carrello
  // The view is returned before its content has arrived. A tap before that would meet a page that
  // is still being filled.
  await expect.poll(() => checkout.page.content.className).not.toContain(FILLING)
  return { link, checkout }
}

/** The network is away until the phone has paused so many times. */
function loseNetwork(link: PhoneAndCloud, pauses: number): void {
  // A second call starts anew: the spy on sleep gets another implementation with its own count,
  // and the old count no longer matters.
  link.unreachable = true
  link.cut()
  vi.spyOn(link.phone, 'sleep').mockImplementation(async () => {
    // With 3, the third pause brings the network back. Infinity minus one stays Infinity, so then
    // it never comes back by itself.
    if (--pauses === 0) link.unreachable = false
    // Each pause takes 5 milliseconds instead of what the caller asked for, so that many attempts
    // fit into a short test.
    await new Promise((resolve) => void setTimeout(resolve, 5))
  })
}

test('whoever reads that the server gave no answer next reads what has become of the order', async () => {
  const read: string[] = []
  // The callback uses `link`, which has its value only after openCheckout has returned. That works
  // because no alert comes while the page opens.
  const { link, checkout } = await openCheckout((message) => {
    read.push(message)
    if (read.length === 1) loseNetwork(link, Infinity)
    // It comes back when the phone has asked for the order some times.
    else if (read.length === 2) loseNetwork(link, 3)
  })
  const { btnInviaOrdine } = checkout.page.footer.container
  // Not awaited, because the tap ends before the last message. After "Nessuna risposta dal server"
  // the checkout looks for the order in the background, and only the poll below waits for that
  // outcome.
  void btnInviaOrdine.onClick?.({}, btnInviaOrdine)
  await expect
    .poll(() => read, { timeout: PATIENCE })
    .toEqual([
      "Confermi l'invio dell'ordine?",
      'Nessuna risposta dal server',
      'Il tuo ultimo ordine non è partito',
    ])
})

/** Sends what is in the cart for the total that the cloud names, or for another one. */
async function send(phone: Session, total?: number): Promise<OrderAnswer | undefined> {
  const dati = phone.doDatiOrdine!
  // Gets the total first, since the cloud refuses an order that names another one. The empty card
  // means that no bank is asked, so an empty object will do as the handler.
  await dati.setTotale()
  return placeOrder(phone, {} as StripeHandler, { Totale: total ?? dati.Totale!, carta: '' })
}

test('an order that was refused keeps its key, but a tab that has it, too, sends the next cart as an order of its own', async () => {
  const { phone: first } = await openPage(() => undefined)
  await fillCart(first)
  // A total of 1 isn't what the cart costs, so the cloud refuses. That leaves a checkout whose key
  // has been sent once without an order.
  expect(await send(first, 1)).toMatchObject({ EsitoBool: false })
  const key = first.doDatiOrdine!.CodiceOrdine
  const { phone: second } = await openPage(() => undefined)
  // Like a second tab of the same browser: it takes over the entries as they are now, and
  // reopenCheckout finds the first tab's checkout in them, key included.
  Object.assign(second.cookies, first.cookies)
  reopenCheckout(second)
  expect(second.doDatiOrdine!.CodiceOrdine).toBe(key)
  expect(await send(first)).toMatchObject({ EsitoBool: true, Codice: key })
  // Both pages belong to Ada, and her first cart has been ordered under the shared key. If the
  // second page sent that key again, the cloud could take the new cart for the order it already
  // has.
  await fillCart(second)
  const next = await send(second)
  expect(next).toMatchObject({ EsitoBool: true })
  expect(next!.Codice).not.toBe(key)
})

test('what has become of an order is told to its customer alone, whoever uses the browser meanwhile', async () => {
  const [other] = await addCustomers(cloud.sql, 1)
  const { phone: ada } = await openPage(() => undefined)
  await fillCart(ada)
  // This ends with the answer of placeOrder and shows nothing, so the news of the order has still
  // to be told.
  await send(ada)
  const read: string[] = []
  for (const name of [other, 'ada']) {
    const { phone } = await openPage((message) => read.push(`${name}: ${message}`), name)
    await fillCart(phone)
    // Copied after the sign-in, so that the signed-in customer and the one whose order is noted in
    // the browser can differ. The first round has to stay silent, the second one speaks.
    Object.assign(phone.cookies, ada.cookies)
    await tellOfLastOrder(phone)
  }
  expect(read).toEqual(['ada: Il tuo ordine è stato inviato con successo'])
})

test('an order leaves once its card is stored, although the network has just gone', async () => {
  const read: string[] = []
  const { link, checkout } = await openCheckout((message) => read.push(message))
  const { device, doDatiOrdine } = link.phone
  // The total counts as agreed to, so askToPay doesn't ask for it again and the success is the
  // only message.
  doDatiOrdine!.TotaleConfermato = doDatiOrdine!.Totale
  // The phone is offline just while onBack runs up to its first wait. Then it reports wifi, but
  // the cloud stays out of reach until the third pause. The attempt has to outlast both.
  device.networkState = 'none'
  const back = checkout.onBack(checkout, { confermata: true, paymentMethodId: 'pm_card_visa' })
  device.networkState = 'wifi'
  loseNetwork(link, 3)
  await back
  expect(read).toEqual(['Il tuo ordine è stato inviato con successo'])
})

test('whoever goes back once his card is stored, and before his order has left, reads that it hasn’t, and pays nothing', async () => {
  const read: string[] = []
  const { link, checkout } = await openCheckout((message) => read.push(message))
  let goBack = (): void => undefined
  // Keeps the function by which the checkout wants to hear that its screen was left, so that the
  // test can call it at a moment of its choice.
  const whenLeft = (tell: () => void) => {
    goBack = tell
    return () => undefined
  }
  const main = vi.spyOn(Main, 'of').mockReturnValue({ stack: { top: checkout, whenLeft } } as unknown as Main)
  onTestFinished(() => main.mockRestore())
  // A spy from an earlier test may still be in place with its calls, and the last check would
  // count those.
  const sent = vi.spyOn(Ordine, 'inviaOrdine').mockClear()
  link.phone.doDatiOrdine!.TotaleConfermato = link.phone.doDatiOrdine!.Totale
  const back = checkout.onBack(checkout, { confermata: true, paymentMethodId: 'pm_card_visa' })
  // This comes without any wait after onBack, so the checkout must have registered with whenLeft
  // before its first wait. Otherwise the empty function from above would run and the order would
  // go on.
  goBack()
  await back
  expect(read).toEqual(['Il tuo ultimo ordine non è partito'])
  expect(sent).not.toHaveBeenCalled()
})

test('whoever has confirmed his order can go back with the phone’s button while a silent network looks for his cards', async () => {
  const { link, checkout } = await openCheckout(() => undefined)
  const { phone } = link
  // Without this, askToPay would place the order right after the question and never look for
  // cards.
  phone.doDatiOrdine!.Carta = true
  // The list of cards never arrives, so the attempt stays where it is and the tap below can't be
  // awaited.
  const asked = vi.spyOn(Utente, 'carteSalvate').mockReturnValueOnce(new Promise(() => undefined))
  const { btnInviaOrdine } = checkout.page.footer.container
  void btnInviaOrdine.onClick?.({}, btnInviaOrdine)
  await expect.poll(() => asked.mock.calls.length, { timeout: PATIENCE }).toBe(1)
  // The flag was set while the customer read the question, and was taken back when he had
  // answered. The search for his cards runs outside whileSending and must not set it again.
  expect(phone.isSending).toBe(false)
})

test('whoever loses the page once his card is stored, and before his order has left, reads that it hasn’t', async () => {
  const { link, checkout } = await openCheckout(() => undefined)
  loseNetwork(link, Infinity)
  const sending = checkout.onBack(checkout, { confermata: true, paymentMethodId: 'pm_card_visa' })
  const read: string[] = []
  const { phone } = await openPage((message) => read.push(message))
  // The first page noted in its cookies that an order was about to leave. The new page knows of
  // the attempt only through them.
  Object.assign(phone.cookies, link.phone.cookies)
  await loadCart(phone)
  await tellOfLastOrder(phone)
  expect(read).toEqual(['Il tuo ultimo ordine non è partito'])
  // Lets the lost page finish its attempt, so that it doesn't run on into the next test.
  await sending
})

test.each([
  ['Invia ordine', 'Login', ({ footer }: Carrello['page']) => footer.container.btnInviaOrdine],
  ['Aggiungi prodotto', 'Negozio', ({ content }: Carrello['page']) => content.Prodotti.btnAggiungiProdotto],
])('a guest who doubles his tap on "%s" finds one screen "%s"', async (_label, screen, find) => {
  const { link, checkout } = await openCheckout(() => undefined)
  // Without a user, "Invia ordine" leads to the login instead of asking anything.
  link.phone.utente = null
  const button = find(checkout.page)
  const tap = (): unknown => button.onClick?.({}, button)
  let second: Promise<unknown> | undefined
  const opened = vi.spyOn(Main, 'push').mockImplementation(() => {
    // The second tap comes 50 milliseconds after the first screen was asked for. The assignment
    // happens once, so a second screen would be recorded but wouldn't cause a third tap.
    second ??= link.phone.sleep(50).then(tap)
  })
  onTestFinished(() => opened.mockRestore())
  await tap()
  await second
  expect(opened.mock.calls.map(([, name]) => name)).toEqual([screen])
})

test('whoever asks for a reservation reads that the shop has still to answer, but not when it has', async () => {
  const read: string[] = []
  const { link } = await openCheckout((message) => read.push(message))
  const { PrenotazioneAperta, PrenotazioneRifiutata } = vlStatoOrdine
  for (const StatoAttuale of [PrenotazioneAperta, PrenotazioneRifiutata]) {
    // The order is made up with the state in question, so any key will do for showPlaced. Only the
    // open reservation may bring a message; the refused one adds nothing to the list.
    vi.spyOn(Ordine, 'apri').mockResolvedValueOnce(new Ordine(link.phone, { StatoAttuale }))
    await showPlaced(link.phone, generateUID36())
  }
  expect(read).toEqual(['La tua richiesta di prenotazione è stata inviata correttamente!'])
})

test('whoever agrees to a total pays no other one, although a change of his cart comes while he reads', async () => {
  const read: string[] = []
  const { link, checkout } = await openCheckout(() => undefined)
  vi.spyOn(link.phone, 'popup').mockImplementation(async (options) => {
    if (options.type !== 'alert') return null
    // The push returns the new length: 1 for the question, which goes on to change the cart, and 2
    // for the next alert, which is just answered.
    if (read.push(String(options.message).replace(/[:<].*/, '')) > 1) return 1
    // Doubles the cart while the question is open. confirmTotal has taken the total before asking,
    // so if he read 20 and the cart now costs 40, the checkout still sends 20. The cloud then
    // refuses, rather than have him pay 40 unasked.
    await cloud.sql.query('update "Carrello" set "Quantita" = "Quantita" * 2, "Totale" = "Totale" * 2')
    await checkout.refresh()
    return 1
  })
  const { btnInviaOrdine } = checkout.page.footer.container
  await btnInviaOrdine.onClick?.({}, btnInviaOrdine)
  expect(read).toEqual(["Confermi l'invio dell'ordine?", 'Il totale è cambiato'])
})

test('a time that has gone meanwhile is no longer shown as chosen', async () => {
  const read: string[] = []
  const { link, checkout } = await openCheckout((message) => read.push(message))
  const { btnInviaOrdine } = checkout.page.footer.container
  const { FasciaOraria, MetodoPagamento } = checkout.page.content.Consegna.lstConsegna
  const shown = () => [FasciaOraria, MetodoPagamento].map(({ label }) => label.chosen.innerText)
  const dati = link.phone.doDatiOrdine!
  // The key belongs to no time slot of the cloud, as if the slot had been removed since he chose
  // it.
  Object.assign(dati, {
    IDFasciaOraria: generateUID36(),
    DescFasciaOraria: 'Pranzo',
    DescMetodoPagamento: 'Contanti',
  })
  checkout.showCheckout()
  expect(shown()).toEqual(['Pranzo', 'Contanti'])
  await btnInviaOrdine.onClick?.({}, btnInviaOrdine)
  expect(read.at(-1)).toBe('La fascia oraria scelta non è più disponibile')
  // The refusal names the choice that it is about, and only that one is given up. The method of
  // payment stays.
  expect([dati.IDFasciaOraria, ...shown()]).toEqual([null, '', 'Contanti'])
})

test('a reward that can’t be had any more is no longer chosen, and the order leaves without it', async () => {
  const read: string[] = []
  const { link, checkout } = await openCheckout((message) => read.push(message))
  const { btnInviaOrdine } = checkout.page.footer.container
  const dati = link.phone.doDatiOrdine!
  Object.assign(dati, { IDPremio: generateUID36(), DescPremio: 'Un caffè' })
  await btnInviaOrdine.onClick?.({}, btnInviaOrdine)
  expect(read.at(-1)).toBe('Il premio scelto non è più disponibile')
  expect([dati.IDPremio, dati.DescPremio]).toEqual([null, null])
  // The first refusal has taken the reward out of the checkout, so the same tap now goes through.
  await btnInviaOrdine.onClick?.({}, btnInviaOrdine)
  expect(read.at(-1)).toBe('Il tuo ordine è stato inviato con successo')
})

test.each([
  ['emptied', 'Il carrello è vuoto'],
  ['sent', "L'ordine è già partito da un altro dispositivo"],
])(
  'whoever sends a cart that another of his phones has %s reads so once, and leaves the checkout',
  async (how, reason) => {
    const read: string[] = []
    const { link, checkout } = await openCheckout((message) => read.push(message))
    // Makes the orders of earlier tests an hour older. Then only the case "sent", whose order is
    // placed afterwards, has a fresh one that explains the empty cart.
    await cloud.sql.query(`update "Ordine" set "DataOrdine" = "DataOrdine" - interval '1 hour'`)
    if (how === 'sent') {
      const { phone: other } = await openPage(() => undefined)
      // The other phone is Ada's, too, so both share one cart, and sending it there empties it
      // here.
      await fillCart(other)
      expect(await send(other)).toMatchObject({ EsitoBool: true })
    } else await cloud.sql.query('delete from "Carrello"')
    const leave = vi.spyOn(Main, 'leave').mockClear()
    const { btnInviaOrdine } = checkout.page.footer.container
    await btnInviaOrdine.onClick?.({}, btnInviaOrdine)
    expect(read).toEqual(["Confermi l'invio dell'ordine?", reason])
    // An empty cart ends the attempt as over, so endAttempt doesn't load it again and leave a
    // second time. That would add another message and another call.
    expect(leave.mock.calls).toEqual([[link.phone, 'Carrello']])
  },
)

test('whoever still chooses while another phone orders his cart doesn’t read that it was empty', async () => {
  const read: string[] = []
  const { checkout } = await openCheckout((message) => read.push(message))
  await cloud.sql.query('delete from "Carrello"')
  await checkout.showOrder()
  expect(read).toEqual(['Il carrello è già cambiato su un altro dispositivo'])
})

test('whoever enters his card while another phone empties his cart reads that it has changed', async () => {
  const read: string[] = []
  const { checkout } = await openCheckout((message) => read.push(message))
  await cloud.sql.query('delete from "Carrello"')
  // The cart turns out to be empty before anything is sent, so no answer of the cloud gives a
  // reason. The checkout falls back on its general message.
  await checkout.onBack(checkout, { confermata: true, paymentMethodId: 'pm_card_visa' })
  expect(read).toEqual(['Il carrello è già cambiato su un altro dispositivo'])
})

test('whoever has gone back to his cart while he is signed in doesn’t read that it has changed', async () => {
  const read: string[] = []
  const { link, checkout } = await openCheckout((message) => read.push(message))
  const { phone } = link
  const [user, guest] = [phone.utente!.Codice, generateUID36()]
  const give = (from: unknown, to: unknown) =>
    cloud.sql.query('update "Carrello" set "IDUtente" = $2 where "IDUtente" = $1', [from, to])
  // For a while the cart belongs to somebody else, as before a guest's cart has been handed to the
  // customer who signs in.
  await give(user, guest)
  let shown: Promise<void> | undefined
  await phone.userTurns.run(async () => {
    // Not awaited here: showOrder has to wait for its turn behind this one, so waiting for it
    // inside would never end. If it didn't queue, it would find no cart during the 500
    // milliseconds and say that it has changed.
    shown = checkout.showOrder()
    await phone.sleep(500)
    await give(guest, user)
  })
  await shown
  expect(read).toEqual([])
})

test('whoever refuses the question of his bank reads once what he can do', async () => {
  const { phone } = await openPage(() => undefined)
  await fillCart(phone)
  vi.spyOn(Ordine, 'inviaOrdine').mockResolvedValueOnce({ EsitoBool: false, Testo: '', clientSecret: 'pi_1' })
  const error = {
    code: 'payment_intent_authentication_failure',
    message: 'Non siamo riusciti ad autenticare la carta. Scegli un altro metodo di pagamento e riprova.',
  }
  const handler = { handleCardPayment: () => Promise.resolve({ error }) } as unknown as StripeHandler
  const { Testo } = (await placeOrder(phone, handler, { Totale: 10, carta: 'pm_card' }))!
  expect(Testo.match(/un altro metodo di pagamento/g)).toHaveLength(1)
})

test('an order whose bank question the network has swallowed is not refused: the cloud finds out what the bank knows', async () => {
  const { phone } = await openPage(() => undefined)
  await fillCart(phone)
  const asks = { EsitoBool: false, Testo: '', clientSecret: 'pi_1' }
  const sent = vi.spyOn(Ordine, 'inviaOrdine').mockResolvedValueOnce(asks)
  const placed = { EsitoBool: true, Testo: '', Codice: 'order' }
  // The answers come in this order: two ask for the bank, the third says that the order is placed.
  // Each time the bank can't be reached, the order is sent again, which makes two questions and
  // three requests.
  sent.mockResolvedValueOnce(asks).mockResolvedValueOnce(placed)
  const error = { type: 'api_connection_error', message: 'Il servizio di pagamento non è raggiungibile.' }
  const handleCardPayment = vi.fn().mockResolvedValue({ error })
  const handler = { handleCardPayment } as unknown as StripeHandler
  expect(await placeOrder(phone, handler, { Totale: 10, carta: 'pm_card' })).toBe(placed)
  expect(handleCardPayment).toHaveBeenCalledTimes(2)
})

test('whoever types a code that doesn’t count reads so, though the network goes before the cart is calculated anew', async () => {
  const read: string[] = []
  const { link, checkout } = await openCheckout((message) => read.push(message))
  link.phone.doDatiOrdine!.CodCoupon = 'NIENTE'
  // The code has been judged by then, and only the new calculation fails. The verdict must be
  // shown all the same.
  vi.spyOn(checkout, 'refresh').mockRejectedValueOnce(new InterruptedError())
  const { btnApplicaCoupon } = checkout.page.content.Extra.Coupon.itmCoupon
  await btnApplicaCoupon.onClick?.({}, btnApplicaCoupon)
  expect(read).toEqual(['Coupon NIENTE non valido'])
})

test('what a customer has chosen follows his language, also when the page is loaded again', async () => {
  const { link } = await openCheckout(() => undefined)
  const { phone } = link
  // Opens a new page and returns a function that reads its labels. The poll gets that function, so
  // it reads one page again and again instead of opening one each time.
  const open = (): (() => string) => {
    const { lstConsegna } = (phone.createView('Carrello', {}).show() as Carrello).page.content.Consegna
    const { TipoConsegna, FasciaOraria, MetodoPagamento } = lstConsegna
    return () =>
      [TipoConsegna, FasciaOraria, MetodoPagamento].map(({ label }) => label.chosen.innerText).join()
  }
  await expect.poll(open()).toMatch(/^Consegna a Domicilio,.*Contanti/)
  // The language is kept for Ada beyond this phone, and the other tests expect Italian texts.
  onTestFinished(async () => {
    await Utente.usaLingua(phone, 'ITA')
  })
  const language = await Utente.usaLingua(phone, 'ENG')
  await loadTexts(phone, language)
  speak(phone, language)
  // The descriptions of the choices were made in Italian, so the checkout is opened again before
  // the new page shows them.
  reopenCheckout(phone)
  await expect.poll(open()).toMatch(/^Home delivery,.*Cash/)
})

test.each([
  ['', 'Il tuo ordine è stato inviato con successo.'],
  ['SG.key', 'Il tuo ordine è stato inviato con successo.<br><br>Riceverai una mail di conferma.'],
])('a mail is only promised where one can leave (key "%s")', async (sendGridKey, promise) => {
  const { phone, cloud: application } = await openPage(() => undefined)
  const services = application.services!
  // The services belong to the shared cloud, so the change has to be undone for the tests that
  // follow.
  onTestFinished(() => void (application.services = services))
  application.services = { ...services, sendGridKey }
  await fillCart(phone)
  const { Codice } = (await send(phone))!
  await showPlaced(phone, Codice!)
  // Spying again returns the spy that openPage has set, with its calls. So the whole message can
  // be compared, which the shortened text for `hear` wouldn't allow.
  expect(vi.spyOn(phone, 'popup').mock.lastCall).toMatchObject([{ message: promise }])
})

test('somebody whose cart could not be priced when it opened reads its price, and not that it is too small', async () => {
  const read: string[] = []
  const { link, checkout } = await openCheckout((message) => read.push(message))
  // A lost connection leaves them so.
  Object.assign(link.phone.doDatiOrdine!, { DoNegozio: null, SubTotale: null, Totale: null })
  const { btnInviaOrdine } = checkout.page.footer.container
  await btnInviaOrdine.onClick?.({}, btnInviaOrdine)
  expect(read[0]).toBe("Confermi l'invio dell'ordine?")
})

test.each([
  [{ Fattura: true, RagSoc: 'Neri' }, ({ Fattura }: Extra) => Fattura.cntDatiFatturazione.PIva],
  [{ Regalo: true, NomeRegalo: 'Ida' }, ({ Altro }: Extra) => Altro.destinatario.CognomeRegalo],
])('whoever sends an order with %o is led to what is still missing', async (choices, missing) => {
  const { link, checkout } = await openCheckout(() => undefined)
  Object.assign(link.phone.doDatiOrdine!, choices)
  const { content, footer } = checkout.page
  // Each case fills in one field of a pair and leaves the other empty. The attempt is refused, and
  // leadToGap then has to put the cursor into the empty one.
  const focus = vi.spyOn(missing(content.Extra).item.field, 'focus')
  await footer.container.btnInviaOrdine.onClick?.({}, footer.container.btnInviaOrdine)
  expect(focus).toHaveBeenCalledOnce()
})

test('a checkout that cannot be loaded shows what the customer has chosen before', async () => {
  const { link } = await openCheckout(() => undefined)
  link.phone.device.networkState = 'none'
  link.phone.doDatiOrdine!.DescMetodoPagamento = 'Contanti'
  // Set on the prototype, because the page that is to fail doesn't exist yet and starts loading as
  // soon as it is shown.
  vi.spyOn(Carrello.prototype, 'refresh').mockRejectedValueOnce(new Error('The network is away'))
  const { lstConsegna } = (link.phone.createView('Carrello', {}).show() as Carrello).page.content.Consegna
  await expect.poll(() => lstConsegna.MetodoPagamento.label.chosen.innerText).toBe('Contanti')
})

test.each(['TipoConsegna', 'FasciaOraria', 'MetodoPagamento'] as const)(
  'a tap on %s shows at once that the choices are on their way, however long the network takes',
  async (name) => {
    const { link, checkout } = await openCheckout(() => undefined)
    // Forgets the popups from opening the page but keeps the answers, so the poll sees only what
    // the tap brings.
    const popup = vi.spyOn(link.phone, 'popup').mockClear()
    const never = new Promise<never>(() => undefined)
    const lists = [
      vi.spyOn(NegozioTipoConsegna, 'loadCollection').mockReturnValue(never),
      vi.spyOn(Negozio, 'getCollFasceOrarie').mockReturnValue(never),
      vi.spyOn(VModPagameto, 'loadCollection').mockReturnValue(never),
    ]
    // These spies sit on shared classes. Left in place, they would keep the lists of the next case
    // from ever loading.
    onTestFinished(() => lists.forEach((list) => list.mockRestore()))
    const row = checkout.page.content.Consegna.lstConsegna[name]
    void row.onClick?.({}, row)
    await expect.poll(() => popup.mock.lastCall?.[0]).toMatchObject({ message: 'Un momento...' })
  },
)
