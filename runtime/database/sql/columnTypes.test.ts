import { expect, onTestFinished, test } from 'vitest'
import { stores } from '../../../test/support/databases'
import { field, fn, list, op, param, set, sql, table, value } from '../query'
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
