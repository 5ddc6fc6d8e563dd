// The orders of a customer, or those that a merchant's shop has received. The merchant's open orders come first, and
// the list updates itself.

import { content, list, page, screenOf, text, timer, translatorOf } from '../../../runtime'
import type { Collection } from '../../../runtime'
import { startOfDay } from '../../library/dates'
import { isLater, noteLatest, receivedOrders } from '../../session/newOrders'
import { isOrderNews } from '../../session/orderNews'
import { Ordine } from '../../data/orders/ordine'
import { Actions, fillPagesAgain } from '../shared/actions'
import { emptyState, showLogo } from '../shared/emptyState'
import { listOn, renewRows } from '../shared/rows'
import { topBar } from '../shared/topBar'
import { MOST, NO_ORDERS, OpenOrders, openOrders } from './openOrders'
import { orderRow, showOrderRow } from './orderRow'
import { band } from './parts'

const CARICAMENTO = { t: 'Caricamento ordini in corso..' }
const VUOTO = 'In questa pagina potrai visualizzare tutti i tuoi ordini.'
const NAVIGA = { t: "Naviga all'interno dell'app per trovare quel che cerchi" }
const NON_AGGIORNATI = "Connessione non disponibile: l'elenco potrebbe non essere aggiornato."
/** The number of orders in one request, and the number of rows that the list shows at first and then adds. */
const PAGE = 30
const ROWS = 10
/** The cloud tells at once what is new. This is for what it couldn't tell, and for midnight. */
const REFRESH = 60_000
/** How often a shop's phone asks whether the cloud still hears it, and how long a slow line has for the answer. */
const LISTEN = 15_000

export class MieiOrdini extends screenOf('MieiOrdini', {
  page: page({
    children: {
      header: topBar('I miei ordini'),
      content: content({
        children: {
          txtNonAggiornati: text({
            textColor: 'danger',
            className: 'd-block p-3',
            text: NON_AGGIORNATI,
            visible: false,
          }),
          lstAperti: openOrders(),
          altri: band('Altri ordini'),
          lstOrdini: list({ renews: true, children: { tplOrdine: orderRow() } }),
          cntNoOrdini: emptyState(VUOTO),
        },
      }),
    },
  }),
  refresh: timer({ interval: REFRESH }),
  line: timer({ interval: LISTEN }),
}) {
  private readonly actions = new Actions(this.app)
  private aperti!: OpenOrders
  private ordini!: Collection<Ordine>
  /** The orders loaded so far, the newest first. */
  private loaded: readonly Ordine[] = []
  /** A merchant's open orders, as far as they are loaded. They are shown in a list of their own. */
  private unfinished: readonly Ordine[] = []
  private isComplete = false
  private lastShown = ''
  private isRefreshing = false
  /** Something has changed since the running refresh began. */
  private isOutdated = false

  override onBuild(): void {
    const { lstAperti, lstOrdini } = this.page.content
    this.aperti = new OpenOrders(
      this,
      lstAperti,
      (ordine) => this.open(ordine),
      () => this.keepUpToDate(),
      () => this.actions.unasked(() => this.loadOthers()),
    )
    this.ordini = listOn(
      this,
      Ordine,
      lstOrdini.tplOrdine,
      (ordine, row) => {
        showOrderRow(this.app, row, ordine)
        row.onClick = () => this.open(ordine)
      },
      { pageSize: ROWS },
    )
    this.ordini.onNextPage = ({ limit }) => this.loadMore(limit)
    this.refresh.onTick = () => this.keepUpToDate()
    this.line.onTick = () => this.checkLine()
  }

  override async onLoad(): Promise<void> {
    const { esercente } = this.app
    const { altri, cntNoOrdini, txtNonAggiornati } = this.page.content
    altri.visible = false
    const translate = translatorOf(this.app)
    const { title } = this.page.header.navbar
    if (esercente) {
      title.innerText = receivedOrders(this.app)
      // Who doesn't see the list hears how many are new, and when nobody tells of new ones.
      title.setAttribute('aria-live', 'polite')
      txtNonAggiornati.setAttribute('role', 'alert')
    } else cntNoOrdini.txtVuoto.innerHTML = `${translate({ t: VUOTO })}<br><br>${translate(NAVIGA)}`
    showLogo(this.app, cntNoOrdini.imgLogo)
    await this.actions.fill(this.page.content, () => this.load(), CARICAMENTO)
    this.refresh.enabled = this.line.enabled = esercente !== null
  }

  /** Only the screen on top hears of news, and there the user may have read another state. */
  override async onBack(): Promise<void> {
    await this.keepUpToDate()
  }

  override async onMessage(message: unknown): Promise<void> {
    if (isOrderNews(message)) await this.keepUpToDate()
  }

  private async load(): Promise<void> {
    const [open] = await Promise.all([this.app.esercente ? this.aperti.load() : NO_ORDERS, this.loadAgain()])
    if (this.app.esercente) await this.noteMissed()
    this.unfinished = open.orders
    // Hundreds of open ones may come before the first other one.
    if (this.aperti.canShow(open)) await this.loadFirstOthers()
    // The list is only shown again when something has changed.
    const shown = [this.unfinished, this.loaded].map((orders) => orders.map(describe))
    // At midnight, "tomorrow" becomes "today".
    const now = JSON.stringify([startOfDay(), [...this.app.newOrders], open.isAll, ...shown])
    if (now === this.lastShown) return
    this.lastShown = now
    this.aperti.show(open)
    this.showOthers()
    // A new row may stand far below what a phone shows.
    if (this.app.esercente) this.page.header.navbar.title.innerText = receivedOrders(this.app)
  }

  private get others(): readonly Ordine[] {
    return without(this.loaded, this.unfinished)
  }

  private async loadFirstOthers(): Promise<void> {
    while (!this.isComplete && this.others.length < ROWS) await this.loadPage()
  }

  /** The user has come to the last open order. */
  private async loadOthers(): Promise<void> {
    await this.loadFirstOthers()
    this.showOthers()
  }

  private showOthers(): void {
    const { altri, lstOrdini, cntNoOrdini } = this.page.content
    const { unfinished } = this
    const { isWhole } = this.aperti
    const others = isWhole ? this.others : []
    renewRows(this.ordini, others)
    lstOrdini.visible = isWhole
    altri.visible = isWhole && unfinished.length > 0 && others.length > 0
    cntNoOrdini.visible = unfinished.length === 0 && others.length === 0
  }

  /** Loads more orders before the user reaches the last row. */
  private async loadMore(shown: number): Promise<void> {
    if (this.isComplete || this.ordini.length - shown > PAGE / 2) return
    await this.loadPage()
    this.showOthers()
  }

  /** The next orders. New ones may have moved them to a later place, so some can come twice. */
  private async loadPage(): Promise<void> {
    const next = await this.loadOrders(this.loaded.length, PAGE)
    this.isComplete = next.length < PAGE
    this.loaded = [...this.loaded, ...without(next, this.loaded)]
  }

  /** Any of the orders that are shown may have another state by now, and others may be new. */
  private async loadAgain(): Promise<void> {
    const count = Math.min(this.loaded.length + PAGE, MOST)
    const found = await this.loadOrders(0, count)
    const last = this.loaded.at(-1)?.Codice
    const end = last ? found.findIndex(({ Codice }) => Codice === last) + 1 : 0
    this.loaded = end > 0 ? found.slice(0, end) : found
    this.isComplete = found.length < count && this.loaded.length === found.length
  }

  private async loadOrders(offset: number, count: number): Promise<readonly Ordine[]> {
    return [...(await Ordine.getOrdiniWhere(this.app, null, '', count, offset, false))]
  }

  private async keepUpToDate(): Promise<void> {
    this.isOutdated = true
    if (this.isRefreshing) return
    this.isRefreshing = true
    const { txtNonAggiornati } = this.page.content
    try {
      while (this.isOutdated) {
        this.isOutdated = false
        await this.load()
      }
      txtNonAggiornati.visible = false
      // The list may be up to date, and still say that it couldn't be loaded when it was opened.
      fillPagesAgain(this.app)
    } catch (error) {
      this.app.dttobj.addWarning('', `The orders are not up to date: ${String(error)}`)
      txtNonAggiornati.visible = true
    } finally {
      this.isRefreshing = false
    }
  }

  /** A line can fall silent without a sign, and then nobody tells of new orders. */
  private async checkLine(): Promise<void> {
    const { txtNonAggiornati } = this.page.content
    if (!(await this.app.sync!.connection.answersWithin(LISTEN))) txtNonAggiornati.visible = true
    else if (txtNonAggiornati.visible) await this.keepUpToDate()
  }

  private open(objOrd: Ordine): Promise<void> {
    return this.actions.open('ThankYouPage', { objOrd, bMyOrder: true })
  }

  /** The cloud may have told of an order while the line was away. */
  private async noteMissed(): Promise<void> {
    while (!this.isComplete && isLater(this.app, this.loaded.at(-1))) await this.loadPage()
    noteLatest(this.app, this.loaded)
  }
}

function without(orders: readonly Ordine[], others: readonly Ordine[]): readonly Ordine[] {
  const keys = new Set(others.map(({ Codice }) => Codice))
  return orders.filter(({ Codice }) => !keys.has(Codice))
}

/** Everything that the list shows of an order and that can change. */
function describe({ Codice, StatoAttuale, StatoNegozio }: Ordine): readonly unknown[] {
  return [Codice, StatoAttuale, StatoNegozio]
}
