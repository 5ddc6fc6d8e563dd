import { expect, onTestFinished, test, vi } from 'vitest'
import { stores } from '../../../test/support/databases'
import { Locale } from '../../values/locale'
import { as, field, fn, list, op, param, set, sql, table, value } from '../query'
import type { QueryToken } from '../query'

const fields = [
  { id: 'day', name: 'Day', datatype: 'da' },
  { id: 'time', name: 'Time', datatype: 'ti' },
  { id: 'seen', name: 'Seen', datatype: 'dt' },
  { id: 'vote', name: 'Vote', datatype: 'f' },
  { id: 'pieces', name: 'Pieces', datatype: 'i' },
] as const

test.each(['PostgreSQL', 'SQLite', 'MySQL'] as const)(
  'on %s what is compared with days, times and floats means the same',
  async (kind) => {
    const store = await stores[kind]()
    onTestFinished(() => store.close())
    const tables = [{ id: 'v', name: 'Visit', fields }]
    const database = store.open({ id: 'm', name: 'Visits', type: 'Visits', cs: true, tables })
    await database.updateSchema()
    const day = new Date('2026-07-01T00:00:00Z')
    const time = new Date('1970-01-01T09:30:00Z')
    const seen = new Date('2026-07-01T09:30:00Z')
    const row = { Day: day, Time: time, Seen: seen, Vote: 4.1 }
    const select = Object.entries(row).map(([name, each]) => set(name, value(each)))
    await database.write({ type: 'i', table: 'Visit', select })
    const finds = async (condition: QueryToken): Promise<boolean> => {
      const found = await database.rows({ select: [sql(1)], from: [table('Visit')], where: [condition] })
      return found.length > 0
    }
    for (const [name, one] of Object.entries(row)) {
      const column = field(name)
      for (const token of [value, param])
        expect(await finds(list(column, sql('between'), token(one), sql('and'), token(one))), name).toBe(true)
      expect(await finds(op('in', column, value([one]))), name).toBe(true)
      for (const operator of ['not in', '<>', '>'])
        expect(
          await finds(op(operator, column, value(operator === 'not in' ? [one] : one))),
          `${name} ${operator}`,
        ).toBe(false)
    }
    // What follows a range in its list is compared by itself.
    const range = (name: string, one: unknown): QueryToken[] => [
      field(name),
      sql('between'),
      value(one),
      sql('and'),
      value(one),
    ]
    const onDay = list(...range('Day', day), op('and'), field('Seen'), op('='), value(seen))
    expect(await finds(onDay)).toBe(true)
    const voted = list(...range('Vote', 4.1), op('or'), field('Pieces'), op('>'), value(3.5))
    expect(await finds(voted)).toBe(true)
    expect(await finds(op('=', fn('getDate', field('Seen')), value(day)))).toBe(true)
    expect(await finds(op('=', fn('coalesce', field('Seen'), value(day)), value(seen)))).toBe(true)
    expect(await finds(op('=', fn('toTime', value(9), value(30), value(0)), value('09:30')))).toBe(true)
    // In whatever zone the machine is.
    expect(await finds(op('=', fn('getTime', fn('now')), fn('time')))).toBe(true)
  },
)

test.each(['PostgreSQL', 'SQLite'] as const)(
  'on %s a query tells days and hours of the place, also around the change to summer time',
  async (kind) => {
    // A phone's database has the zone of the phone.
    vi.stubEnv('TZ', 'Europe/Rome')
    onTestFinished(() => void vi.unstubAllEnvs())
    const store = await stores[kind]()
    onTestFinished(() => store.close())
    const tables = [{ id: 'v', name: 'Visit', fields }]
    const database = store.open({ id: 'm', name: 'Visits', type: 'Visits', cs: true, tables })
    Object.assign(database.app!, { locale: new Locale('Europe/Rome') })
    await database.updateSchema()
    for (const seen of ['03-28T23:30', '03-29T00:30', '03-29T01:30', '10-25T00:30', '10-25T01:30']) {
      const row = {
        Seen: new Date(`2026-${seen}Z`),
        Day: new Date('2026-06-30T22:00:00Z'),
        Time: new Date('1970-01-01T09:30:00Z'),
      }
      const select = Object.entries(row).map(([name, each]) => set(name, value(each)))
      await database.write({ type: 'i', table: 'Visit', select })
    }
    const parts = { Seen: ['day', 'hour'], Day: ['day'], Time: ['hour'] }
    const select = Object.entries(parts).flatMap(([column, names]) =>
      names.map((name) => as(fn(name, field(column)), column + name)),
    )
    const rows = await database.rows({ select, from: [table('Visit')] })
    expect(rows.map((row) => Object.values(row).map(Number))).toEqual(
      [
        [29, 0],
        [29, 1],
        [29, 3],
        [25, 2],
        [25, 2],
      ].map((seen) => [...seen, 1, 10]),
    )
  },
)
