// Lists of orders. They depend on the visitor: a customer gets his own orders, a merchant those of his shop, and an
// agency those of its shops.

import {
  as,
  asc,
  columnsIn,
  desc,
  fn,
  join,
  joinIfThere,
  op,
  source,
  sql,
  tableOf,
  value,
} from '../../../runtime'
import type { Collection, QueryObject, QueryToken, Session, Source } from '../../../runtime'
import * as accounts from '../../tables/accountTables'
import * as tables from '../../tables/orderTables'
import { FasciaOraria, Negozio, NegozioTipoConsegna } from '../../tables/shopTables'
import { vlStatoOrdine } from '../../valueLists/app'
import { containing, loadSelected, narrowed, pageOf, select } from '../base/queries'
import { Ordine } from './ordine'
import { OF_RESERVATIONS } from './orderState'

export interface OrderFilter {
  readonly dataConsegna?: Date | undefined
  /** Only orders whose number contains this text. */
  readonly numOrdine?: string | undefined
  /** Only orders in these states. */
  readonly states?: readonly string[] | undefined
  readonly maxResults?: number | undefined
  readonly numOffset?: number | undefined
}

const { Nuovo, InLavorazione, PrenotazioneAperta } = vlStatoOrdine
export const IN_PROGRESS = [Nuovo, InLavorazione]
export const OPEN_STATES = [...IN_PROGRESS, PrenotazioneAperta]
const MOST_ROWS = 1000

export async function listOrders(
  session: Session,
  { dataConsegna, numOrdine = '', states, maxResults = MOST_ROWS, numOffset }: OrderFilter,
): Promise<Collection<Ordine>> {
  const { query, ordine } = ordersOf(session)
  return loadSelected(
    session,
    Ordine,
    narrowed(query, {
      distinct: true,
      where: [
        ...containing(numOrdine, [ordine.Numero]),
        ...(dataConsegna ? [op('=', ordine.DataConsegna, value(dataConsegna))] : []),
        ...(states ? [op('in', ordine.StatoAttuale, value(states))] : []),
      ],
      order: [desc(ordine.Numero)],
      ...pageOf(Math.min(maxResults, MOST_ROWS), numOffset),
    }),
  )
}

/**
 * The open orders of the visitor's shop, in the order in which it has to deal with them: the reservations that it hasn't
 * answered, and then by the wanted day and hour.
 */
export async function listOpenOrders(session: Session, maxResults = MOST_ROWS): Promise<Collection<Ordine>> {
  const { query, ordine, parte } = ordersOf(session)
  const fascia = source(FasciaOraria, 'F')
  // Whoever asks for a reservation writes in the notes when he wants it.
  const day = fn('if', op('in', parte.Stato, value(OF_RESERVATIONS)), sql('null'), ordine.DataConsegna)
  const hasDay = fn('if', op('is null', day), value(0), value(1))
  return loadSelected(
    session,
    Ordine,
    narrowed(query, {
      from: [...query.from!, joinIfThere(fascia, fascia.Codice, ordine.IDFasciaOraria)],
      where: [op('in', ordine.StatoAttuale, value(OPEN_STATES))],
      order: [hasDay, day, fascia.Dalle, ordine.Numero, ordine.Codice].map(asc),
      ...pageOf(Math.min(maxResults, MOST_ROWS), 0),
    }),
  )
}

/** The orders that the visitor may see. */
function ordersOf(session: Session): {
  readonly query: QueryObject
  readonly ordine: Source<typeof tables.Ordine>
  readonly parte: Source<typeof tables.OrdineNegozio>
  readonly utente: Source<typeof accounts.Utente>
} {
  const ordine = source(tables.Ordine, 'O')
  const parte = source(tables.OrdineNegozio, 'P')
  const utente = source(accounts.Utente, 'U')
  const negozio = source(Negozio, 'N')
  const tipo = source(NegozioTipoConsegna, 'T')
  const { shop, agency, user } = session.visitor
  const scope: QueryToken = shop
    ? op('=', parte.IDNegozio, value(shop))
    : agency
      ? op('=', negozio.IDAgenzia, value(agency))
      : op('=', ordine.IDUtente, value(user ?? null))
  const query = select({
    select: [
      ...columnsIn(ordine),
      as(tipo.TipoConsegna, 'TipoConsegna'),
      as(utente.Username, 'UsernameUte'),
      as(utente.IDCodice, 'CodCliente'),
      as(parte.Stato, 'StatoNegozio'),
      as(parte.EsitoMail, 'EsitoMailNegozio'),
    ],
    from: [
      tableOf(ordine),
      join(parte, parte.IDOrdine, ordine.Codice),
      // Their orders stay when they are deleted.
      joinIfThere(utente, utente.Codice, ordine.IDUtente),
      joinIfThere(negozio, negozio.Codice, parte.IDNegozio),
      joinIfThere(tipo, tipo.Codice, ordine.IDNegozioTipoConsegna),
    ],
    where: [scope, op('=', ordine.IDApp, value(session.appAttiva?.Codice ?? null))],
  })
  return { query, ordine, parte, utente }
}

/**
 * `orderBy`: columns of the orders, each with its direction. When one of them isn't known, nothing is sorted: the text
 * comes from outside and never gets into the query.
 */
export async function listSortedOrders(
  session: Session,
  orderBy: string,
  maxResults = MOST_ROWS,
  numOffset?: number,
): Promise<Collection<Ordine>> {
  const { query, ordine, utente } = ordersOf(session)
  const columns = new Map<string, QueryToken>([
    ...columnsIn(ordine).map((column) => [String(column.expr), column] as const),
    ['UsernameUte', utente.Username],
    ['CodCliente', utente.IDCodice],
  ])
  const order = (orderBy.trim() || 'Numero desc').split(',').map((item) => {
    const [name = '', direction = 'asc'] = item.trim().split(/\s+/)
    const column = columns.get(name)
    return column && (direction.toLowerCase() === 'desc' ? desc(column) : asc(column))
  })
  return loadSelected(
    session,
    Ordine,
    narrowed(query, {
      distinct: true,
      select: Array.from(columns, ([name, column]) => as(column, name)),
      order: order.every((item) => item !== undefined) ? order : [],
      ...pageOf(Math.min(maxResults, MOST_ROWS), numOffset),
    }),
  )
}
