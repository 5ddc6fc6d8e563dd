// Orders that shops of the invented town have to prepare, written straight into the database.

import type pg from 'pg'

/**
 * $1 is the shop, $2 the number of orders. The keys are made in `numbered`, because the parts of
 * one statement can't see the rows that the others insert. Thus order, shop's part and detail get
 * matching keys. Order 2, for example, is of 3 March 2026 at noon (+01): 2 pieces at 10 make 20,
 * and its part has the state 'N', while that of order 1 has 'C'.
 */
const PART = `with numbered as (
    select "Codice" "IDNegozio", n, gen_random_uuid() ordine, gen_random_uuid() parte
    from "Negozio", generate_series(1, $2::int) n where "Codice" = $1),
  placed as (insert into "Ordine" ("Codice", "IDApp", "IDUtente", "Numero", "DataOrdine", "Importo", "ImportoCoupon",
      "CostoConsegna", "Totale", "Regalo", "StatoAttuale", "CognomeDestinatario")
    select ordine, (select "IDApp" from "Utente" where "Username" = 'ada'), (select "Codice" from "Utente" where "Username" = 'ada'),
      n, timestamptz '2026-03-01 12:00+01' + n * interval '1 day', 10 * n, 0, 0, 10 * n, false, 'N', 'Rossi & Figli ' || n
    from numbered),
  parts as (insert into "OrdineNegozio" ("Codice", "IDOrdine", "IDNegozio", "Importo", "ImportoCoupon", "CostoConsegna",
      "Totale", "Stato")
    select parte, ordine, "IDNegozio", 10 * n, 0, 0, 10 * n, case when n % 2 = 0 then 'N' else 'C' end from numbered)
  insert into "OrdineDettaglio" ("Codice", "IDOrdine", "IDOrdineNegozio", "IDNegozio", "IDProdotto", "Quantita", "Prezzo",
      "Totale", "NomeProdotto", "Assemblato")
    select gen_random_uuid(), ordine, parte, "IDNegozio", gen_random_uuid(), n, 10, 10 * n, 'Focaccia', false from numbered`

/** The merchant's shop gets so many, numbered from 1. Every second is new. Another shop gets one. */
export async function placeOrders(sql: pg.Client, count: number): Promise<{ own: string; foreign: string }> {
  // True sorts above false, so the merchant's own shop comes first and some other shop second. The
  // destructuring below relies on that.
  const { rows } = await sql.query<{ Codice: string; own: boolean }>(
    `select n."Codice", n."Codice" = e."IDNegozio" own from "Negozio" n, "Esercente" e join "Utente" u on u."IDCodice" = e."Codice"
     where u."Username" = 'gino' order by own desc limit 2`,
  )
  const [own, foreign] = rows.map(({ Codice }) => Codice) as [string, string]
  await sql.query(PART, [own, count])
  // Its single order has n = 1, so its part gets the state 'C'.
  await sql.query(PART, [foreign, 1])
  return { own, foreign }
}
