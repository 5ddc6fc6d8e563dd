// Loads the costs of one kind of delivery of a shop.

import type { Session } from '../../../runtime'
import type { Tariff } from './deliveryCost'
import { NegozioTipoConsegna } from './negozioTipoConsegna'
import { Scaglione, ScaglioneDistanza } from './scaglione'

export interface TariffOfShop extends Tariff {
  readonly kind: NegozioTipoConsegna | null
}

/** A kind of delivery of another shop counts as missing. */
export async function loadTariff(
  session: Session,
  IDNegozio: string | null,
  IDNegozioTipoConsegna: string | null,
): Promise<TariffOfShop | undefined> {
  if (!IDNegozio || !IDNegozioTipoConsegna) return undefined
  const sought = { IDNegozio, IDNegozioTipoConsegna }
  const [kinds, amountTiers, distanceTiers] = await Promise.all([
    NegozioTipoConsegna.loadCollection(session, { Codice: IDNegozioTipoConsegna, IDNegozio }),
    Scaglione.loadCollection(session, sought),
    ScaglioneDistanza.loadCollection(session, sought),
  ])
  const [kind] = kinds
  return kind && { kind, amountTiers: [...amountTiers], distanceTiers: [...distanceTiers] }
}
