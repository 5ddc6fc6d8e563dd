// Counts the taps on "+" and "–" beside a line of the cart. The customer sees each one at once, however slow his line is.
// The cloud gets the quantity that he has arrived at.

import { sameKey } from '../../../../common/ids'
import { priceLine } from '../../../data/orders/cart/cartLines'
import type { Carrello as Riga } from '../../../data/orders/cart/carrello'
import { untilDone } from '../../../session/untilDone'
import type { Actions } from '../../shared/actions'
import { ATTENDI, showToast } from '../../shared/messages'
import { whileSaving } from '../../shared/waits'
import type { Carrello } from './checkout'

/** What was there is gone: another phone has deleted or ordered it, or has brought another cart. */
export const CAMBIATO = { t: 'Il carrello è già cambiato su un altro dispositivo.' }
/**
 * Milliseconds without an answer after which the customer sees that he has to wait. A very slow line brings one before, and until
 * then his taps count.
 */
const PATIENCE = 10_000

export class Quantities {
  /** Lines that are being stored, with the quantities that the customer sees. */
  private lines: Riga[] = []
  /** Taps that wait until the page is up to date. */
  private waiting: { readonly riga: Riga; by: number }[] = []

  constructor(
    private readonly checkout: Carrello,
    private readonly actions: Actions,
  ) {}

  isChanging(riga: Riga): boolean {
    return this.lines.some((line) => isSame(line, riga))
  }

  async change(riga: Riga, by: number): Promise<void> {
    if (this.lines.length > 0) {
      this.count(riga, by)
      return
    }
    // What waits now was given up: the page was busy with something else, or couldn't be loaded.
    if (!this.actions.hasNext) this.waiting = []
    this.waiting.push({ riga, by })
    await this.checkout.change(() => this.storeWaiting())
  }

  private async storeWaiting(): Promise<void> {
    const { app } = this.checkout
    for (const { riga, by } of this.waiting) this.count(riga, by)
    try {
      const store = (): Promise<void> => untilDone(app, () => this.store())
      const storeAll = async (): Promise<void> => {
        while (this.lines.length > 0) await whileSaving(app, ATTENDI, store, { patience: PATIENCE })
      }
      // Whoever goes back and opens the cart again sees it with these taps.
      await this.actions.finish(() => app.userTurns.run(storeAll))
    } finally {
      this.lines = []
    }
    // Another phone may have emptied the cart. Somebody who has been signed out reads only that.
    if (!app.carrello?.length && !app.isLoginOver) await this.checkout.showOrder()
  }

  private count(riga: Riga, by: number): void {
    const known = this.lines.find((line) => isSame(line, riga))
    const line = known ?? this.loaded(riga)
    if (!line) return
    if (!known) this.lines.push(line)
    line.Quantita = Math.max(1, (line.Quantita ?? 0) + by)
    showPrice(line)
  }

  /** Afterwards there are only the lines that have been tapped meanwhile. */
  private async store(): Promise<void> {
    const { checkout } = this
    const stored = new Map<Riga, Riga['Quantita']>()
    let refused: Riga | undefined
    for (const line of this.lines) {
      const { Quantita } = line
      if (!(await line.save())) {
        refused = line
        break
      }
      stored.set(line, Quantita)
    }
    await checkout.recalculate()
    if (refused && this.loaded(refused)) throw refused.saveError()
    if (refused && checkout.app.carrello?.length) showToast(checkout.app, CAMBIATO)
    const changed = this.lines.filter((line) => stored.get(line) !== line.Quantita)
    this.lines = changed.flatMap((line) => this.takeOver(line))
  }

  /** The cart has been loaded since the last taps. */
  private takeOver(line: Riga): Riga[] {
    const loaded = this.loaded(line)
    if (!loaded) return []
    loaded.Quantita = line.Quantita
    showPrice(loaded)
    return [loaded]
  }

  private loaded(riga: Riga): Riga | undefined {
    return [...(this.checkout.app.carrello ?? [])].find((line) => isSame(line, riga))
  }
}

/** What the line costs by now. The cloud calculates that by itself, and would note each other price as a refused change. */
function showPrice(line: Riga): void {
  priceLine(line)
  line.setOriginalValue('Totale', line.Totale)
}

const isSame = (one: Riga, other: Riga): boolean => sameKey(one.Codice, other.Codice)
