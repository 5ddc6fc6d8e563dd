// The time bands in which shops deliver, with names in the user's language.

import { plainText } from '../../../common/texts'
import { as, asc, fn, join, op, source, subquery, tableOf, value } from '../../../runtime'
import type { Collection, Session } from '../../../runtime'
import { dbVyk } from '../../tables/dbVyk'
import { FasciaOraria, FasciaOrariaLingua, OrarioConsegnaNegozio as table } from '../../tables/shopTables'
import { formatData, inTown } from '../../library/dates'
import type { DateValue } from '../../library/dates'
import { loadSelected, narrowed, select } from '../base/queries'
import { VFasceOrarie } from './fasciaOraria'
import { hasBegun } from './timeBands'
import type { DayBand, ServedBand } from './timeBands'

export interface BandOfShop extends ServedBand {
  readonly Codice: string | null
  readonly Descrizione: string | null
}

interface FirstBand extends DayBand {
  readonly IDNegozio: string
}

/** The active bands of a shop on all weekdays. */
export async function servedBands(
  session: Session,
  IDNegozio: string | null,
): Promise<readonly BandOfShop[]> {
  const IDApp = session.appAttiva?.Codice
  if (!IDApp || !IDNegozio) return []
  const orario = source(table)
  const [hours, bands] = await Promise.all([
    dbVyk(session).rows({
      select: [orario.Giorno, orario.IDFasciaOraria],
      from: [tableOf(orario)],
      where: [op('=', orario.IDNegozio, value(IDNegozio))],
    }),
    VFasceOrarie.loadCollection(session, { IDApp, Attivo: true }),
  ])
  const byKey = new Map(Array.from(bands, (band) => [band.Codice, band]))
  return hours.flatMap(({ Giorno, IDFasciaOraria }) => {
    const band = byKey.get(plainText(IDFasciaOraria))
    if (!band) return []
    const { Codice, Descrizione, Dalle, Alle } = band
    return { Codice, Descrizione, Dalle, Alle, Giorno: Number(Giorno) }
  })
}

/**
 * The first active band of each shop on each weekday, today among those that are still to come. A town has thousands of
 * bands, so the database chooses among them.
 */
export async function firstBands(
  session: Session,
  codici: readonly string[],
  now: DateValue,
): Promise<readonly FirstBand[]> {
  const [orario, fascia, testo] = [
    source(table, 'O'),
    source(FasciaOraria, 'F'),
    source(FasciaOrariaLingua, 'T'),
  ]
  const database = dbVyk(session)
  const rows = await database.rows({
    select: [orario.IDNegozio, orario.Giorno, as(fn('min', fascia.Dalle), 'Dalle')],
    from: [
      tableOf(orario),
      join(fascia, fascia.Codice, orario.IDFasciaOraria),
      join(testo, testo.IDFasciaOraria, fascia.Codice),
    ],
    where: [
      op('in', orario.IDNegozio, value(codici)),
      op('=', fascia.IDApp, value(session.appAttiva?.Codice ?? '')),
      op('=', fascia.Attivo, value(true)),
      op('=', testo.IDLingua, value(session.utente?.IDLinguaApp ?? '')),
      op(
        'or',
        op('<>', orario.Giorno, value(inTown(now).day())),
        // A band that begins in this minute has begun.
        op('>', fascia.Dalle, value(formatData(now, 'HH:mm:59'))),
      ),
    ],
  })
  return rows.map(({ IDNegozio, Giorno, Dalle }) => ({
    IDNegozio: plainText(IDNegozio),
    Giorno: Number(Giorno),
    Dalle: database.convertValue(Dalle, 'ti') as Date,
  }))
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
