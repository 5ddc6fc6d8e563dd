// Which of a customer's points count. They make up his balance, and he reads of no others.

import {
  as,
  asc,
  cloudPart,
  columnsIn,
  desc,
  fn,
  joinIfThere,
  op,
  source,
  tableOf,
  value,
} from '../../../runtime'
import type { Collection, QueryObject, Session, Source } from '../../../runtime'
import { dbVyk } from '../../tables/dbVyk'
import * as tables from '../../tables/orderTables'
import { startOfDay } from '../../library/dates'
import { readCount } from '../../library/sent'
import { vlStatoOrdine } from '../../valueLists/app'
import { loadSelected, pageOf, select } from '../base/queries'
import type { QueryPage } from '../base/queries'
import { PuntoOrdine } from './puntoOrdine'

export const puntoOrdine = cloudPart(PuntoOrdine, {
  load: { IDUtente: 'user' },
  call: {
    storico: {
      by: 'user',
      run: (session, most, offset) => listPoints(session, pageOf(readCount(most), readCount(offset))),
    },
  },
})

export async function getSaldoPunti(session: Session): Promise<number> {
  const { entry, query } = countedPoints(session)
  const rows = await dbVyk(session).rows({ ...query, select: [as(fn('sum', entry.Punti), 'tot')] })
  return Number(rows[0]?.tot ?? 0)
}

function listPoints(session: Session, page: QueryPage): Promise<Collection<PuntoOrdine>> {
  const { entry, ordine, query } = countedPoints(session)
  return loadSelected(
    session,
    PuntoOrdine,
    select({
      ...query,
      select: [...columnsIn(entry), as(ordine.Numero, 'NumOrdine'), as(ordine.Totale, 'TotOrdine')],
      order: [desc(entry.DataOrdine), asc(entry.Codice)],
      ...page,
    }),
  )
}

/**
 * What an order earns counts once a card pays it, its shop has accepted it, or its day is over. Before, it costs nothing
 * to ask for a reservation, or for thousands of pizzas in cash. An order whose card payment failed is like one in cash. What
 * a reward costs counts at once.
 */
function countedPoints(session: Session): {
  readonly query: QueryObject
  readonly entry: Source<typeof tables.PuntoOrdine>
  readonly ordine: Source<typeof tables.Ordine>
} {
  const entry = source(tables.PuntoOrdine, 'P')
  const ordine = source(tables.Ordine, 'O')
  const { Nuovo, PrenotazioneAperta, PrenotazioneRifiutata } = vlStatoOrdine
  const isNotAccepted = op('in', ordine.StatoAttuale, value([PrenotazioneAperta, PrenotazioneRifiutata]))
  const isToPay = op(
    'and',
    op('=', ordine.StatoAttuale, value(Nuovo)),
    // The opposite of `isPaidByCard`.
    op('=', ordine.EsitoPagBool, op('is null', ordine.EsitoPagTesto)),
    op('>=', ordine.DataConsegna, value(startOfDay().toDate())),
  )
  const query = {
    from: [tableOf(entry), joinIfThere(ordine, ordine.Codice, entry.IDOrdine)],
    where: [
      op('=', entry.IDUtente, value(session.visitor.user)),
      op(
        'or',
        op('<', entry.Punti, value(0)),
        op('is null', ordine.StatoAttuale),
        op('not', op('or', isNotAccepted, isToPay)),
      ),
    ],
  }
  return { query, entry, ordine }
}
