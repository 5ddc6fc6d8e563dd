// Lists for the back office, with a search and with pages: the people and the news of an app. Visitors can't call them.

import { sameKey } from '../../../common/ids'
import { asc, desc, op, source, value } from '../../../runtime'
import type {
  Collection,
  Document,
  DocumentClass,
  QueryToken,
  Session,
  Source,
  TableDefinition,
} from '../../../runtime'
import * as accounts from '../../tables/accountTables'
import { Negozio } from '../../tables/shopTables'
import { Agenzia } from '../../tables/tenantTables'
import { Cliente } from '../accounts/cliente'
import { Esercente } from '../accounts/esercente'
import { GestoreApp } from '../accounts/gestoreApp'
import { SubAgente } from '../accounts/subAgente'
import { Utente } from '../accounts/utente'
import type { ViewQuery } from '../base/languageView'
import { Carrello } from '../orders/cart/carrello'
import { VBanner } from '../promotions/banner'
import { VNews } from '../promotions/news'
import { VNotifica } from '../promotions/notifica'
import { VOfferta } from '../promotions/offerta'
import { containing, loadSelected, narrowed, pageOf } from '../base/queries'

/**
 * The shape that listPeople and listContents both return. The app is not a parameter, because
 * ofTheApp reads it from the session.
 */
type ListOperation<D extends Document> = (
  session: Session,
  maxResults?: number,
  numOffset?: number,
  testo?: string,
) => Promise<Collection<D>>

/**
 * Function declarations are hoisted, so these constants can call listPeople and listContents above
 * their definitions while the module loads. Queries are built only when a returned operation is
 * called.
 */
export const getCollCliente = listPeople(Cliente, accounts.Cliente)
/**
 * The third argument adds a condition on the shop's key, so a merchant without an existing shop
 * drops out of the list.
 */
export const getCollEsercente = listPeople(Esercente, accounts.Esercente, Negozio)
export const getCollGestore = listPeople(GestoreApp, accounts.GestoreApp)
export const getCollSubAgenti = listPeople(SubAgente, accounts.SubAgente, Agenzia)

export const getCollNews = listContents(
  VNews,
  ({ Titolo, Sottotitolo, Descrizione }) => [Titolo, Sottotitolo, Descrizione],
  ({ DataInizio }) => [DataInizio],
)
export const getCollOfferte = listContents(
  VOfferta,
  ({ Titolo }) => [Titolo],
  ({ DataInizio }) => [DataInizio],
)
/**
 * Two columns give the order here: messages of the same day are sorted by their time, latest
 * first.
 */
export const getCollNotifiche = listContents(
  VNotifica,
  ({ Titolo, Descrizione }) => [Titolo, Descrizione],
  ({ DataInvio, OraInvio }) => [DataInvio, OraInvio],
)
export const getCollBanner = listContents(
  VBanner,
  ({ Titolo }) => [Titolo],
  ({ DataInizio }) => [DataInizio],
)

/** The stored carts of an app, each line with its customer. Nothing is said of guests. */
export async function getCollCarrello(
  session: Session,
  maxResults?: number,
  numOffset?: number,
): Promise<Collection<Carrello>> {
  // Codice settles ties between equal creation dates. Without it, a cart could turn up on two
  // pages or on none.
  const lines = await Carrello.loadCollection(
    session,
    { IDApp: session.appAttiva?.Codice ?? null },
    { orderBy: 'DataCreazione desc, Codice', maxRows: maxResults, offset: numOffset },
  )
  // Drops nulls and repeats before the next load: 'a', null, 'a', 'b' becomes 'a', 'b'.
  const keysOf = (keys: Iterable<string | null>): string[] => [
    ...new Set([...keys].filter((key) => key !== null)),
  ]
  // The customer is two steps away: a line's IDUtente leads to the user, and the user's IDCodice
  // to the person. Loading each step for all lines at once avoids a load per line.
  const users = await Utente.loadCollection(session, {
    Codice: keysOf(Array.from(lines, (line) => line.IDUtente)),
  })
  const people = await Cliente.loadCollection(session, {
    Codice: keysOf(Array.from(users, (user) => user.IDCodice)),
  })
  for (const line of lines) {
    const user = [...users].find(({ Codice }) => sameKey(Codice, line.IDUtente))
    if (!user) continue
    const person = [...people].find(({ Codice }) => sameKey(Codice, user.IDCodice))
    line.assignValue('UsernameUte', user.Username)
    line.assignValue('EmailUte', user.Email)
    // A user without a customer profile still leaves username and email on the line, but no name
    // or phone.
    if (!person) continue
    line.assignValue('CognomeNomeUte', `${person.Cognome} ${person.Nome}`)
    // An empty phone becomes '-' too, not just a null one.
    line.assignValue('TelefonoUte', person.Telefono || '-')
  }
  return lines
}

/** `datore`: leaves out people whose employer no longer exists. */
function listPeople<D extends Document>(
  Profilo: DocumentClass<D>,
  table: TableDefinition,
  datore?: TableDefinition,
): ListOperation<D> {
  return (session, maxResults, numOffset, testo = '') => {
    // The queries of the profiles use this name for their table.
    const { Nome, Cognome, Codice }: Source = source(table, 'P')
    // Like 'P', the names 'U' and 'E' must match those in the profile's own query, since the
    // conditions are added to that query.
    const { IDApp, Email, Username } = source(accounts.Utente, 'U')
    // Without datore, employer stays undefined and the condition on it is left out below.
    const { Codice: employer }: Partial<Source> = datore ? source(datore, 'E') : {}
    return loadSelected(
      session,
      Profilo,
      narrowed(Profilo.schema.definition.query!(), {
        where: [
          ofTheApp(session, IDApp),
          ...(employer ? [op('is not null', employer)] : []),
          ...containing(testo, [Nome!, Cognome!, Email, Username]),
        ],
        order: [asc(Cognome!), asc(Nome!), asc(Codice!)],
        ...pageOf(maxResults, numOffset),
      }),
    )
  }
}

/**
 * Describes the class itself, not its instances: viewQuery is static, and prototype ties the class
 * to its document type D.
 */
interface ContentView<D extends Document, M extends TableDefinition, T extends TableDefinition> {
  viewQuery(): ViewQuery<M, T>
  readonly prototype: D
}

/** The newest come first. */
function listContents<D extends Document, M extends TableDefinition, T extends TableDefinition>(
  View: DocumentClass<D> & ContentView<D, M, T>,
  searched: (text: Source<T>) => readonly QueryToken[],
  dates: (master: Source<M>) => readonly QueryToken[],
): ListOperation<D> {
  return (session, maxResults, numOffset, testo = '') => {
    // The columns for search and order must come from these same sources, which belong to the
    // query being narrowed.
    const { master, text, query } = View.viewQuery()
    // Widened to a plain Source because M can be any table. The master of each listed view
    // therefore has to have IDApp and Codice.
    const { IDApp, Codice }: Source = master
    return loadSelected(
      session,
      View,
      narrowed(query, {
        where: [ofTheApp(session, IDApp!), ...containing(testo, searched(text))],
        order: [...dates(master).map(desc), asc(Codice!)],
        ...pageOf(maxResults, numOffset),
      }),
    )
  }
}

function ofTheApp({ appAttiva }: Session, IDApp: QueryToken): QueryToken {
  return op('=', IDApp, value(appAttiva?.Codice))
}
