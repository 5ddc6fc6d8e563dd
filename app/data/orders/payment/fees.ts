// How a card payment is divided between the town's app and the shop.

import { shareOf } from '../../../library/money'
import { vlTipoConsegna } from '../../../valueLists/app'

type Percent = number | null

interface Fees {
  readonly Commissione: boolean | null
  readonly PercDelivery: Percent
  readonly PercTakeAway: Percent
  readonly PercPrenotazione: Percent
}

/** The app's share in percent. A shop can have its own terms for each kind of delivery. */
export function percentFor(
  app: Fees,
  negozio: { readonly Commissione: boolean | null },
  TipoConsegna: number | null,
  tipo: { readonly PercCommissione: Percent } | null,
): number {
  if (!app.Commissione) return 0
  if (negozio.Commissione) return tipo?.PercCommissione ?? 0
  if (TipoConsegna === vlTipoConsegna.Domicilio) return app.PercDelivery ?? 0
  if (TipoConsegna === vlTipoConsegna.Asporto) return app.PercTakeAway ?? 0
  return TipoConsegna === vlTipoConsegna.Prenotazione ? (app.PercPrenotazione ?? 0) : 0
}

/** The shop's share in cents. It is rounded up. */
export function shareOfShop(importo: number, percent: number): number {
  return shareOf(importo, 100 - percent, Math.ceil)
}
