// A disk that writes nothing more, or a second server that confirms nothing: a commit then has no end.

import pg from 'pg'
import { expect, test } from 'vitest'
import { startTemporaryPostgres } from '../../../tools/database/embeddedPostgres'
import { PostgresPools } from './pools'
import { postgresClass } from './postgres'

test('whoever waits for a lock waits for nobody’s disk, and whoever stores something or acts on it does', async () => {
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
    let ended = 0
    const run = async (statement: string): Promise<void> => {
      const database = new (postgresClass(pools))()
      database.setOptions(server.url)
      await database.transaction(async () => {
        await database.lock('numbers')
        await database.executeSQL(statement, false)
      })
      ended++
    }
    const storing = [1, 2, 3].map((number) => run(`insert into number values (${number})`))
    const numbers = async (): Promise<number> => (await sql.query('select from number')).rowCount!
    await expect.poll(numbers).toBe(3)
    const reading = run('select from number')
    const waiting = `select from pg_stat_activity where wait_event = 'SyncRep'`
    await expect.poll(async () => (await sql.query(waiting)).rowCount).toBe(4)
    expect(ended).toBe(0)
    await confirmedBy('')
    await Promise.all([...storing, reading])
  } finally {
    await pools.end()
    await sql.end()
    await server.stop()
  }
})
