// The time bands in which shops deliver, with names in the user's language.

import { plainText } from '../../../common/texts'
import { asc, op, source, subquery, tableOf, value } from '../../../runtime'
import type { Collection, Session } from '../../../runtime'
import { dbVyk } from '../../tables/dbVyk'
import { OrarioConsegnaNegozio as table } from '../../tables/shopTables'
import { loadSelected, narrowed, select } from '../base/queries'
import { VFasceOrarie } from './fasciaOraria'
import { hasBegun } from './timeBands'
import type { ServedBand } from './timeBands'

export interface BandOfShop extends ServedBand {
  readonly Codice: string | null
  readonly Descrizione: string | null
}

/** The active bands of a shop on all weekdays. */
export async function servedBands(
  session: Session,
  IDNegozio: string | null,
): Promise<readonly BandOfShop[]> {
  const codice = IDNegozio?.toUpperCase()
  return (codice && (await bandsOfShops(session, [codice])).get(codice)) || []
}

/** `codici`: the keys of the shops in capitals. */
export async function bandsOfShops(
  session: Session,
  codici: readonly string[],
): Promise<ReadonlyMap<string, readonly BandOfShop[]>> {
  const IDApp = session.appAttiva?.Codice
  if (!IDApp) return new Map()
  const orario = source(table)
  const [hours, bands] = await Promise.all([
    // A town has thousands of these, so no documents are made of them.
    dbVyk(session).rows({
      select: [orario.IDNegozio, orario.Giorno, orario.IDFasciaOraria],
      from: [tableOf(orario)],
      where: [op('in', orario.IDNegozio, value(codici))],
    }),
    VFasceOrarie.loadCollection(session, { IDApp, Attivo: true }),
  ])
  const byKey = new Map(Array.from(bands, (band) => [band.Codice, band]))
  const served = new Map(codici.map((codice): [string, BandOfShop[]] => [codice, []]))
  for (const { IDNegozio, Giorno, IDFasciaOraria } of hours) {
    const band = byKey.get(plainText(IDFasciaOraria))
    if (!band) continue
    const { Codice, Descrizione, Dalle, Alle } = band
    served.get(plainText(IDNegozio))?.push({ Codice, Descrizione, Dalle, Alle, Giorno: Number(Giorno) })
  }
  return served
}

/** The bands from which a customer can choose, the earliest first. `oggi`: leaves out bands that have begun. */
export async function getCollFasceOrarie(
  session: Session,
  IDNegozio: string,
  giorno: number,
  oggi: boolean,
): Promise<Collection<VFasceOrarie>> {
  const orario = source(table, 'O')
  const { master, query } = VFasceOrarie.viewQuery()
  const served = select({
    select: [orario.IDFasciaOraria],
    from: [tableOf(orario)],
    where: [op('=', orario.IDNegozio, value(IDNegozio)), op('=', orario.Giorno, value(giorno))],
  })
  const bands = await loadSelected(
    session,
    VFasceOrarie,
    narrowed(query, {
      where: [op('=', master.Attivo, value(true)), op('in', master.Codice, subquery(served))],
      order: [asc(master.Dalle), asc(master.Codice)],
    }),
  )
  if (oggi) for (const band of Array.from(bands)) if (hasBegun(band)) bands.remove(band)
  return bands
}
