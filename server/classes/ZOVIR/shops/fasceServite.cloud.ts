// The time bands in which a shop delivers, with their names in the user's language.

import { sameKey } from '../../../../common/ids'
import type { Session } from '../../../runtime'
import { VFasceOrarie } from './fasciaOraria'
import type { FasciaServita } from './fasceOrarie'
import { OrarioConsegnaNegozio } from './orarioConsegnaNegozio'

export interface FasciaDelNegozio extends FasciaServita {
  readonly Codice: string | null
  readonly Descrizione: string | null
}

/** Those of all weekdays, active ones alone. */
export async function fasceServite(
  session: Session,
  IDNegozio: string | null,
): Promise<readonly FasciaDelNegozio[]> {
  const IDApp = session.appAttiva?.Codice
  if (!IDNegozio || !IDApp) return []
  const [orari, fasce] = await Promise.all([
    OrarioConsegnaNegozio.loadCollection(session, { IDNegozio }),
    VFasceOrarie.loadCollection(session, { IDApp, Attivo: true }),
  ])
  return [...orari].flatMap(({ Giorno, IDFasciaOraria }) => {
    const fascia = [...fasce].find(({ Codice }) => sameKey(Codice, IDFasciaOraria))
    if (!fascia) return []
    const { Codice, Descrizione, Dalle, Alle } = fascia
    return [{ Codice, Descrizione, Dalle, Alle, Giorno }]
  })
}
