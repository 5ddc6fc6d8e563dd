// The rows in which the customer chooses kind, place, day and hour of the delivery, and how he pays.

import { translatorOf } from '../../../../runtime'
import type { Session } from '../../../../runtime'
import type { Moment } from '../../../../common/moment'
import { formatData, inTown, ISO_DAY, startOfDay } from '../../../library/dates'
import { noteStep } from '../../../session/diary'
import { vlTipoConsegna } from '../../../valueLists/app'
import { addressOf } from '../../../data/accounts/indirizzo'
import { VModPagameto } from '../../../data/orders/checkout/modalitaPagamento'
import { closureOn, refusalWhileClosed } from '../../../data/shops/chiusuraNegozio'
import { describeBand, VFasceOrarie } from '../../../data/shops/fasciaOraria'
import { refusalDuring } from '../../../data/shops/opening'
import type { Negozio } from '../../../data/shops/negozio'
import { NegozioTipoConsegna } from '../../../data/shops/negozioTipoConsegna'
import type { Actions } from '../../shared/actions'
import { choose } from '../../shared/choice'
import { ATTENDI, showConfirmMessage, showMessage } from '../../shared/messages'
import { whileAsking } from '../../shared/waits'
import type { Carrello } from './checkout'
import { bandsOn, nextDayAfter } from './deliveryDay'

/**
 * Stands for three cases: the shop couldn't be found, the list of bands is empty, or no closure
 * explains why a day has none.
 */
const NESSUNA_FASCIA = { t: 'Nessuna fascia oraria disponibile in questa data' }
const ALTRO_GIORNO = { t: 'Vuoi ordinare per @giorno?' }

/**
 * Each choice takes the same path: a handler writes it into `app.doDatiOrdine`, and `showCheckout`
 * then draws the rows from there. No handler writes into a row itself, so a new choice needs its
 * column in the checkout as well as its row here.
 */
export function offerChoices(checkout: Carrello, actions: Actions): void {
  const { app } = checkout
  const { TipoConsegna, Indirizzo, DataConsegna, FasciaOraria, MetodoPagamento } =
    checkout.page.content.Consegna.lstConsegna
  TipoConsegna.onClick = () => actions.run(() => chooseDelivery(checkout))
  // The address is read at the tap, so the map opens with the current one. The place chosen there
  // comes back through the checkout's `onBack`, not through this handler.
  Indirizzo.onClick = () =>
    actions.open('GoogleMaps', { popup: true, objIndirizzo: addressOf(app, app.doDatiOrdine!) })
  // Runs outside `actions`, since taking a day asks the cloud nothing and has nothing to wait for.
  DataConsegna.label.fldDateConsegna.onChange = (value) => takeDay(checkout, value)
  FasciaOraria.onClick = () => actions.run(() => chooseBand(checkout))
  MetodoPagamento.onClick = () => actions.run(() => choosePayment(checkout))
  // Without a chosen kind of delivery no address is needed. `showCheckout` shows the row once the
  // kind is Domicilio.
  Indirizzo.visible = false
}

/** The customer may have chosen another language since he made his choices, or has signed in and reads his own. */
export async function translateChoices(session: Session): Promise<void> {
  // The keys of the choices stay as they are, and just the descriptions stored beside them are
  // replaced.
  const dati = session.doDatiOrdine!
  const { IDFasciaOraria, IDMetodoPagamento, TipoConsegna } = dati
  const language = session.utente?.IDLinguaApp ?? null
  // `refresh` calls this each time, so an unchanged language must cost no request. A guest counts
  // as language null.
  if (dati.Lingua === language) return
  // What hasn't been chosen yet is passed as null and causes no request.
  const [fascia, metodo] = await Promise.all([
    IDFasciaOraria ? VFasceOrarie.loadByKey(session, { Codice: IDFasciaOraria }) : null,
    IDMetodoPagamento ? VModPagameto.loadByKey(session, { Codice: IDMetodoPagamento }) : null,
  ])
  // A band or method that is no longer found keeps its old description, which is better than an
  // empty row beside a valid key.
  if (fascia) dati.DescFasciaOraria = describeBand(fascia)
  if (metodo) dati.DescMetodoPagamento = metodo.Descrizione
  if (TipoConsegna) dati.DescNegozioTipoConsegna = vlTipoConsegna.getText(TipoConsegna, session)
  // Set last: if a request above fails, the old language remains and the next `refresh` tries
  // again.
  dati.Lingua = language
}

/**
 * The kinds belong to the shop of the cart's first line. Closing the list without a choice changes
 * nothing.
 */
async function chooseDelivery(checkout: Carrello): Promise<void> {
  const { app } = checkout
  const dati = app.doDatiOrdine!
  const IDNegozio = checkout.shop
  const rows = await whileAsking(app, ATTENDI, () =>
    NegozioTipoConsegna.loadCollection(app, { IDNegozio, Attivo: true }),
  )
  const chosen = await choose(app, {
    title: { t: 'Tipo di consegna' },
    rows: [...rows],
    label: ({ TipoConsegna }) => vlTipoConsegna.getText(TipoConsegna, app),
    icon: ({ TipoConsegna }) => vlTipoConsegna.decodeValue(TipoConsegna)?.d,
    // Compared by the key of the shop's own row, not by the kind, because that key is what the
    // checkout stores.
    isChosen: ({ Codice }) => Codice === dati.IDNegozioTipoConsegna,
    empty: { t: 'Nessun tipo di consegna disponibile' },
  })
  if (!chosen) return
  const { Codice: IDNegozioTipoConsegna, TipoConsegna } = chosen
  const DescNegozioTipoConsegna = vlTipoConsegna.getText(TipoConsegna, app)
  // The three belong together: the key tells `leadToGap` that a choice was made, the kind decides
  // about address and rewards, and the text fills the row.
  Object.assign(dati, { IDNegozioTipoConsegna, TipoConsegna, DescNegozioTipoConsegna })
  noteStep(app, 'Tipo di consegna', DescNegozioTipoConsegna)
  // The choice and the address row appear at once. The amounts and rewards, which depend on the
  // kind, follow when `complete` has asked the cloud.
  checkout.showCheckout()
  await checkout.complete()
}

/** `value` begins with the day, in whatever time zone the phone is. Another day has other time bands. */
function takeDay(checkout: Carrello, value: string): void {
  // The text is cut before it is parsed, so that its time and offset can't move the day: with a
  // pattern like YYYY-MM-DD, "2030-05-03T23:30:00-05:00" becomes "2030-05-03". An emptied field
  // gives null, which `leavePastDay` later turns into today.
  const DataConsegna = value ? startOfDay(value.slice(0, ISO_DAY.length)).toDate() : null
  // Key and description of the band go together. With the key gone, `leadToGap` treats the row as
  // not chosen.
  Object.assign(checkout.app.doDatiOrdine!, { DataConsegna, IDFasciaOraria: null, DescFasciaOraria: null })
  checkout.showCheckout()
}

async function chooseBand(checkout: Carrello): Promise<void> {
  const { app } = checkout
  // Must come first: it replaces a missing or past day by today, and the `!` below relies on there
  // being a day.
  checkout.leavePastDay()
  const dati = app.doDatiOrdine!
  const day = inTown(dati.DataConsegna!)
  // One wait, since nobody sees a cover that changes all the time.
  const { shop, closure, rows } = await whileAsking(app, ATTENDI, async () => {
    // Uses the shop that is already there, and loads it again if an earlier attempt brought none.
    const shop = await checkout.findShop()
    const rows = shop ? await bandsOn(app, shop, day) : []
    // The shop knows its closures by now.
    return { shop, rows, closure: shop && (await closureOn(app, shop)) }
  })
  if (!shop) return showMessage(app, NESSUNA_FASCIA)
  // This closure was asked for without a day, unlike the one within `bandsOn`. It ends the choice
  // here, with no offer of another day.
  if (closure) return showMessage(app, refusalWhileClosed(app, closure))
  // Reached by a day without bands and also by a day on which the shop is closed, since `bandsOn`
  // gives an empty list for both.
  if (rows.length === 0) return offerLaterDay(checkout, shop, day)
  const chosen = await choose(app, {
    title: { t: 'Fascia oraria' },
    rows,
    label: describeBand,
    isChosen: ({ Codice }) => Codice === dati.IDFasciaOraria,
    empty: NESSUNA_FASCIA,
  })
  if (!chosen) return
  const DescFasciaOraria = describeBand(chosen)
  // No `complete` follows here, unlike after a new kind of delivery: the band is stored and shown
  // without asking for the amounts again.
  Object.assign(dati, { IDFasciaOraria: chosen.Codice, DescFasciaOraria })
  noteStep(app, 'Fascia oraria', DescFasciaOraria)
  checkout.showCheckout()
}

/** Nobody should have to try one day after the other. */
async function offerLaterDay(checkout: Carrello, shop: Negozio, day: Moment): Promise<void> {
  const { app } = checkout
  const [translate, language] = [translatorOf(app), app.langCode]
  // `bandsOn` doesn't tell why its list was empty, so the closure is asked for once more. The
  // search starts on the day after `day`: if the 3rd is refused, the 4th has no bands and the 5th
  // has some, `later` is the 5th.
  const [closure, later] = await whileAsking(app, ATTENDI, () =>
    Promise.all([closureOn(app, shop, day), nextDayAfter(app, shop, day)]),
  )
  const reason = closure ? refusalDuring(closure, { translate, language }) : translate(NESSUNA_FASCIA)
  // Without a later day within the range of the search there is nothing to ask, and the customer
  // just reads the reason.
  if (!later) return showMessage(app, reason)
  const question = translate(ALTRO_GIORNO, { giorno: formatData(later, 'dddd D MMMM', language) })
  if (!(await showConfirmMessage(app, `${reason}<br><br>${question}`))) return
  // Takes the same way as a day from the picker, so the old band is cleared too. Until the
  // customer agrees, his day stays.
  takeDay(checkout, later.format(ISO_DAY))
  // Loads the bands of the new day afresh. Should they be gone by then, the search goes on from
  // that day, so each round moves forward and needs another consent.
  await chooseBand(checkout)
}

async function choosePayment(checkout: Carrello): Promise<void> {
  const { app } = checkout
  const dati = app.doDatiOrdine!
  // Payment methods are those of the active app, whereas the kinds of delivery are those of the
  // shop.
  const IDApp = app.appAttiva?.Codice
  const rows = await whileAsking(app, ATTENDI, () =>
    VModPagameto.loadCollection(app, { IDApp, Attivo: true }),
  )
  const chosen = await choose(app, {
    title: { t: 'Modalità di pagamento' },
    rows: [...rows],
    label: ({ Descrizione }) => Descrizione ?? '',
    isChosen: ({ Codice }) => Codice === dati.IDMetodoPagamento,
    empty: { t: 'Nessuna modalità di pagamento disponibile' },
  })
  if (!chosen) return
  const { Codice: IDMetodoPagamento, Descrizione: DescMetodoPagamento, Carta } = chosen
  // `Carta` is taken from the same row as the key, so that it can't describe the method chosen
  // before.
  Object.assign(dati, { IDMetodoPagamento, DescMetodoPagamento, Carta })
  noteStep(app, 'Metodo di pagamento', DescMetodoPagamento ?? '')
  checkout.showCheckout()
}
