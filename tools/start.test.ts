/*
 * Tries the checks and the installation that stand between a start and its database, each test on
 * a Postgres database of its own. Two tests call the functions directly, the other runs
 * `tools/start.ts` as a process and reads how it ended. A separate `pg` client prepares the tables
 * or looks at what is left of them.
 */
import { execFile } from 'node:child_process'
import { tmpdir } from 'node:os'
import { promisify } from 'node:util'
import pg from 'pg'
import { expect, test } from 'vitest'
import { mustHaveRoom } from '../host/databases'
import { PATIENCE } from '../test/support/patience'
import { createTestDatabase } from '../test/support/postgres'
import { checkLauncher } from '../app/served/checkLauncher'
import { definition } from '../app/tables/definition'
import { installDatabase } from './database/installDatabase'

test('settings that the database does not fit are refused before another version has ended', async () => {
  const database = await createTestDatabase()
  const client = new pg.Client(database.url)
  await client.connect()
  await client.query(`create table "App" ("IDLauncher" text)`)
  await checkLauncher(database.url, 'valdoro')
  // The check has just passed with an empty table. A row with null beside the matching one must
  // not make it fail either.
  await client.query(`insert into "App" values ('valdoro'), (null)`)
  await client.end()
  await checkLauncher(database.url, 'valdoro')
  // `valdor` is the beginning of the stored `valdoro`, so a comparison by prefix would wrongly let
  // it pass.
  await expect(checkLauncher(database.url, 'valdor')).rejects.toThrow(/LAUNCHER_ID .* valdoro: valdor$/)
  await expect(mustHaveRoom(database.url, 100_000)).rejects.toThrow(/DATABASE_CONNECTIONS/)
  await database.drop()
})

test('a start leaves a database that somebody has named as it is, and says what prepares it', async ({
  signal,
}) => {
  const database = await createTestDatabase()
  const startWith = (url: string) =>
    promisify(execFile)(process.execPath, ['--import', 'tsx', 'tools/start.ts'], {
      env: { ...process.env, DATABASE_URL: url, CIPHER_KEY: 'k', DATA_DIR: tmpdir(), PORT: '0' },
      signal,
    })
  // `execFile` rejects when the process ends with a code other than 0, and its error carries the
  // `code` and `stderr` that are matched here.
  const refusal = (text: string) => ({ code: 1, stderr: expect.stringContaining(text) as string })
  await expect(startWith(database.url)).rejects.toMatchObject(refusal('npm run db:install'))
  await expect(startWith(`${database.url}x`)).rejects.toMatchObject(refusal('DATABASE_URL names a database'))
  const client = new pg.Client(database.url)
  await client.connect()
  const { rows } = await client.query(
    `select table_name from information_schema.tables where table_schema = 'public'`,
  )
  expect(rows).toEqual([])
  await client.end()
  await database.drop()
})

test('an installation keeps what a running version needs, and tells when there was none', async () => {
  const database = await createTestDatabase()
  expect(await installDatabase(database.url, definition)).toMatchObject({
    hasChanged: true,
    keptNothing: false,
  })
  const client = new pg.Client(database.url)
  await client.connect()
  const old = { id: 'Old', name: 'Old', fields: [{ id: 'Code', name: 'Code', datatype: 'i', pk: true }] }
  await client.query('create table "Old" ("Code" integer primary key)')
  // `||` appends the array with the one table to `tables`, so the entries already there stay.
  await client.query(
    `update z_schema set schema = jsonb_set(schema::jsonb, '{tables}', schema::jsonb -> 'tables' || $1::jsonb)`,
    [JSON.stringify([old])],
  )
  // The name begins with `DBVyk `, as the query on `pg_stat_activity` below expects. While this
  // client is connected, it passes for a running version.
  const earlier = new pg.Client({ connectionString: database.url, application_name: 'DBVyk earlier 1' })
  await earlier.connect()
  expect(await installDatabase(database.url, definition)).toMatchObject({ keptNothing: false })
  // Short for `select * from "Old"`. It throws if the installation has dropped the table, so it
  // needs no `expect`.
  await client.query('table "Old"')

  await earlier.end()
  // The server notices a moment later that somebody has gone.
  const users = `select from pg_stat_activity where datname = current_database() and application_name like 'DBVyk %'`
  await expect.poll(async () => (await client.query(users)).rowCount, { timeout: PATIENCE }).toBe(0)
  expect(await installDatabase(database.url, definition)).toMatchObject({ keptNothing: true })
  await client.end()
  await database.drop()
})
