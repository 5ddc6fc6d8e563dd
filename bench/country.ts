// A whole country of towns in one database. Each is a copy of the invented town, with customers who have ordered for
// three years. The statements write whole tables at once, so a million orders take some minutes.
//
// `DATABASE_URL=… npx tsx bench/country.ts 1000 1000` fills an empty database with a thousand towns of a thousand orders.

import { resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import pg from 'pg'
import { installTown } from '../test/support/borgochiaro'
import { addCustomers } from '../test/support/customers'
import { addTowns } from '../test/support/moreTowns'

const CUSTOMERS = 50
/** The diary keeps its entries for so long. */
const DIARY_DAYS = 90

export interface Country {
  readonly towns: number
  /** The orders of each town. */
  readonly orders: number
}

/** Fills an empty database. The invented town is one of the towns, and the same in every country. */
export async function fillCountry(url: string, { towns, orders }: Country): Promise<void> {
  await installTown(url)
  const sql = new pg.Client(url)
  await sql.connect()
  try {
    await addCustomers(sql, CUSTOMERS)
    await addTowns(
      sql,
      Array.from({ length: towns - 1 }, (_value, i) => ({
        tenant: `town${i + 1}`,
        launcher: `town${i + 1}`,
      })),
    )
    await addPastOrders(sql, orders)
    await sql.query('vacuum analyze')
  } finally {
    await sql.end()
  }
}

/** Orders of all towns that have been delivered, evenly over three years. */
async function addPastOrders(sql: pg.Client, count: number): Promise<void> {
  await sql.query('set session_replication_role = replica')
  await sql.query(
    `create temp table past as
       with customer as (select "IDApp" town, array_agg("Codice" order by "Username") "all" from "Utente" where "Ruolo" = 1 group by 1),
            shop as (select "IDApp" town, array_agg("Codice" order by "Nome") "all" from "Negozio" group by 1)
       select n, town, gen_random_uuid() "key", gen_random_uuid() part,
              now() - interval '1 day' - (${count} - n) * (interval '3 years' / ${count}) "at",
              customer."all"[1 + n % cardinality(customer."all")] customer, shop."all"[1 + n * 7 % cardinality(shop."all")] shop
         from generate_series(1, ${count}) n, customer join shop using (town) order by n`,
  )
  await sql.query(
    `insert into "Ordine" ("Codice", "IDApp", "IDUtente", "Numero", "DataOrdine", "DataConsegna", "Importo", "ImportoCoupon",
                           "CostoConsegna", "Totale", "Regalo", "StatoAttuale", "IndirizzoGeo", "NomeDestinatario",
                           "CognomeDestinatario", "EsitoPagBool", "EsitoMail")
       select "key", town, customer, to_char("at", 'YY') || lpad(n::text, 6, '0'), "at", "at"::date, 20, 0, 2.5, 22.5, false,
              'C', 'Via Mazzini 21, 00010, Borgochiaro (BC)', 'Ada', 'Neri', true, 'ok' from past`,
  )
  await sql.query(
    `insert into "OrdineNegozio" ("Codice", "IDOrdine", "IDNegozio", "Importo", "ImportoCoupon", "CostoConsegna", "Totale", "Stato",
                                  "EsitoMail", "Prenotazione")
       select part, "key", shop, 20, 0, 2.5, 22.5, 'C', 'ok', false from past`,
  )
  await sql.query(
    `insert into "OrdineDettaglio" ("Codice", "IDOrdine", "IDOrdineNegozio", "IDNegozio", "IDProdotto", "Quantita", "Prezzo", "Totale",
                                    "NomeProdotto", "Assemblato")
       select gen_random_uuid(), "key", part, shop, gen_random_uuid(), 1, 10, 10, 'Prodotto', false
         from past, generate_series(1, 2 + n % 2)`,
  )
  await sql.query(
    `insert into "StoricoStatoOrdine" ("Codice", "IDOrdineNegozio", "Stato", "DataOra")
       select gen_random_uuid(), part, state, "at" + step * interval '20 minutes'
         from past, unnest(array['N', 'L', 'C']) with ordinality s (state, step)`,
  )
  await sql.query(
    `insert into "PuntoOrdine" ("Codice", "Tipo", "DataOrdine", "IDOrdine", "IDUtente", "Punti")
       select gen_random_uuid(), 'PU', "at", "key", customer, 2 from past`,
  )
  await sql.query(
    `insert into "LogTable" ("Codice", "DataCreazione", "Tipo", "Oggetto", "Descrizione")
       select gen_random_uuid(), "at", 3, 'inviaOrdine()', repeat('an order of the town ', 40) from past
        where "at" > now() - interval '${DIARY_DAYS} days'`,
  )
  await sql.query('drop table past')
  await sql.query('set session_replication_role = origin')
}

if (resolve(process.argv[1] ?? '') === fileURLToPath(import.meta.url)) {
  const [towns = 10, orders = 1000] = process.argv.slice(2).map(Number)
  await fillCountry(process.env.DATABASE_URL!, { towns, orders })
}
