// The store of the sample app, as if it were in another house: its database, its price list, and the configuration of the
// cloud connector that offers them.

import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type pg from 'pg'
import { overConnection } from '../host/databases'

export const SAMPLE_CONNECTOR = 'magazzino'
/** In the data folder. `npm start` makes it. */
export const CONNECTOR_KEY_FILE = 'connector-key'

const DATABASE = 'magazzino'
const STOCK = `create table if not exists articolo (nome varchar(50) primary key, scorta int);
insert into articolo values ('Farina', 120), ('Mozzarella', 34), ('Pomodori', 58) on conflict do nothing`
const PRICES = 'Articolo;Prezzo\nFarina;0,90\nMozzarella;6,50\nPomodori;1,20\n'

/** Gives the configuration's file. `dataFolder`: that of the running server, whose database server has the store's, too. */
export async function prepareStore(dataFolder: string, cloud: string): Promise<string> {
  const address = new URL(await readFile(join(dataFolder, 'database-url'), 'utf8'))
  await overConnection(address.href, (client) => client.query(`create database ${DATABASE}`)).catch(
    (error: pg.DatabaseError) => {
      if (error.code !== '42P04') throw error
    },
  )
  address.pathname = DATABASE
  await overConnection(address.href, (client) => client.query(STOCK))
  const folder = join(dataFolder, 'connector')
  await mkdir(join(folder, 'listini'), { recursive: true })
  await writeFile(join(folder, 'listini/oggi.csv'), PRICES)
  const file = join(folder, 'connector.json')
  const configuration = {
    name: SAMPLE_CONNECTOR,
    cloud,
    key: await readFile(join(dataFolder, CONNECTOR_KEY_FILE), 'utf8'),
    databases: { scorte: { kind: 'postgres', address: address.href } },
    folders: { listini: { path: 'listini', readOnly: true } },
  }
  await writeFile(file, JSON.stringify(configuration, null, 2), { mode: 0o600 })
  return file
}
