// What a shop asks for one kind of delivery, as it is stored.

import type { Session } from '../../../runtime'
import type { Tariffa } from './costoConsegna'
import { NegozioTipoConsegna } from './negozioTipoConsegna'
import { Scaglione, ScaglioneDistanza } from './scaglione'

export interface TariffaDelNegozio extends Tariffa {
  readonly tipo: NegozioTipoConsegna | null
}

/** Another shop's kind of delivery counts as none. */
export async function caricaTariffa(
  session: Session,
  IDNegozio: string | null,
  IDNegozioTipoConsegna: string | null,
): Promise<TariffaDelNegozio | undefined> {
  if (!IDNegozio || !IDNegozioTipoConsegna) return undefined
  const sought = { IDNegozio, IDNegozioTipoConsegna }
  const [tipi, scaglioni, scaglioniDistanza] = await Promise.all([
    NegozioTipoConsegna.loadCollection(session, { Codice: IDNegozioTipoConsegna, IDNegozio }),
    Scaglione.loadCollection(session, sought),
    ScaglioneDistanza.loadCollection(session, sought),
  ])
  const [tipo] = tipi
  return tipo && { tipo, scaglioni: [...scaglioni], scaglioniDistanza: [...scaglioniDistanza] }
}
