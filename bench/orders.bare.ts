// The yardstick for orders: the same rows by the same rules, written with `pg` alone.

import { randomUUID } from 'node:crypto'
import type pg from 'pg'
import { calculateAmounts, earnedPoints } from '../app/data/orders/checkout/amounts'
import type { OrderChoices } from '../app/data/orders/checkout/orderRequest'
import type { CouponData } from '../app/data/promotions/couponRules'
import { checkCoupon } from '../app/data/promotions/couponRules'
import type { AmountTier } from '../app/data/shops/deliveryCost'
import { toCents } from '../app/library/money'

/**
 * Reads a customer's cart, profile, delivery tariff and coupon, works out the amounts with the
 * app's own functions and writes the order in one transaction. The reads run before `begin`. After
 * it, the cart lines go and the order, its shop part, its first status, its details and its points
 * are inserted. The final number comes last, under a lock that lasts until the commit. Keys are
 * made here, so the rows can refer to each other without reading anything back.
 */
export interface BareCustomer {
  IDUtente: string
  IDApp: string
  scelte: OrderChoices
}

interface Line {
  Codice: string
  IDNegozio: string
  IDProdotto: string
  Quantita: number
  Prezzo: string
  Totale: string
  NomeProdotto: string
  Assemblato: boolean
}

interface Profile {
  Nome: string
  Cognome: string
  Telefono: string
  FidelitySoglia: string
}

interface StoredCoupon extends CouponData {
  Codice: string
}

/** Gives the number. */
export async function placeBareOrder(
  pool: pg.Pool,
  { IDUtente, IDApp, scelte }: BareCustomer,
): Promise<string> {
  // Transaction and lock belong to one connection, so a single client runs every statement.
  // `pool.query` could take a different connection for each call.
  const client = await pool.connect()
  const query = async <Row extends object>(text: string, ...values: unknown[]): Promise<Row[]> =>
    (await client.query<Row>(text, values)).rows
  // Column names and placeholders come from the row's keys: `{ Codice, Stato }` gives
  // `("Codice","Stato") values ($1,$2)`. Keys and values of an object have the same order, so each
  // value meets its column.
  const insert = (table: string, row: object): Promise<unknown> => {
    const names = Object.keys(row).map((name) => `"${name}"`)
    const places = names.map((_, i) => `$${i + 1}`)
    return query(
      `insert into "${table}" (${names.join()}) values (${places.join()})`,
      ...(Object.values(row) as unknown[]),
    )
  }
  try {
    const righe = await query<Line>(
      `select c.* from "Carrello" c join "Prodotto" p on p."Codice" = c."IDProdotto" and p."Attivo"
        where c."IDUtente" = $1 and c."IDApp" = $2`,
      IDUtente,
      IDApp,
    )
    // The first line's shop stands for the whole order. An empty cart throws here, before anything
    // is written.
    const { IDNegozio } = righe[0]!
    const [chi] = await query<Profile>(
      `select a."FidelitySoglia", k."Nome", k."Cognome", k."Telefono" from "App" a, "Utente" u
         join "Cliente" k on k."Codice" = u."IDCodice" where a."Codice" = $1 and u."Codice" = $2`,
      IDApp,
      IDUtente,
    )
    const [tipo] = await query<{ CostoFisso: number }>(
      'select * from "NegozioTipoConsegna" where "Codice" = $1',
      scelte.IDNegozioTipoConsegna,
    )
    const scaglioni = await query<AmountTier>(
      'select * from "Scaglione" where "IDNegozioTipoConsegna" = $1',
      scelte.IDNegozioTipoConsegna,
    )
    const [coupon] = await query<StoredCoupon>(
      'select * from "Coupon" where "CodeCoupon" = $1 and "IDNegozio" = $2',
      scelte.CodCoupon,
      IDNegozio,
    )
    // Totals arrive as strings and are added in cents. `importi` divides by 100 again for the
    // columns.
    const totali = righe.map(({ Totale }) => toCents(Number(Totale)))
    const use = { code: scelte.CodCoupon, user: IDUtente, subTotal: totali.reduce((a, b) => a + b, 0) }
    // Past this check the code relies on a coupon being there, hence `coupon!` below.
    if (!checkCoupon(coupon, use).EsitoBool) throw new Error('No coupon')
    const { subTotal, discount, delivery, total } = calculateAmounts({
      lines: totali,
      coupon,
      tariff: { kind: tipo ?? null, amountTiers: scaglioni, distanceTiers: [] },
      metres: 0,
    })
    const [ordine, parte, now] = [randomUUID(), randomUUID(), new Date()]
    const importi = {
      IDCoupon: coupon!.Codice,
      Importo: subTotal / 100,
      ImportoCoupon: discount / 100,
      CostoConsegna: delivery / 100,
      Totale: total / 100,
    }

    await query('begin')
    // Deletes the lines that were read, by key, so a line added to the cart in the meantime stays.
    await query(
      'delete from "Carrello" where "Codice" = any($1)',
      righe.map(({ Codice }) => Codice),
    )
    // `Numero` is '0' only until the update below. Inside the transaction nobody else sees that
    // value.
    await insert('Ordine', {
      Codice: ordine,
      IDApp,
      IDUtente,
      Numero: '0',
      DataOrdine: now,
      DataConsegna: scelte.Giorno,
      IDMetdotoPagamento: scelte.IDMetodoPagamento,
      IDFasciaOraria: scelte.IDFasciaOraria,
      IDNegozioTipoConsegna: scelte.IDNegozioTipoConsegna,
      NomeDestinatario: chi!.Nome,
      CognomeDestinatario: chi!.Cognome,
      Telefono: chi!.Telefono,
      IndirizzoGeo: scelte.IndirizzoGeo,
      IndirizzoDest: scelte.Indirizzo,
      StatoAttuale: 'N',
      EsitoPagBool: true,
      Regalo: false,
      Fattura: false,
      ...importi,
    })
    await insert('OrdineNegozio', {
      Codice: parte,
      IDOrdine: ordine,
      IDNegozio,
      Stato: 'N',
      Prenotazione: false,
      ...importi,
    })
    await insert('StoricoStatoOrdine', {
      Codice: randomUUID(),
      IDOrdineNegozio: parte,
      Stato: 'N',
      DataOra: now,
    })
    for (const { IDProdotto, Quantita, Prezzo, Totale, NomeProdotto, Assemblato } of righe)
      await insert('OrdineDettaglio', {
        Codice: randomUUID(),
        IDOrdine: ordine,
        IDOrdineNegozio: parte,
        IDNegozio,
        IDProdotto,
        Quantita,
        Prezzo,
        Totale,
        NomeProdotto,
        Assemblato,
      })
    // Points are earned on the subtotal, not on the total with discount and delivery.
    await insert('PuntoOrdine', {
      Codice: randomUUID(),
      Tipo: 'PU',
      DataOrdine: now,
      IDOrdine: ordine,
      IDUtente,
      Punti: earnedPoints(subTotal, Number(chi!.FidelitySoglia)),
    })
    // Orders of one app take their numbers one after the other, or two could read the same
    // maximum. Commit or rollback frees the lock.
    await query('select pg_advisory_xact_lock(hashtext($1))', IDApp)
    // In 2031 `$3` is '31': without earlier orders the number is 31000000 + 1 = 31000001, then
    // 31000002. This order's own '0' doesn't match the pattern.
    const [numbered] = await query<{ Numero: string }>(
      `update "Ordine" set "Numero" = (select coalesce(max("Numero"), $3 || '000000')::int + 1 from "Ordine"
                                        where "IDApp" = $2 and "Numero" like $3 || '%')
        where "Codice" = $1 returning "Numero"`,
      ordine,
      IDApp,
      String(now.getFullYear() % 100),
    )
    await query('commit')
    return numbered!.Numero
  } catch (error) {
    // Also brings the deleted cart lines back. If a read failed before `begin`, PostgreSQL merely
    // warns that there is no transaction.
    await client.query('rollback')
    throw error
  } finally {
    client.release()
  }
}
