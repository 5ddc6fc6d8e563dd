// Versions of an app come and go over the same tables. Each works with all of them: whatever it writes succeeds, and whoever
// reads it finds what was written, as far as he knows the column.

import { setTimeout as delay } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { dice, seeds } from '../../../test/support/dice'
import { create, FIRST, open, pick, randomChange, run, SHOPS, uuid } from '../../../test/support/versions'
import type { Dice, Tables, Version } from '../../../test/support/versions'
import { field, op, set, table, value } from '../query'
import type { FieldDefinition, TableDefinition } from '../schema/definition'
import { errorCode } from '../statementError'

const STEPS = 5
/** Rows that others have written don't fit a new demand. */
const UNFIT = new Set(['23505', '23503'])

interface Written {
  readonly value: unknown
  /** Values of another type are converted, and may look different. */
  readonly type: string
}

const typeOf = ({ datatype, maxlen }: FieldDefinition): string => `${datatype} ${maxlen}`

class Company {
  /** What was written last, by table, row and column. */
  private readonly rows = new Map<string, Map<string, Map<string, Written>>>()
  private next = 1000

  constructor(private readonly random: Dice) {}

  /** The versions insert, change and delete rows, one after the other, and read them all. */
  async work(versions: readonly Version[]): Promise<void> {
    for (const version of versions) {
      for (let i = 0; i < 3; i++) await this.write(version)
      for (const one of version.tables) await this.read(version, one)
    }
  }

  async open(version: Version): Promise<void> {
    for (let shop = 0; shop < SHOPS; shop++) await this.insert(version, version.tables[0]!, uuid(shop))
  }

  /** Columns that none of these versions knows may have gone for a while. */
  forgetBut(known: readonly Tables[]): void {
    const all = known.flat()
    for (const [id, rows] of this.rows) {
      const fields = new Set(all.filter((one) => one.id === id).flatMap((one) => one.fields.map((f) => f.id)))
      if (fields.size === 0) this.rows.delete(id)
      for (const values of rows.values())
        for (const column of values.keys()) if (!fields.has(column)) values.delete(column)
    }
  }

  private async write(version: Version): Promise<void> {
    const { random } = this
    const one = pick(version.tables, random)
    const rows = this.rowsOf(one)
    const key = pick([...rows.keys(), ''], random)
    if (!key || random(3) === 0) return this.insert(version, one, uuid(this.next++))
    const where = [op('=', field('Code'), value(key))]
    const changed = one.fields[1 + random(one.fields.length - 1)]
    if (random(4) && changed) {
      const written = this.valueFor(changed)
      const select = [set(changed.name, value(written))]
      await this.do(version, { type: 'u', table: one.name, select, where })
      rows.get(key)!.set(changed.id, { value: asRead(changed, written), type: typeOf(changed) })
    } else if (!isShop(key)) {
      await this.do(version, { type: 'd', table: one.name, where })
      rows.delete(key)
    }
  }

  private async insert(version: Version, one: TableDefinition, key: string): Promise<void> {
    const { random } = this
    const isOnce = ({ id, uq }: FieldDefinition): boolean =>
      uq === true || (one.indexes ?? []).some(({ un, fields }) => un && fields.includes(id))
    const written = new Map<string, Written>()
    const select = one.fields.flatMap((column) => {
      const type = typeOf(column)
      if (column.pk) return [set(column.name, value(key))]
      if (!column.notn && !isOnce(column) && random(3) === 0) {
        // It may be filled when a version requires it.
        return random(2) ? [set(column.name, value(null))] : []
      }
      const sent = this.valueFor(column)
      written.set(column.id, { value: asRead(column, sent), type })
      return [set(column.name, value(sent))]
    })
    await this.do(version, { type: 'i', table: one.name, select })
    this.rowsOf(one).set(key, written)
  }

  private async do(version: Version, query: Parameters<typeof run>[1]): Promise<void> {
    expect(await run(version.database, query), JSON.stringify(query)).toBe(1)
  }

  private async read({ database }: Version, one: TableDefinition): Promise<void> {
    const select = one.fields.map(({ name }) => field(name))
    const found = await run(database, { type: 's', select, from: [table(one.name)] })
    expect(found).toBeInstanceOf(Array)
    const byKey = new Map((found as Record<string, unknown>[]).map((row) => [row.Code, row]))
    const rows = this.rowsOf(one)
    for (const [key, written] of rows)
      for (const column of one.fields) {
        expect(byKey.get(key), `${one.name} ${key}`).toBeDefined()
        const last = written.get(column.id)
        if (!last || last.type !== typeOf(column)) continue
        const read = byKey.get(key)![column.name]
        expect(read, `${one.name}.${column.name} of ${key}`).toEqual(last.value)
      }
  }

  private rowsOf({ id }: TableDefinition): Map<string, Map<string, Written>> {
    const rows = this.rows.get(id) ?? new Map<string, Map<string, Written>>()
    this.rows.set(id, rows)
    return rows
  }

  private valueFor({ datatype }: FieldDefinition): unknown {
    this.next++
    if (datatype === 'id') return uuid(this.random(SHOPS))
    if (datatype === 'b') return this.next % 2 === 0
    if (datatype === 'da') return `2026-01-${10 + this.random(9)}`
    return datatype === 'vc' ? `t${this.next}` : this.next
  }
}

/** The server gives amounts as texts with two places. */
const asRead = ({ datatype }: FieldDefinition, written: unknown): unknown =>
  datatype === 'd' ? `${String(written)}.00` : written

const isShop = (key: string): boolean => Number(key.slice(-12)) < SHOPS

function nextTables(past: readonly Tables[], random: Dice): Tables {
  let wanted = past.at(-1)!
  // Somebody takes a version back. Texts don't become numbers again.
  const earlier = pick(past, random)
  if (random(4) === 0 && hasSameTypes(earlier, wanted)) return earlier
  for (let i = 1 + random(3); i > 0; i--) {
    const changed = randomChange(wanted, random)
    // A text can't refer to a shop.
    const fits = changed.every(({ fields, fks = [] }) =>
      fks.every(({ refs }) => fields.every(({ id, datatype }) => !(id in refs) || datatype === 'id')),
    )
    if (fits) wanted = changed
  }
  return wanted
}

function hasSameTypes(earlier: Tables, wanted: Tables): boolean {
  const types = (tables: Tables): Map<string, string> =>
    new Map(
      tables.flatMap(({ id, fields }) => fields.map((one) => [`${id}.${one.id}`, typeOf(one)] as const)),
    )
  const before = types(earlier)
  return [...types(wanted)].every(([id, type]) => (before.get(id) ?? type) === type)
}

test.each(seeds(6))('versions come and go, history %i', async (seed) => {
  const random = dice(seed)
  // How much is written depends on the machine, and may not change what the versions are.
  const company = new Company(dice(seed))
  const url = await create()
  const first = open(url, FIRST)
  await first.database.updateSchema()
  await company.open(first)
  const past: Tables[] = [FIRST]
  let running = [first]
  for (let step = 0; step < STEPS; step++) {
    const wanted = nextTables(past, random)
    company.forgetBut([...running.map(({ tables }) => tables), past.at(-1)!])
    past.push(wanted)
    const young = open(url, wanted)
    const installing = young.database.updateSchema()
    const isAlone = running.every(({ tables }) => tables === wanted)
    await during(isAlone ? unlessUnfit(installing) : installing, () => company.work(running))
    if ((await young.database.waitingChanges())?.needed.length) {
      await endAll(running)
      running = []
      await finish(young)
      expect((await young.database.waitingChanges())?.needed).toEqual([])
    }
    running.push(young)
    await company.work(running)
    if (random(3) === 0) continue
    await endAll(running.slice(0, -1))
    running = [young]
    // What takes long on many rows follows while the new version works.
    await during(unlessUnfit(finish(young)), () => company.work(running))
    await company.work(running)
  }
})

/** Demands that the rows don't meet wait for somebody to put them right. */
async function unlessUnfit(work: Promise<unknown>): Promise<void> {
  try {
    await work
  } catch (error) {
    if (!UNFIT.has(errorCode(error) ?? '')) throw error
  }
}

/** The server may take a moment to see that a version has ended. */
async function finish({ database }: Version): Promise<void> {
  while (!(await database.finishUpdate())) await delay(10)
}

async function endAll(versions: readonly Version[]): Promise<void> {
  for (const version of versions) await version.end()
}

async function during(work: Promise<unknown>, meanwhile: () => Promise<void>): Promise<void> {
  const state = { isOver: false }
  const end = work.finally(() => (state.isOver = true))
  end.catch(() => undefined)
  do await meanwhile()
  while (!state.isOver)
  await end
}
