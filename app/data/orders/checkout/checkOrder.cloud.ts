// Checks an order before it is paid and stored. The checkout has checked most of this before. But time has passed
// since, and not every request comes from there.

import { sameKey } from '../../../../common/ids'
import { htmlEscape } from '../../../../common/texts'
import { translatorOf } from '../../../../runtime'
import type { Document, Session } from '../../../../runtime'
import type { Esito } from '../../../library/esitoFx'
import { inTown, isBetWeen, ISO_DAY, startOfDay } from '../../../library/dates'
import { toCents } from '../../../library/money'
import { vlTipoConsegna } from '../../../valueLists/app'
import { longTexts, TESTO_LUNGO } from '../../base/lengths'
import { NON_DISPONIBILE, productsOnSale } from '../../catalogue/onSale.cloud'
import { VPremio } from '../../promotions/premio'
import { currentClosure, NEGOZIO_CHIUSO, refusalDuring } from '../../shops/opening'
import { ChiusuraNegozio } from '../../shops/chiusuraNegozio'
import { orderableBands } from '../../shops/timeBands'
import { servedBands } from '../../shops/servedBands.cloud'
import type { Negozio } from '../../shops/negozio'
import { ZonaConsegna, ZoneConsegnaApp } from '../../shops/zonaConsegna'
import { checkDestination } from '../../shops/zones'
import type { Appl } from '../../tenants/appl'
import type { Cliente } from '../../accounts/cliente'
import type { Carrello } from '../cart/carrello'
import { deliveryDays, missingInProfile, TOTALE_CAMBIATO, verificaDati } from './checkoutChecks'
import { VModPagameto } from './modalitaPagamento'
import type { PreparedOrder } from './prepareOrder.cloud'
import { isOneCart } from '../cart/cartLines'
import { Refusal } from './refusal'
import type { OrderRequest, ShownLine, OrderChoices } from './orderRequest'

const TIPO_TOLTO = { t: 'Il tipo di consegna scelto non è più disponibile: scegline un altro.' }
const METODO_TOLTO = { t: 'Il metodo di pagamento scelto non è più disponibile: scegline un altro.' }
const FASCIA_PASSATA = { t: "La fascia oraria scelta non è più disponibile: scegline un'altra." }
const PREMIO_SCADUTO = {
  t: "Il premio scelto non è più disponibile: scegline un altro, oppure invia l'ordine senza premio.",
}

/**
 * What the checks had to load, handed on to the caller. `carta` is false for a reservation, and
 * `premio` is undefined when no reward was chosen or the app has no active fidelity scheme.
 */
export interface CheckedOrder {
  readonly app: Appl
  readonly cliente: Cliente
  readonly negozio: Negozio
  readonly TipoConsegna: number | null
  readonly carta: boolean
  readonly premio: VPremio | undefined
}

/** Throws a `Refusal` for the first thing that is wrong. */
export async function checkOrder(
  session: Session,
  cliente: Cliente,
  { righe: shown, Totale }: OrderRequest,
  prepared: PreparedOrder,
): Promise<CheckedOrder> {
  const translate = translatorOf(session)
  // The lines and amounts used here are the prepared ones. From the request itself come only the
  // shown lines and the shown total, and they serve for comparison.
  const { lines, isReservation, scelte, negozio, tipo, amounts, esitoCoupon } = prepared
  const { appAttiva: app } = session
  const TipoConsegna = tipo?.TipoConsegna ?? null
  // Comes first because it needs no database and refuses an empty cart. `checkProducts` relies on
  // that when it reads the first line.
  mustHold(
    verificaDati(
      {
        scelte,
        subTotal: amounts.subTotal,
        lineCount: lines.length,
        isReservation,
        OrdineMinimo: negozio?.OrdineMinimo ?? null,
        TipoConsegna,
      },
      translate,
    ),
  )
  if (!app || !negozio || !isOneCart(lines)) throw new Refusal(translate(NON_DISPONIBILE))
  if (!negozio.Attivo) throw new Refusal(translate(NEGOZIO_CHIUSO))
  // A reservation has no kind of delivery to check. The second argument of the refusal names the
  // choice that has to be made again.
  if (!isReservation && !tipo?.Attivo)
    throw new Refusal(translate(TIPO_TOLTO), { scelta: 'IDNegozioTipoConsegna' })
  // The total alone isn't enough: two pieces at 5 euro and one at 10 both make 1000 cents. So the
  // lines are compared as well.
  if (amounts.total !== toCents(Totale) || !isAsShown(lines, shown))
    // The reason may be a coupon that has been used meanwhile.
    throw new Refusal([esitoCoupon.Testo, translate(TOTALE_CAMBIATO)].filter(Boolean).join('<br>'))
  // A reservation needs no day.
  if (isReservation && scelte.Giorno && inTown(scelte.Giorno).isBefore(startOfDay()))
    throw new Refusal(translate(FASCIA_PASSATA))
  const isDomicilio = TipoConsegna === vlTipoConsegna.Domicilio
  const missing = missingInProfile({ scelte, TipoConsegna }, cliente, translate)
  if (missing) throw new Refusal(missing)
  // These checks run side by side, and the first to fail decides the refusal. When several things
  // are wrong, the customer may therefore see any one of them. Only the first two results are
  // used, so those two must keep their places in the list.
  const [carta, premio] = await Promise.all([
    isReservation ? false : checkPayment(session, scelte),
    checkReward(session, app, scelte.IDPremio, isDomicilio),
    checkProducts(session, lines),
    checkOpening(session, app, negozio, isReservation ? '' : scelte.Giorno),
    isReservation ? undefined : checkBand(session, negozio, scelte),
    isDomicilio ? mustDeliverTo(session, app, negozio, scelte) : undefined,
  ])
  return { app, cliente, negozio, TipoConsegna, carta, premio }
}

/**
 * Texts that are too long for their columns would undo the order after the money was reserved. So they are checked
 * before.
 */
export function checkLengths(session: Session, documents: readonly Document[]): void {
  // The first text that is too long ends the check, and its limit `n` goes into the message.
  for (const document of documents)
    for (const [, n] of longTexts(document)) throw new Refusal(translatorOf(session)(TESTO_LUNGO, { n }))
}

function mustHold({ EsitoBool, Testo }: Esito): void {
  if (!EsitoBool) throw new Refusal(Testo)
}

/**
 * The order of the lines doesn't matter. With equal lengths and distinct keys, finding each
 * prepared line among the shown ones also means that no shown line is left over. Prices aren't
 * compared here, as the total covers them.
 */
function isAsShown(lines: readonly Carrello[], shown: readonly ShownLine[]): boolean {
  return (
    lines.length === shown.length &&
    lines.every(({ Codice, Quantita }) =>
      shown.some((line) => sameKey(line.Codice, Codice) && line.Quantita === Quantita),
    )
  )
}

async function checkPayment(session: Session, { IDMetodoPagamento }: OrderChoices): Promise<boolean> {
  const metodo = await VModPagameto.loadByKey(session, { Codice: IDMetodoPagamento })
  // The method must be active and belong to the active app. A key that finds nothing fails here
  // too, since `metodo?.Attivo` is then undefined.
  const isOffered = metodo?.Attivo && metodo.IDApp === session.appAttiva?.Codice
  if (!isOffered) throw new Refusal(translatorOf(session)(METODO_TOLTO), { scelta: 'IDMetodoPagamento' })
  return metodo.Carta === true
}

/** Riders bring the rewards, so there must be a delivery at home. */
async function checkReward(
  session: Session,
  app: Appl,
  Codice: string,
  isDomicilio: boolean,
): Promise<VPremio | undefined> {
  // Without an active fidelity scheme a chosen reward is ignored, and the order goes on without
  // it.
  if (!Codice || !app.FidelityAttiva) return undefined
  const premio = await VPremio.loadByKey(session, { Codice })
  const { IDApp, DataDa, DataA } = premio ?? {}
  // A reward lacking either date counts as not offered. One chosen without delivery at home is
  // refused, not dropped, so the customer can decide again.
  const isOffered = isDomicilio && IDApp === app.Codice && DataDa && DataA
  if (!premio || !isOffered || !isBetWeen(Date.now(), DataDa, DataA))
    throw new Refusal(translatorOf(session)(PREMIO_SCADUTO))
  return premio
}

async function checkProducts(session: Session, lines: readonly Carrello[]): Promise<void> {
  const products = lines.map(({ IDProdotto }) => IDProdotto)
  // The shop of the first line stands for all of them, because `checkOrder` has already refused an
  // empty cart and lines that fail `isOneCart`.
  const offered = await productsOnSale(session, lines[0]!.IDNegozio, products)
  const missing = lines.find(({ IDProdotto }) => !offered.has(IDProdotto?.toUpperCase() ?? ''))
  // The name is escaped because the text of a refusal may hold markup, such as the `<br>` that
  // joins two reasons in `checkOrder`.
  if (missing)
    throw new Refusal(`${htmlEscape(missing.NomeProdotto)}: ${translatorOf(session)(NON_DISPONIBILE)}`)
}

async function checkOpening(
  session: Session,
  app: Appl,
  { Codice: IDNegozio }: Negozio,
  /** The day for which the order is wanted. */
  giorno: string,
): Promise<void> {
  if (!app.MdlChiusura) return
  const translate = translatorOf(session)
  // Loaded once for two questions: whether the shop is closed now, and whether it is closed on the
  // wanted day. A closure now refuses the order even when it is for a later day.
  const chiusure = [...(await ChiusuraNegozio.loadCollection(session, { IDNegozio, Attivo: true }))]
  if (currentClosure(chiusure)) throw new Refusal(translate(NEGOZIO_CHIUSO))
  // A reservation passes an empty day, so for it only the closure at this moment counts.
  const closure = giorno ? currentClosure(chiusure, giorno) : undefined
  if (closure) throw new Refusal(refusalDuring(closure, { translate, language: session.langCode }))
}

async function checkBand(
  session: Session,
  { Codice }: Negozio,
  { Giorno, IDFasciaOraria }: OrderChoices,
): Promise<void> {
  const giorno = inTown(Giorno)
  const [first, last] = deliveryDays()
  // Formatting the day again and comparing it with what was sent rejects texts that can be parsed
  // but aren't written in this form. Only then can the days be compared as text with the first and
  // last one allowed.
  const isOffered = giorno.isValid() && giorno.format(ISO_DAY) === Giorno && first <= Giorno && Giorno <= last
  // A day that isn't allowed gives an empty list without loading the bands, and so ends in the
  // same refusal as a band that is gone.
  const offered = isOffered ? orderableBands(await servedBands(session, Codice), giorno) : []
  if (!offered.some((fascia) => sameKey(fascia.Codice, IDFasciaOraria)))
    throw new Refusal(translatorOf(session)(FASCIA_PASSATA), { scelta: 'IDFasciaOraria' })
}

async function mustDeliverTo(
  session: Session,
  app: Appl,
  { Codice: IDNegozio }: Negozio,
  scelte: OrderChoices,
): Promise<void> {
  const [zones, shopZones] = await Promise.all([
    ZoneConsegnaApp.loadCollection(session, { IDApp: app.Codice }),
    ZonaConsegna.loadCollection(session, { IDNegozio }),
  ])
  const { Latitudine, Longitudine, Raggio } = app
  // The app's centre, radius and zones form the territory. The shop's own zones are passed apart
  // from it.
  const territory = { Latitudine, Longitudine, Raggio, zones: [...zones] }
  mustHold(checkDestination(scelte, territory, [...shopZones], translatorOf(session)))
}
