// Customers of the invented town with their phones. They fill carts and choose as in the checkout.

import type pg from 'pg'
import { generateUID36 } from '../../common/ids'
import { inTown } from '../../app/library/dates'
import { vlRuolo } from '../../app/valueLists/app'
import { Utente } from '../../app/data/accounts/utente'
import { Carrello } from '../../app/data/orders/cart/carrello'
import { priceLine } from '../../app/data/orders/cart/cartLines'
import { readOrderChoices } from '../../app/data/orders/checkout/orderRequest'
import type { OrderRequest, OrderChoices } from '../../app/data/orders/checkout/orderRequest'
import { Ordine } from '../../app/data/orders/ordine'
import type { Session } from '../../runtime'
import type { AppCloud } from './appCloud'
import { PASSWORDS } from './borgochiaro'
import type { PhoneAndCloud } from './phoneAndCloud'

/**
 * Plays the customer's part from signing in to the order request. `signIn` comes first, because it
 * sets `phone.utente`, from which `newLine` takes the owner of a cart line. Products from
 * `findProducts` go into the cart with `addLine`, `choose` finds a delivery that the shop offers,
 * and `request` joins the choices with the cart as it is at that moment. `addCustomers` provides
 * further users for tests that need many phones.
 */
export interface Product {
  Codice: string
  IDNegozio: string
  Prezzo: number
}

export const TOWN_LAUNCHER = 'borgochiaro'

/** The phone of a customer, or of the town's merchant, signed in. */
export async function signIn(
  cloud: AppCloud,
  name = 'ada',
  launcher = TOWN_LAUNCHER,
): Promise<PhoneAndCloud> {
  const link = await cloud.connect({ launcher })
  const { phone } = link
  // Each name but `gino` signs in as a customer with Ada's password, which is also what the users
  // from `addCustomers` have.
  const isMerchant = name === 'gino'
  const { EsitoBool, Testo } = await Utente.accedi(
    phone,
    name,
    isMerchant ? PASSWORDS.gino : PASSWORDS.ada,
    isMerchant ? vlRuolo.Esercente : vlRuolo.Cliente,
  )
  // A refused sign-in comes back as a result with a text. Thrown here, it stops the test with the
  // reason.
  if (!EsitoBool) throw new Error(Testo)
  phone.utente = [...(await Utente.loadCollection(phone, {}))][0]!
  return link
}

/** Adds customers who live at Ada's address and have her password. Gives their user names. */
export async function addCustomers(sql: pg.Client, count: number): Promise<string[]> {
  // All columns but the named ones are copied from Ada's rows. The named ones must differ for each
  // customer or link the two tables, so the statement below sets them itself.
  const profile = await columnsOf(sql, 'Cliente', ['Codice'])
  const login = await columnsOf(sql, 'Utente', ['Codice', 'IDCodice', 'Username', 'Email'])
  const { rows } = await sql.query<{ name: string }>(
    `with ada as (select * from "Utente" where "Username" = 'ada'),
          person as materialized (select 'cliente' || n "name", gen_random_uuid() "key" from generate_series(1, $1) n),
          profile as (insert into "Cliente" ("Codice", ${profile})
            select "key", ${profile} from person, "Cliente" where "Codice" = (select "IDCodice" from ada))
     insert into "Utente" ("Codice", "IDCodice", "Username", "Email", ${login})
       select gen_random_uuid(), "key", "name", "name" || '@borgochiaro.test', ${login} from ada, person
       returning "Username" "name"`,
    [count],
  )
  return rows.map(({ name }) => name)
}

/**
 * Lists a table's columns for use inside an SQL text. `quote_ident` is needed because names with
 * capitals lose them when unquoted. Reading them from the catalogue keeps the copy complete when a
 * table gains a column.
 */
async function columnsOf(sql: pg.Client, table: string, without: readonly string[]): Promise<string> {
  const { rows } = await sql.query<{ columns: string }>(
    `select string_agg(quote_ident(column_name), ', ') columns from information_schema.columns
      where table_name = $1 and column_name <> all($2)`,
    [table, without],
  )
  // An aggregate without grouping gives exactly one row, even if no column matches.
  return rows[0]!.columns
}

/** Products without options from a pizzeria that delivers from ten euro on, the cheapest first. */
export async function findProducts({ sql }: AppCloud): Promise<Product[]> {
  // The cast to float matters because `pg` hands over `numeric` values as strings. At 5 euro or
  // more apiece, two of any product reach the ten from which the shop delivers. `order by 3` means
  // the price.
  const { rows } = await sql.query<Product>(
    `select p."Codice", p."IDNegozio", p."Prezzo"::float from "Prodotto" p join "Negozio" n on n."Codice" = p."IDNegozio"
      where n."Nome" = 'Da Gino' and not "Assemblato" and p."Attivo" and p."Prezzo" >= 5 order by 3`,
  )
  return rows
}

/** Adds a product to the phone's cart as its screen does. The price may be anything. */
export async function addLine(
  phone: Session,
  IDProdotto: string,
  values: Partial<Carrello> = {},
): Promise<Carrello> {
  const riga = newLine(phone, IDProdotto, values)
  // `save` returns a false value when the line is refused, and the line itself then holds the
  // errors.
  if (!(await riga.save())) throw new Error(riga.getDocErrors())
  return riga
}

/**
 * Builds a line without saving it, so that a test can alter it first. The phone must be signed in.
 */
export function newLine(
  phone: Session,
  IDProdotto: string,
  { Quantita = 1, ...others }: Partial<Carrello> = {},
): Carrello {
  const riga = new Carrello(phone)
  riga.inserted = true
  const { Codice, IDApp } = phone.utente!
  Object.assign(riga, { IDApp, Tipo: 2, IDUtente: Codice, IDProdotto, IDNegozio: IDProdotto })
  // `others` comes last and so wins over the defaults here and in the line above. `priceLine` has
  // to follow, since it works on the values assigned by then.
  Object.assign(riga, { Quantita, Prezzo: 0.01, Assemblato: false, ...others })
  priceLine(riga)
  return riga
}

/** The choices for a delivery to the main square, in the first time band of the next day with deliveries. */
export async function choose(
  sql: pg.Client | pg.Pool,
  shop: string,
  {
    TipoConsegna = 1,
    carta = false,
    ...others
  }: Partial<OrderChoices> & { TipoConsegna?: number; carta?: boolean } = {},
): Promise<OrderChoices> {
  // Sorts by the days from tomorrow to the band's weekday, counted round the week. If tomorrow is
  // day 5, a band on day 5 gets 0 and one on day 1 gets (1 - 5 + 7) % 7 = 3. Adding 7 avoids
  // negative remainders, which would sort first.
  const { rows } = await sql.query<Record<string, string>>(
    `select t."Codice" "IDNegozioTipoConsegna", o."IDFasciaOraria", o."Giorno"::int::text "Weekday",
            (select "Codice" from "ModalitaPagamento" m where m."IDApp" = n."IDApp" and m."Carta" = $3 limit 1) "IDMetodoPagamento"
       from "NegozioTipoConsegna" t join "OrarioConsegnaNegozio" o on o."IDNegozio" = t."IDNegozio"
       join "Negozio" n on n."Codice" = t."IDNegozio"
      where t."IDNegozio" = $1 and t."TipoConsegna" = $2
      order by (o."Giorno"::int - $4 + 7) % 7 limit 1`,
    [shop, TipoConsegna, carta, inTown().add(1, 'day').day()],
  )
  // The shop must offer this kind of delivery and have opening bands. Otherwise there is no row,
  // and reading its weekday below throws.
  const found = rows[0]!
  const tomorrow = inTown().add(1, 'day')
  // The same sum as in the query, now to turn the weekday into a date: 3 means three days after
  // tomorrow.
  const days = (Number(found.Weekday) - tomorrow.day() + 7) % 7
  return readOrderChoices({
    ...found,
    Giorno: tomorrow.add(days, 'days').format('YYYY-MM-DD'),
    IndirizzoGeo: 'Piazza del Mercato 1, 00010, Borgochiaro (BC)',
    Indirizzo: 'Piazza del Mercato',
    Civico: '1',
    Cap: '00010',
    Citta: 'Borgochiaro',
    PV: 'BC',
    Latitudine: 44.5,
    Longitudine: 10.5,
    ...others,
  })
}

/** The request that the phone sends for its present cart. */
export async function request(
  phone: Session,
  scelte: OrderChoices,
  others: Partial<OrderRequest> = {},
): Promise<OrderRequest> {
  // The total is worked out for the same choices that go into the request. Adding to the cart
  // after this makes the request out of date.
  const [{ Totale }, righe] = await Promise.all([
    Ordine.calcolaTotali(phone, scelte),
    Carrello.loadCollection(phone, {}),
  ])
  // Each request gets a new `Codice`. To send one twice, pass the same `Codice` in `others`, which
  // can also replace the total or the lines. Lines carry just their key and quantity, not their
  // prices.
  return {
    Codice: generateUID36(),
    scelte,
    Totale,
    righe: Array.from(righe, ({ Codice, Quantita }) => ({ Codice: Codice!, Quantita: Quantita! })),
    ...others,
  }
}
