// Lists of orders, the newest first. They depend on the visitor: a customer gets his own orders, a merchant those of
// his shop, and an agency those of its shops.

import { as, columnsIn, desc, join, joinIfThere, op, source, tableOf, value } from '../../../runtime'
import type { Collection, QueryToken, Session } from '../../../runtime'
import * as accounts from '../../tables/accountTables'
import * as tables from '../../tables/orderTables'
import { Negozio, NegozioTipoConsegna } from '../../tables/shopTables'
import { vlStatoOrdine } from '../../valueLists/app'
import { contiene, loadSelected, pagina, select } from '../base/queries'
import { Ordine } from './ordine'

/**
 * A missing field adds no condition. An empty list of states isn't the same as a missing one: it
 * still adds its condition.
 */
export interface FiltroOrdini {
  /**
   * Compared for equality, so it must be exactly the stored value, not just a moment on the same
   * day.
   */
  readonly dataConsegna?: Date | undefined
  /** Only orders whose number contains this text. */
  readonly numOrdine?: string | undefined
  /** Only orders in these states. */
  readonly stati?: readonly string[] | undefined
  /**
   * At most 1000 rows come back, also when more are asked for: 5000 becomes 1000, 20 stays 20.
   */
  readonly maxResults?: number | undefined
  readonly numOffset?: number | undefined
}

const { Nuovo, InLavorazione, PrenotazioneAperta } = vlStatoOrdine
export const IN_CORSO = [Nuovo, InLavorazione]
export const APERTI = [...IN_CORSO, PrenotazioneAperta]
const MOST_ROWS = 1000

export async function elencoOrdini(
  session: Session,
  { dataConsegna, numOrdine = '', stati, maxResults = MOST_ROWS, numOffset }: FiltroOrdini,
): Promise<Collection<Ordine>> {
  const ordine = source(tables.Ordine, 'O')
  const parte = source(tables.OrdineNegozio, 'P')
  const utente = source(accounts.Utente, 'U')
  const negozio = source(Negozio, 'N')
  const tipo = source(NegozioTipoConsegna, 'T')
  const { shop, agency, user } = session.visitor
  // The first match decides: a visitor with a shop sees that shop's orders, even if he also has an
  // agency or a user. Without any of the three, the user is compared with null, and in SQL
  // equality with null is true for no row.
  const scope: QueryToken = shop
    ? op('=', parte.IDNegozio, value(shop))
    : agency
      ? op('=', negozio.IDAgenzia, value(agency))
      : op('=', ordine.IDUtente, value(user ?? null))
  // The join yields one row for each shop's part. Distinct merges them only when the selected
  // columns agree: an order with two parts in the same state and with the same mail outcome gives
  // one row, with different states two. An order without a delivery type stays in the list, thanks
  // to joinIfThere.
  return loadSelected(
    session,
    Ordine,
    select({
      distinct: true,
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
        join(utente, utente.Codice, ordine.IDUtente),
        join(negozio, negozio.Codice, parte.IDNegozio),
        joinIfThere(tipo, tipo.Codice, ordine.IDNegozioTipoConsegna),
      ],
      where: [
        scope,
        op('=', ordine.IDApp, value(session.appAttiva?.Codice ?? null)),
        ...contiene(numOrdine, [ordine.Numero]),
        ...(dataConsegna ? [op('=', ordine.DataConsegna, value(dataConsegna))] : []),
        ...(stati ? [op('in', ordine.StatoAttuale, value(stati))] : []),
      ],
      order: [desc(ordine.Numero)],
      ...pagina(Math.min(maxResults, MOST_ROWS), numOffset),
    }),
  )
}
