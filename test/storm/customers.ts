// The customers of a storm, each with a card that pays.

import type pg from 'pg'
import { openStripe } from '../../runtime/connectors/stripe/stripe'
import { CARD_KEYS } from '../../tools/standIns/accounts'
import { addCustomers } from '../support/customers'
import { testCloud } from '../support/services'

export interface Customer {
  username: string
  /** The card's id at the card service. */
  carta: string
}

/**
 * Customers are made one after the other, and the result keeps the order of `addCustomers`.
 */
export async function addPayers(sql: pg.Client, count: number, stripeUrl: string): Promise<Customer[]> {
  const stripe = openStripe(testCloud({ stripeUrl, stripeKey: CARD_KEYS.secret }))
  const customers: Customer[] = []
  for (const username of await addCustomers(sql, count)) {
    const { id: customer } = await stripe.createCustomer({ description: username })
    // `pm_card_visa` is Stripe's shared test card. Attaching it gives an id for this customer, and
    // that id is the one to keep.
    const { id: carta } = await stripe.attachPaymentMethod('pm_card_visa', { customer })
    // The username leads to the customer's row by way of `IDCodice` in "Utente".
    await sql.query(
      `update "Cliente" set "StripeCustomerID" = $2 where "Codice" = (select "IDCodice" from "Utente" where "Username" = $1)`,
      [username, customer],
    )
    customers.push({ username, carta })
  }
  return customers
}
