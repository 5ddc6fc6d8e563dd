// Counts the taps on "+" and "–" beside a line of the cart. The customer sees each one at once, however slow his line is.
// The cloud gets the quantity that he has arrived at.

import { sameKey } from '../../../../common/ids'
import { priceLine } from '../../../data/orders/cart/cartLines'
import type { Carrello as Riga } from '../../../data/orders/cart/carrello'
import type { Actions } from '../../shared/actions'
import { ATTENDI, whileLate } from '../../shared/messages'
import type { Carrello } from './checkout'

/** Milliseconds after which the customer sees that he has to wait. Until then his taps count. */
const PATIENCE = 2000

export class Quantities {
  /** The line that is being stored. */
  private riga: Riga | undefined
  private taps = 0
  /** Taps on further lines meanwhile, and on all lines until the page is up to date. */
  private waiting: { readonly riga: Riga; by: number }[] = []

  constructor(
    private readonly checkout: Carrello,
    private readonly actions: Actions,
  ) {}

  isChanging({ Codice }: Riga): boolean {
    return sameKey(this.riga?.Codice, Codice)
  }

  async change(riga: Riga, by: number): Promise<void> {
    if (this.isChanging(riga)) {
      this.count(by)
      return
    }
    // What waits now was given up: the page was busy with something else, or a line couldn't be stored.
    if (!this.riga && !this.actions.hasNext) this.waiting = []
    const known = this.waiting.find((tapped) => sameKey(tapped.riga.Codice, riga.Codice))
    if (known) known.by += by
    else this.waiting.push({ riga, by })
    if (!this.riga) await this.actions.run(() => this.storeWaiting())
  }

  private async storeWaiting(): Promise<void> {
    const { app } = this.checkout
    const isUser = Boolean(app.utente?.Codice)
    const storeEach = async (): Promise<void> => {
      for (let next = this.waiting.shift(); next; next = this.waiting.shift()) {
        this.riga = this.loaded(next.riga)
        if (!this.riga) continue
        this.count(next.by)
        await this.store()
      }
    }
    try {
      await this.actions.finish(() => whileLate(app, PATIENCE, ATTENDI, storeEach()))
    } finally {
      this.riga = undefined
    }
    // Another phone may have emptied the cart. Somebody who has been signed out reads only that.
    if (!app.carrello?.length && isUser === Boolean(app.utente?.Codice)) await this.checkout.showOrder()
  }

  private count(by: number): void {
    const riga = this.riga!
    riga.Quantita = Math.max(1, (riga.Quantita ?? 0) + by)
    priceLine(riga)
    this.taps++
  }

  private async store(): Promise<void> {
    const { checkout } = this
    while (this.riga) {
      const { riga, taps } = this
      const isStored = await riga.save()
      if (isStored && taps !== this.taps) continue
      await checkout.refresh()
      if (!checkout.app.carrello?.length) return
      if (!isStored) throw new Error(riga.getDocErrors())
      if (taps === this.taps) return
      // The cart has been loaded since the last taps.
      this.riga = this.loaded(riga)
      if (this.riga) this.riga.Quantita = riga.Quantita
      if (this.riga) priceLine(this.riga)
    }
  }

  /** The same line in the cart as it was loaded last. */
  private loaded({ Codice }: Riga): Riga | undefined {
    return [...(this.checkout.app.carrello ?? [])].find((riga) => sameKey(riga.Codice, Codice))
  }
}
