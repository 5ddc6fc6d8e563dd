// The invented town with its 45 shops and their products. Newcomers can order something in it, and tests and benchmarks
// need data. It is always the same, except for periods, which depend on the present day.

import { join } from 'node:path'
import pg from 'pg'
import { addPeople } from './people'
import type { Passwords } from './people'
import { Pictures } from './pictures'
import { addPromotions } from './promotions'
import { Rows } from './rows'
import { addShops } from './shopRows'
import { addTenant, TENANT } from './tenant'

export interface TownOptions {
  passwords: Passwords
  /** The setting CIPHER_KEY, with which passwords are stored. */
  cipherKey: string
  /** The folder of the app's uploaded files. Without it the town has no pictures. */
  filesFolder?: string
  now?: Date
}

/** Fills a new database. When there is a tenant already it changes nothing and gives false. */
export async function fillTown(databaseUrl: string, options: TownOptions): Promise<boolean> {
  const client = new pg.Client(databaseUrl)
  await client.connect()
  try {
    if ((await client.query('select 1 from "App" limit 1')).rowCount) return false
    const { rows, pictures } = await buildTown(options)
    if (options.filesFolder) await pictures.write(join(options.filesFolder, 'filesApp', TENANT))
    await client.query('begin')
    await rows.insert(client)
    await client.query('commit')
    await client.query('analyze')
    return true
  } finally {
    await client.end()
  }
}

export async function buildTown({ passwords, cipherKey, now = new Date() }: TownOptions): Promise<{
  rows: Rows
  pictures: Pictures
}> {
  const [rows, pictures] = [new Rows(), new Pictures()]
  addTenant(rows, pictures)
  addShops(rows, pictures, now)
  const customer = await addPeople(rows, passwords, cipherKey, now)
  addPromotions(rows, pictures, now, customer)
  return { rows, pictures }
}
