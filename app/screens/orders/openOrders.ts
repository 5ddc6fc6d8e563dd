// The orders that a shop still has to answer or deliver, grouped by day. The cloud sorts them by the wanted time, so that
// the phone needs only the first ones.

import { Collection, list, translatorOf } from '../../../runtime'
import type { ElementOf, Session, View } from '../../../runtime'
import { sameKey } from '../../../common/ids'
import { vlTipoConsegna } from '../../valueLists/app'
import { Ordine } from '../../data/orders/ordine'
import { isOfReservation } from '../../data/orders/orderState'
import { describeBand, VFasceOrarie } from '../../data/shops/fasciaOraria'
import { renewRows } from '../shared/rows'
import { orderRow, showOrderRow } from './orderRow'
import { band, dayName } from './parts'

/** The cloud answers no longer lists. */
export const MOST = 1000
/** So many are loaded at first. Hardly a shop has more open orders. */
const FIRST = 100
/** So many rows are drawn at first, and then more as the user scrolls. */
const ROWS = 30
const PRENOTAZIONI = { t: 'Prenotazioni da confermare' }

interface FirstOrders {
  readonly orders: readonly Ordine[]
  /** Whether no other one is open. */
  readonly isAll: boolean
}

export const NO_ORDERS: FirstOrders = { orders: [], isAll: true }

export const openOrders = () =>
  list({ visible: false, renews: true, children: { giorno: band(''), tplOrdine: orderRow() } })

export class OpenOrders {
  private readonly rows: Collection<Ordine>
  private fasce: readonly VFasceOrarie[] = []
  /** So many are loaded, and twice as many when the user comes near the last of them. */
  private wanted = FIRST
  private isComplete = false
  /** Whether the list shows all of them. Until then nothing may stand below it, or they would be overlooked. */
  isWhole = false

  /** `onMore`: loads and shows them again, as more are wanted. `onWhole`: runs when the user comes to the last ones. */
  constructor(
    private readonly view: View,
    private readonly shown: ElementOf<typeof openOrders>,
    open: (ordine: Ordine) => Promise<void>,
    onMore: () => Promise<void>,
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
    rows.onNextPage = async ({ limit, increment }) => {
      const isLastPage = (): boolean => rows.count - limit <= increment
      if (!this.isComplete && isLastPage()) {
        this.wantMore()
        await onMore()
      }
      if (!this.isComplete || !isLastPage()) return
      this.drawAll()
      await onWhole()
    }
    this.rows = rows
  }

  /** Whether the list has room for all of these, and others can stand below them. */
  canShow({ orders, isAll }: FirstOrders): boolean {
    return isAll && orders.length <= this.rows.pageLimit
  }

  async load(): Promise<FirstOrders> {
    const { session, fasce } = this
    const [first, found] = await Promise.all([
      this.loadOrders(),
      fasce.length > 0 ? fasce : VFasceOrarie.loadCollection(session, { IDApp: session.appAttiva?.Codice }),
    ])
    this.fasce = [...found]
    return first
  }

  private async loadOrders(): Promise<FirstOrders> {
    const { session, wanted } = this
    const orders = [...(await Ordine.getOrdiniAperti(session, wanted))]
    const isAll = orders.length < wanted || wanted === MOST
    if (isAll || !this.isWhole) return { orders, isAll }
    // Somebody may be reading what stands below the list.
    this.wantMore()
    return this.loadOrders()
  }

  private wantMore(): void {
    this.wanted = Math.min(2 * this.wanted, MOST)
  }

  show({ orders, isAll }: FirstOrders): void {
    this.isComplete = isAll
    // A reservation has its wanted time in the notes, and not in this column.
    for (const ordine of orders) if (isOfReservation(ordine.StatoNegozio)) ordine.DataConsegna = null
    renewRows(this.rows, orders)
    if (isAll && this.rows.count <= this.rows.pageLimit) this.drawAll()
    this.shown.visible = orders.length > 0
  }

  /** From now on, new ones are drawn wherever they stand. */
  private drawAll(): void {
    this.isWhole = true
    // Days count as rows, too.
    this.rows.pageSize = 2 * MOST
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
