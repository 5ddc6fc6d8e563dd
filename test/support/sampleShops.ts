// The invented shops of the sample app in its own database, and somebody who can sign in there.

import { setTimeout as delay } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import pg from 'pg'
import { furtherDatabases } from '../../host/databases'
import { TOWN } from '../app/data/firstShops.cloud'
import { hashOf } from '../app/data/signIn.cloud'
import { bottega } from '../app/data/tables'
import { PATIENCE } from './patience'

const PAUSE = 100

export const ADA = { login: 'ada', password: 'Ada-1234' }

/** `databaseUrl`: that of the server. Resolves once the shops are there. */
export async function openSampleDatabase(databaseUrl: string): Promise<pg.Client> {
  const end = Date.now() + PATIENCE
  for (;;) {
    const sql = new pg.Client(furtherDatabases(databaseUrl) + bottega.name)
    try {
      await sql.connect()
      if ((await sql.query('select from shop')).rowCount === 0) throw new Error('There are no shops')
      const person = [ADA.login, await hashOf(ADA.password), TOWN]
      await sql.query('insert into person (login, password, town) values ($1, $2, $3)', person)
      return sql
    } catch (error) {
      await sql.end()
      // The app hasn't made them yet.
      if (Date.now() > end) throw error
      await delay(PAUSE)
    }
  }
}

/** Signs Ada in, on one of the sample's screens. */
export async function logIn(page: Page): Promise<void> {
  await page.getByTitle('Nome utente').fill(ADA.login)
  await page.getByTitle('Parola segreta').fill(ADA.password)
  await page.getByRole('button', { name: 'Entra', exact: true }).click()
  await page.getByText('Benvenuto!').waitFor()
}
