// Customers of the invented town, as many as are wanted, each with a card that pays.

import type pg from 'pg'
import { openStripe } from '../../server/connectors/stripe/stripe'
import { CARD_KEYS } from '../../tools/standIns/accounts'
import { testCloud } from '../support/services'

export interface Customer {
  username: string
  /** As the card service calls it. */
  carta: string
}

/** They live where Ada lives, and have her password. */
export async function addCustomers(sql: pg.Client, count: number, stripeUrl: string): Promise<Customer[]> {
  const stripe = openStripe(testCloud({ stripeUrl, stripeKey: CARD_KEYS.secret }))
  const profile = await columnsOf(sql, 'Cliente', ['Codice', 'StripeCustomerID'])
  const login = await columnsOf(sql, 'Utente', ['Codice', 'IDCodice', 'Username', 'Email'])
  return Promise.all(
    Array.from({ length: count }, async (_, i) => {
      const username = `cliente${i}`
      const { id: customer } = await stripe.createCustomer({ description: username })
      const { id: carta } = await stripe.attachPaymentMethod('pm_card_visa', { customer })
      await sql.query(
        `with ada as (select * from "Utente" where "Username" = 'ada'),
              profile as (insert into "Cliente" ("Codice", "StripeCustomerID", ${profile})
                select gen_random_uuid(), $2, ${profile} from "Cliente" where "Codice" = (select "IDCodice" from ada)
                returning "Codice")
         insert into "Utente" ("Codice", "IDCodice", "Username", "Email", ${login})
           select gen_random_uuid(), profile."Codice", $1::text, $1::text || '@borgochiaro.test', ${login} from ada, profile`,
        [username, customer],
      )
      return { username, carta }
    }),
  )
}

async function columnsOf(sql: pg.Client, table: string, without: readonly string[]): Promise<string> {
  const { rows } = await sql.query<{ columns: string }>(
    `select string_agg(quote_ident(column_name), ', ') columns from information_schema.columns
      where table_name = $1 and column_name <> all($2)`,
    [table, without],
  )
  return rows[0]!.columns
}
