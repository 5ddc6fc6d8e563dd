// A disk that writes nothing more, or a second server that confirms nothing: a commit then has no end.

import pg from 'pg'
import { expect, test } from 'vitest'
import { startTemporaryPostgres } from '../../../tools/embeddedPostgres'
import { PostgresPools } from './pools'
import { postgresClass } from './postgres'

test('whoever waits for a lock waits for nobody’s disk, and whoever stores something does', async () => {
  const server = await startTemporaryPostgres()
  const pools = new PostgresPools()
  const sql = new pg.Client(server.url)
  await sql.connect()
  const confirmedBy = async (name: string): Promise<void> => {
    await sql.query(`alter system set synchronous_standby_names = '${name}'`)
    await sql.query('select pg_reload_conf()')
    await expect
      .poll(async () => (await sql.query('show synchronous_standby_names')).rows)
      .toEqual([{ synchronous_standby_names: name }])
  }
  try {
    await sql.query('create table number (last int)')
    await confirmedBy('nobody')
    let stored = 0
    const store = async (number: number): Promise<void> => {
      const database = new (postgresClass(pools))()
      database.setOptions(server.url)
      await database.transaction(async () => {
        await database.lock('numbers')
        await database.executeSQL(`insert into number values (${number})`, false)
      })
      stored++
    }
    const storing = [1, 2, 3].map(store)
    const numbers = async (): Promise<number> => (await sql.query('select from number')).rowCount!
    await expect.poll(numbers).toBe(3)
    expect(stored).toBe(0)
    await confirmedBy('')
    await Promise.all(storing)
  } finally {
    await pools.end()
    await sql.end()
    await server.stop()
  }
})
