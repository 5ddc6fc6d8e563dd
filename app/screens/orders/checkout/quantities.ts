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
  /** What the first tap on a line, and all others until the page is up to date, change. */
  private first: { readonly riga: Riga; by: number } | undefined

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
    if (this.actions.hasNext && sameKey(this.first?.riga.Codice, riga.Codice)) {
      this.first!.by += by
      return
    }
    const first = (this.first = { riga, by })
    await this.actions.run(async () => {
      const { app } = this.checkout
      const isUser = Boolean(app.utente?.Codice)
      this.riga = riga
      this.count(first.by)
      try {
        await this.actions.finish(() => whileLate(app, PATIENCE, ATTENDI, this.store()))
      } finally {
        this.riga = undefined
      }
      // Another phone may have emptied the cart. Somebody who has been signed out reads only that.
      if (!app.carrello?.length && isUser === Boolean(app.utente?.Codice)) await this.checkout.showOrder()
    })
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
      this.riga = [...checkout.app.carrello].find((loaded) => this.isChanging(loaded))
      if (this.riga) this.riga.Quantita = riga.Quantita
      if (this.riga) priceLine(this.riga)
    }
  }
}
