// A new version of the tables is installed while an old one works with them. The old one must notice nothing: beside it,
// the same work is done in a database that nobody changes.

import { expect, test } from 'vitest'
import { dice, seeds } from '../../../test/support/dice'
import { column, create, FIRST, open, randomChange, run, SHOPS, uuid } from '../../../test/support/versions'
import type { Dice, Tables } from '../../../test/support/versions'
import { asc, field, op, set, table, value } from '../query'
import type { QueryObject } from '../query'
import type { FieldDefinition, TableDefinition } from '../schema/definition'
import type { Postgres } from './postgres'

/**
 * Each column is asked for by name, so columns that only another version knows don't show. Without
 * an order, equal tables could give their rows in different sequences.
 */
function rowsOf(database: Postgres, tables: Tables): Promise<unknown[]> {
  const read = ({ name, fields }: TableDefinition): QueryObject => {
    const select = fields.map((one) => field(one.name))
    return { type: 's', select, from: [table(name)], order: [asc(field('Code'))] }
  }
  return Promise.all(tables.map((one) => run(database, read(one))))
}

/** Everything that the server knows of the tables, except for the order of their columns. */
async function describeTables(database: Postgres): Promise<unknown> {
  // Dropped columns stay in `pg_attribute`, so `attisdropped` has to filter them out. `format`
  // writes a missing default as an empty text, where `||` would turn the whole line into null.
  // Not-null constraints (`contype` 'n') are left out, since `attnotnull` tells the same. The
  // sorting covers the whole union, so the sequence in which things were made doesn't matter.
  const { rows } = await database.executeSQL(
    `select c.relname "of", format('%s %s %s %s', attname, format_type(atttypid, atttypmod), attnotnull, pg_get_expr(adbin, adrelid)) what
       from pg_class c join pg_attribute a on attrelid = c.oid and attnum > 0 and not attisdropped
       left join pg_attrdef d on adrelid = c.oid and adnum = attnum
      where relkind = 'r' and relnamespace = 'public'::regnamespace
     union all select conrelid::regclass::text, conname || pg_get_constraintdef(oid) || convalidated from pg_constraint
      where connamespace = 'public'::regnamespace and contype <> 'n'
     union all select tablename, indexdef from pg_indexes where schemaname = 'public' order by 1, 2`,
    true,
  )
  return rows
}

/** Work as the app does it: rows are added, changed and deleted. Texts and numbers never come twice. */
function randomWork(tables: Tables, random: Dice, first: number): QueryObject[] {
  let next = first
  const valueFor = ({ datatype }: FieldDefinition): unknown => {
    next++
    if (datatype === 'id') return uuid(random(SHOPS))
    if (datatype === 'b') return next % 2 === 0
    if (datatype === 'da') return `2026-01-${10 + random(9)}`
    return datatype === 'vc' ? `t${next}` : next
  }
  const insert = ({ name, fields }: TableDefinition, key: number): QueryObject => ({
    type: 'i',
    table: name,
    select: fields.flatMap((one) => {
      if (one.pk) return [set(one.name, value(uuid(key)))]
      // A column that may be empty gets a value in about two of three cases. The rest is split
      // between a written null and no mention at all, which differ when the column has a default.
      if (one.notn || random(3) > 0) return [set(one.name, value(valueFor(one)))]
      return random(2) ? [set(one.name, value(null))] : []
    }),
  })
  const shop = tables.find(({ name }) => name === 'Shop')
  // Columns of type 'id' take their values from the keys below `SHOPS`, so these rows must exist
  // before anything refers to them. Only the work that starts at 0 adds them.
  const work = shop && first === 0 ? Array.from({ length: SHOPS }, (_value, i) => insert(shop, i)) : []
  for (let i = 0; i < 12; i++) {
    const one = tables[random(tables.length)]!
    // With `first` = 100, the inserts use the keys 110 to 121, one for each `i`. Changes aim at a
    // shop or at one of these keys, whether or not a row has it yet.
    const key = op('=', field('Code'), value(uuid(random(2) ? random(SHOPS) : first + 10 + random(12))))
    // Skips the first column, which is taken to be the key. A table without a second column gives
    // undefined, and then the next line inserts.
    const changed = one.fields[1 + random(one.fields.length - 1)]
    // On average nine of the twelve steps insert, two update and one deletes.
    if (random(4) || !changed) work.push(insert(one, first + 10 + i))
    else if (random(3))
      work.push({
        type: 'u',
        table: one.name,
        select: [set(changed.name, value(valueFor(changed)))],
        where: [key],
      })
    else work.push({ type: 'd', table: one.name, where: [key] })
  }
  return work
}

/** The new version begins while the old one still runs. Its rows go again, so that the old one can be compared. */
async function beginBeside(database: Postgres, tables: Tables, random: Dice): Promise<void> {
  // Starting at 200 keeps the new keys, 210 to 221, apart from those of the old version's work. As
  // everything is rolled back, this can run twice with the same keys.
  for (const work of randomWork(tables, random, 200)) {
    // Each step has its own transaction, because PostgreSQL refuses all further statements in one
    // where a statement has failed.
    const transaction = await database.beginTransaction()
    const outcome = await transaction.run(() => run(database, work))
    await transaction.rollback()
    // It may refer to a shop that is gone, or delete one that is still needed.
    if (outcome !== 'refused: 23503') expect(typeof outcome).toBe('number')
  }
}

test.each(seeds(12))('an old version goes on as if nothing had changed, program %i', async (seed) => {
  // All choices come from this one sequence, so a seed repeats its program. An additional throw
  // anywhere changes what follows it.
  const random = dice(seed)
  let wanted = FIRST
  for (let i = 0; i < 4; i++) wanted = randomChange(wanted, random)
  const [url, untouched] = [await create(), await create()]
  const old = open(url, FIRST)
  const reference = open(untouched, FIRST)
  // Refusals come back as results too, so the old version must also fail in the same way as the
  // reference.
  const everywhere = async (work: QueryObject): Promise<void> => {
    expect(await run(old.database, work)).toEqual(await run(reference.database, work))
  }
  for (const { database } of [old, reference]) await database.updateSchema()
  for (const work of randomWork(FIRST, random, 0)) await everywhere(work)

  const young = open(url, wanted)
  // Not awaited yet: the next round of work has to overlap with the installation.
  const installing = young.database.updateSchema()
  for (const work of randomWork(FIRST, random, 100)) await everywhere(work)
  await installing
  for (const work of randomWork(FIRST, random, 300)) await everywhere(work)
  expect(await rowsOf(old.database, FIRST)).toEqual(await rowsOf(reference.database, FIRST))
  // The connections of `old` still carry its version in their name, so `finishUpdate` returns
  // before it changes anything.
  expect(await young.database.finishUpdate()).toBe(false)
  // As long as something is in `needed`, the new version can't begin, and there is nothing to try.
  if ((await young.database.waitingChanges())?.needed.length === 0)
    await beginBeside(young.database, wanted, random)

  // The same rows under the new definition, when nobody is in the way. The server may take a moment to see that.
  await old.end()
  await reference.end()
  // Installs the new definition directly on the reference's rows. What comes out, be it tables or
  // an error, is what the gradual way must arrive at.
  const after = open(untouched, wanted)
  const failure = await after.database.updateSchema().then(() => null, String)
  if (failure) {
    // While the old version still seems to run, an installation may succeed by postponing changes.
    // Only when it's seen to be gone must this one fail like the direct one.
    const install = (): Promise<string> => young.database.updateSchema().then(String, () => 'failed')
    await expect.poll(install).toBe('failed')
    return
  }
  // The call that succeeds makes the changes in `needed`, if there are any. Whether something is
  // needed is determined anew in the call after it, which runs beside the app's work.
  await expect.poll(() => young.database.finishUpdate()).toBe(true)
  // What takes long on many rows follows while the new version works.
  const [isDone] = await Promise.all([
    young.database.finishUpdate(),
    beginBeside(young.database, wanted, random),
  ])
  expect(isDone).toBe(true)
  expect(await young.database.compareSchema()).toBe('current')
  expect(await rowsOf(young.database, wanted)).toEqual(await rowsOf(after.database, wanted))
  // `finishUpdate` keeps what versions have given up. That goes with another installation, and
  // only then can the structures be equal.
  await young.database.updateSchema()
  expect(await describeTables(young.database)).toEqual(await describeTables(after.database))
})

test('what a version has given up goes with the installation after it, when nobody needs it any more', async () => {
  const url = await create()
  const without = (...names: string[]): Tables =>
    FIRST.map((one) => ({ ...one, fields: one.fields.filter(({ name }) => !names.includes(name)) }))
  // Reads the columns from the database itself, since the definition wouldn't show one that was
  // kept for another version.
  const columns = async ({ database }: ReturnType<typeof open>): Promise<string[]> => {
    const { tables } = await database.importSchema({ tables: ['Shop'] })
    return tables![0]!.fields!.map(({ name }) => name)
  }
  const first = open(url, FIRST)
  await first.database.updateSchema()
  const second = open(url, without('Rank'))
  await second.database.updateSchema()
  expect(await columns(second)).toContain('Rank')
  await first.end()

  const third = open(url, without('Rank', 'Open'))
  const install = async (): Promise<string[]> => {
    await third.database.updateSchema()
    return columns(third)
  }
  // The server may take a moment to see that a version has gone.
  await expect.poll(install).toEqual(['Code', 'Name', 'Open', 'Short'])
  await second.end()
  await expect.poll(install).toEqual(['Code', 'Name', 'Short'])
})

test('processes that begin together with a new version leave the old one what it needs', async () => {
  const url = await create()
  const old = open(url, FIRST)
  await old.database.updateSchema()
  const wanted = FIRST.map((one) => ({ ...one, fields: one.fields.filter(({ name }) => name !== 'Rank') }))
  // The same definition gives all three the same version. Whoever has to wait for his turn finds
  // that version stored already, and must still see that `old` runs another one and needs `Rank`.
  const young = [open(url, wanted), open(url, wanted), open(url, wanted)]
  await Promise.all(young.map(({ database }) => database.updateSchema()))
  const { tables } = await old.database.importSchema({ tables: ['Shop'] })
  expect(tables![0]!.fields!.map(({ name }) => name)).toContain('Rank')
})

test('a version that runs already gets all that it lacks', async () => {
  const url = await create()
  const first = open(url, FIRST)
  await first.database.updateSchema()
  await first.end()
  const wanted = FIRST.map((one) => ({
    ...one,
    fields: one.fields.map((old) => (old.name === 'Name' ? { ...old, maxlen: 40 } : { ...old, notn: true })),
  }))
  const [running, installing] = [open(url, wanted).database, open(url, wanted).database]
  // The stored copy belongs to another version, so this is 'other' rather than 'waiting'. The
  // query also connects `running` before the installation looks for running processes.
  expect(await running.compareSchema()).toBe('other')
  expect(await installing.updateSchema()).toBe(true)
  expect(await running.compareSchema()).toBe('current')
})

test('a row that doesn’t fit a new type is told while the old version still runs', async () => {
  const url = await create()
  const old = open(url, FIRST).database
  await old.updateSchema()
  // '1,5' is a valid text but no number for PostgreSQL, because of the comma.
  await old.executeSQL(`insert into "Shop" values ('${uuid(1)}', '1,5', 1, true, 'a')`, false)
  const wanted = FIRST.map((one) => ({
    ...one,
    fields: one.fields.map((was) => (was.id === 'Name' ? column('Size', 'd', { id: 'Name' }) : was)),
  }))
  const { database } = open(url, wanted)
  // The types are tried before any table is changed, so the old version can go on. The message has
  // the column's present name, not `Size`.
  await expect(database.updateSchema()).rejects.toThrow("Shop.Name can't get its new type")
  await old.executeSQL(`update "Shop" set "Name" = '1.5'`, false)
  // With '1.5' the trial passes, and the installation succeeds although `old` is still open.
  expect(await database.updateSchema()).toBe(true)
})
