// The orders that a shop still has to answer or deliver. They are grouped by day, and sorted by the wanted time.

import { Collection, list } from '../../../runtime'
import type { Session, View } from '../../../runtime'
import { sameKey } from '../../../common/ids'
import { minuteOfDay } from '../../library/dates'
import { translatorOf } from '../../library/translation'
import { vlTipoConsegna } from '../../valueLists/app'
import { Ordine } from '../../data/orders/ordine'
import { isOfReservation } from '../../data/orders/orderState'
import { VFasceOrarie } from '../../data/shops/fasciaOraria'
import { renewRows } from '../shared/rows'
import { orderRow, showOrderRow } from './orderRow'
import { band, dayName, describeBand } from './parts'
import type { ElementOf } from './parts'

/** The cloud answers no longer lists. */
export const MOST = 1000
/** So many rows are drawn at first, and then more as the user scrolls. Hardly a shop has more open orders. */
const ROWS = 100
const PRENOTAZIONI = { t: 'Prenotazioni da confermare' }

export const openOrders = () =>
  list({ visible: false, renews: true, children: { giorno: band(''), tplOrdine: orderRow() } })

export class OpenOrders {
  private readonly rows: Collection<Ordine>
  private fasce: readonly VFasceOrarie[] = []
  /** Whether the list shows all of them. Until then nothing may stand below it, or they would be overlooked. */
  isWhole = true

  /** `onWhole`: runs when the user comes to the last ones. */
  constructor(
    private readonly view: View,
    private readonly shown: ElementOf<typeof openOrders>,
    open: (ordine: Ordine) => Promise<void>,
    onWhole: () => Promise<void>,
  ) {
    const { giorno, tplOrdine } = shown
    const rows = view.addPart(new Collection<Ordine>(view, { groupBy: 'DataConsegna', pageSize: ROWS }))
    rows.setRowClass(Ordine)
    rows.onBind = () => {
      rows.headerTemplate = giorno
      rows.template = tplOrdine
    }
    rows.onHeaderComposition = ({ value }, element) => {
      ;(element as typeof giorno).text.innerText = value
        ? dayName(this.session, value as Date)
        : translatorOf(this.session)(PRENOTAZIONI)
    }
    rows.onRowComposition = (ordine: Ordine, element: typeof tplOrdine) => {
      showOrderRow(this.session, element, ordine, this.deliveryOf(ordine))
      element.onClick = () => open(ordine)
    }
    rows.onNextPage = (page) => {
      const left = rows.count - page.limit
      if (left > page.increment) return undefined
      // Days count as rows, too.
      page.increment = 2 * left
      this.isWhole = true
      return onWhole()
    }
    this.rows = rows
  }

  /** Whether the list has room for all of these, and others can stand below them. */
  canShow(orders: readonly Ordine[]): boolean {
    return orders.length <= this.rows.pageLimit
  }

  async load(): Promise<readonly Ordine[]> {
    const { session, fasce } = this
    const [orders, found] = await Promise.all([
      Ordine.getOrdiniWhere(session, null, '', MOST, 0, true),
      fasce.length > 0 ? fasce : VFasceOrarie.loadCollection(session, { IDApp: session.appAttiva?.Codice }),
    ])
    this.fasce = [...found]
    return [...orders]
  }

  show(orders: readonly Ordine[]): void {
    // A reservation has its wanted time in the notes, and not in this column.
    for (const ordine of orders) if (isOfReservation(ordine.StatoNegozio)) ordine.DataConsegna = null
    // Each time is read once, and not for each comparison: that took seconds on a phone.
    const starts = new Map(this.fasce.map((fascia) => [fascia, fascia.Dalle ? minuteOfDay(fascia.Dalle) : 0]))
    const inOrder = orders
      .map((ordine) => {
        const fascia = this.bandOf(ordine)
        return { ordine, day: ordine.DataConsegna?.getTime() ?? 0, start: fascia ? starts.get(fascia)! : 0 }
      })
      .toReversed()
      .toSorted((a, b) => a.day - b.day || a.start - b.start)
      .map(({ ordine }) => ordine)
    renewRows(this.rows, inOrder)
    this.isWhole = this.rows.count <= this.rows.pageLimit
    this.shown.visible = orders.length > 0
  }

  private get session(): Session {
    return this.view.app
  }

  private bandOf({ IDFasciaOraria }: Ordine): VFasceOrarie | undefined {
    return this.fasce.find(({ Codice }) => sameKey(Codice, IDFasciaOraria))
  }

  private deliveryOf(ordine: Ordine): { text: string; icon: string } {
    const fascia = this.bandOf(ordine)
    const isToBook = isOfReservation(ordine.StatoNegozio)
    const tipo = isToBook ? vlTipoConsegna.Prenotazione : ordine.TipoConsegna
    const { n = '', d = '' } = vlTipoConsegna.decodeValue(tipo, this.session) ?? {}
    return { text: fascia ? describeBand(fascia) : n, icon: d }
  }
}
