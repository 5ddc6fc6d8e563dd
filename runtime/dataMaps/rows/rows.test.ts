// Rows and maps without a database: values, state, order, searches, copies.

import { expect, test, vi } from 'vitest'
import { turnEnded } from '../../../common/turns'
import { openSession } from '../../../test/support/session'
import { table } from '../../database/query'
import { DataMap } from '../dataMap'
import type { DataRow } from '../dataRow'
import type { ColumnDefinition } from '../dataColumn'

/**
 * The key has no default, so a new row gets a generated text of 24 characters. Data gets the
 * current day instead.
 */
const columns: ColumnDefinition[] = [
  { name: 'Codice', datatype: 'id', maxlength: 24, pk: true, unbound: false },
  { name: 'Nome', datatype: 'vc', unbound: false },
  { name: 'Prezzo', datatype: 'd', unbound: false },
  { name: 'Data', datatype: 'da', unbound: false, default: 'today' },
  { name: 'Attivo', datatype: 'b', unbound: false },
  { name: 'Extra', datatype: 'j' },
]

/**
 * Warnings are collected rather than logged, so that tests can check their texts and order.
 * Passing false makes the session one that isn't offline.
 */
function openMap(offline = true) {
  const { session, application } = openSession({ offline })
  const warnings: string[] = []
  application.logWriter = ({ message }) => void warnings.push(message)
  const map = new DataMap(session, { name: 'prodotti' })
  map.schema = { p: columns }
  return { map, warnings, session }
}

/**
 * Rows that are added, unlike inserted ones, count as loaded: undoing changes keeps them in the
 * map.
 */
const named = (map: DataMap, ...names: (string | null)[]): DataRow[] => names.map((Nome) => map.add({ Nome }))
const names = (rows: Iterable<DataRow | undefined>): unknown[] =>
  Array.from(rows, (row) => row?.getColumn('Nome'))

test('a row knows what has changed since it was loaded', () => {
  const { map } = openMap()
  const [row] = named(map, 'pane') as [DataRow & { Nome: unknown; Prezzo: unknown }]
  // The text becomes the number 2.5, as the column's datatype asks.
  row.Prezzo = '2.5'
  row.Nome = 'latte'
  expect([row.Prezzo, row.updated, row.getOriginalValue('Nome')]).toEqual([2.5, true, 'pane'])
  // With its first value back, Nome is no longer a change, while Prezzo still is.
  row.Nome = 'pane'
  expect([...row.originalValues!.keys()]).toEqual(['Prezzo'])
  row.setError('Troppo caro', 'Prezzo')
  row.deleted = true
  // A deleted row is no longer counted but stays in the map, where a save or an undo can find it.
  expect([map.count, map.length, map.modified]).toEqual([0, 1, true])
  map.undoChanges()
  expect([map.count, row.Prezzo, row.updated, row.hasErrors()]).toEqual([1, undefined, false, false])
  const added = map.insert({ Nome: 'new' })
  expect(added.getColumn('Codice')).toMatch(/^.{22}==$/)
  expect(added.getColumn('Data')).toBeInstanceOf(Date)
  // Never stored and deleted again, the row has nothing to write.
  added.deleted = true
  expect(added.isModified()).toBe(false)
})

test('names from outside never replace what makes a row or its class work', () => {
  const { map, warnings } = openMap()
  // The JSON parser makes "__proto__" an ordinary key. In an object literal it would set the
  // prototype, and the name would never reach the row.
  const row = map.add(
    JSON.parse('{"Nome":"a","__proto__":{"x":1},"save":2,"getSchema":3,"intProps":4,"note":5}'),
  )
  expect([row.getColumn('Nome'), Reflect.get(row, 'note'), Reflect.get(row, 'x')]).toEqual([
    'a',
    5,
    undefined,
  ])
  expect(typeof row.getSchema).toBe('function')
  expect(warnings.length).toBe(3)
  for (const name of ['deleted', 'intProps', '__proto__', 'constructor']) {
    // Without this the class made for the earlier schema might be used again, and the new names
    // would not be looked at.
    map.rowClass = undefined
    map.schema = { p: [{ name }] }
    expect(() => map.getRowClass()).toThrow(`No column can have the name "${name}"`)
  }
})

test('a spreadsheet shows typed texts, and runs none of them', async () => {
  const { map } = openMap()
  map.add({ Nome: '=1+1', Prezzo: -2.5 })
  map.add({ Nome: '- cipolla', Prezzo: 3 })
  map.add({ Nome: '-1+cmd|x', Prezzo: 4 })
  map.add({ Nome: "+'[x]y'!A1", Prezzo: 5 })
  // Texts that begin like a formula get an apostrophe in front. The number -2.5 and the text "-
  // cipolla" also begin with a minus, but stay as they are.
  expect(await map.intoCSV({ columns: ['Nome', 'Prezzo'], locale: 'it' })).toBe(
    `"Nome";"Prezzo"\r\n"'=1+1";"-2,5"\r\n"- cipolla";"3"\r\n"'-1+cmd|x";"4"\r\n"'+'[x]y'!A1";"5"`,
  )
})

test('a hidden row that has left the list meanwhile stays away when it is shown again', () => {
  const { map } = openMap()
  const [old, kept] = named(map, 'a', 'b')
  old!.hidden = true
  map.remove(old)
  // The row shows itself again, but the map's rows don't include it any more, so it gets no place
  // in the list.
  old!.hidden = false
  expect(map.uiRows).toEqual([kept])
})

test('the map sorts as it is told and puts a row back where it was', () => {
  const { map, warnings } = openMap()
  const [b, a, none, upper] = named(map, 'b', 'a', null, 'A')
  map.orderBy = 'Nome'
  expect(names(map.uiRows)).toEqual([null, 'A', 'a', 'b'])
  map.orderBy = [{ Nome: 'desc' }]
  expect(names(map.uiRows)).toEqual(['b', 'a', 'A', null])
  // Hidden rows come back to their sorted place, not to the end. Null comes first in ascending
  // order and last in descending order.
  a!.hidden = true
  none!.hidden = true
  a!.hidden = false
  none!.hidden = false
  expect(map.uiRows).toEqual([b, a, upper, none])
  // The order changes while the row is away, so it has to return to its place in the new one.
  a!.hidden = true
  map.orderBy = 'Nome desc, Codice'
  map.orderBy = 'Nome'
  a!.hidden = false
  expect(map.uiRows).toEqual([none, upper, a, b])
  // Here the row is hidden before the map is sorted for the first time.
  const { map: other } = openMap()
  const [last] = named(other, 'c', 'a', 'b')
  last!.hidden = true
  other.orderBy = 'Nome'
  last!.hidden = false
  expect(names(other.uiRows)).toEqual(['a', 'b', 'c'])
  // With equal names the sort can't decide, so the twins must keep the order in which they were
  // added, even if one was hidden during a sort.
  const { map: alike } = openMap()
  const [later, ...twins] = named(alike, 'b', 'a', 'a')
  alike.orderBy = 'Nome'
  twins[0]!.hidden = true
  alike.sort()
  twins[0]!.hidden = false
  expect(alike.uiRows).toEqual([...twins, later])
  // Numbers count columns from 1, so 2 is Nome.
  map.orderBy = '2 DESC, Codice'
  expect(map.sortBy).toEqual([
    { column: 'Nome', isDescending: true },
    { column: 'Codice', isDescending: false },
  ])
  // Neither the index nor the name exists. Each is reported by itself, and no order remains.
  map.orderBy = '9, Nope'
  map.orderBy = 5 as never
  expect([map.orderBy, warnings]).toEqual([
    null,
    [
      'Column index 9 out of bounds for prodotti in orderBy',
      'Column Nope not found for prodotti in orderBy',
      'orderBy of prodotti must be a string or an array',
    ],
  ])
})

test('the position stays on a row, tells of changes and can be refused', async () => {
  const { map, session } = openMap()
  const asked: unknown[] = []
  // Giving false refuses the move. After 10 has ended at the last row, 2, the move to 1 is asked
  // for but not made, so the next one starts from 2 again.
  map.onPositionChange = (from, to) => {
    asked.push([from, to])
    return to !== 1
  }
  const seen: unknown[] = []
  session.application.observer.observe(map, (changes) => seen.push(...changes.map(({ name }) => name)))
  named(map, 'a', 'b', 'c')
  // Numbers out of range go to the nearest row, a text that is no number clears the position, and
  // '2' is read as 2.
  for (const position of [-5, 10, 1, 'abc', '2']) map.position = position
  expect([asked, map.position]).toEqual([
    [
      [null, 0],
      [0, 2],
      [2, 1],
      [2, null],
      [null, 2],
    ],
    2,
  ])
  // The current row is c. It stays current although its index shrinks by one.
  map.remove(map.rows[0])
  expect(map.row?.getColumn('Nome')).toBe('c')
  map.row?.setValue('Nome', 'd')
  expect(seen.at(-1)).toBe('row.Nome')
  map.clear()
  expect([map.position, map.row]).toEqual([null, null])
  // An empty list has no last row, so the position stays null.
  map.onNavigate({ cmd: 'last' })
  expect(map.position).toBeNull()
})

test('many changes are told once, and a handler that never stops changing is stopped', async () => {
  const { map, warnings } = openMap()
  let runs = 0
  map.onDataChange = async () => {
    runs++
    await turnEnded()
  }
  // Two additions, a clear and an explicit call in the same turn lead to a single run.
  named(map, 'a', 'b')
  map.clear()
  map.fireOnDataChange()
  for (let i = 0; i < 5; i++) await turnEnded()
  expect(runs).toBe(1)
  // Each run asks for the next one. The counter stands at 1 already, so 12 means that the map
  // stopped the handler after 11 more runs.
  map.onDataChange = () => {
    runs++
    map.fireOnDataChange()
  }
  map.fireOnDataChange()
  for (let i = 0; i < 30; i++) await turnEnded()
  expect([runs, warnings]).toEqual([12, ['prodotti.onDataChange loop detected']])
})

// Comparisons with like and regexp ignore case, a comma joins conditions that must all hold, and a
// broken pattern finds nothing instead of throwing.
test.each([
  ['', undefined, 'Pane,latte,a=b,null'],
  ["Nome like '%A%'", undefined, 'Pane,latte,a=b'],
  ["Nome='a=b'", undefined, 'a=b'],
  ['Nome=Pane or Prezzo=3', undefined, 'Pane,latte'],
  ['Nome regexp ^l|(', undefined, ''],
  ['Nome regexp ^L.*e$', undefined, 'latte'],
  ['Attivo, Prezzo=2', undefined, 'Pane'],
  ['hidden', undefined, ''],
  [{ Nome: 'latte', Prezzo: 3 }, undefined, 'latte'],
  [{ Nome: 'latte', visible: false }, undefined, ''],
] as const)('find %j', (filter, update, expected) => {
  const { map } = openMap()
  map.add({ Nome: 'Pane', Prezzo: 2, Attivo: true })
  map.add({ Nome: 'latte', Prezzo: 3, Attivo: false })
  map.add({ Nome: 'a=b' })
  map.add({ Nome: null })
  expect(names(map.find(filter, update)).map(String).join()).toBe(expected)
  if (typeof filter !== 'object') return
  // The same filter must find the same rows once the map has been prepared for searches by these
  // columns.
  map.prepareRowMap(Object.keys(filter))
  expect(names(map.find(filter)).map(String).join()).toBe(expected)
})

test('a search can show what it finds and hide the rest', () => {
  const { map } = openMap()
  named(map, 'pane', 'latte', 'panna')
  map.find("Nome like 'pan%'", 'visible')
  expect([names(map.uiRows), map.position]).toEqual([['pane', 'panna'], 0])
  // An empty filter finds every row, so this shows them all again.
  map.find('', { hidden: false })
  // The update may mix columns with states of the row. Once deleted, latte leaves the visible list
  // but is still found among the rows.
  map.find('Nome=latte', { Prezzo: 7, deleted: true })
  expect([names(map.uiRows), map.rows[1]?.getColumn('Prezzo')]).toEqual([['pane', 'panna'], 7])
})

test('a hook that waits for another load or save of its own map is told so in the end', async () => {
  const { map, session } = openMap()
  // A store that can neither read nor write is enough, because the hooks below skip both the
  // insert and the load.
  session.defaultInstance.set('None', { schema: { name: 'None' }, isInTransaction: () => false })
  map.query = { type: 's', dm: 'None', from: [table('Prodotti')] }
  map.insert({ Nome: 'pane' })
  const errors: unknown[] = []
  map.onError = ({ message }, { source }) => errors.push(`${source}: ${message.split(':')[0]}`)
  // The inner save waits for the outer one, which waits for this hook. Without separate call
  // chains nobody can tell that they belong together, so only the time limit ends it.
  map.beforeSave = () => map.save()
  map.beforeInsert = () => true
  map.beforeLoad = () => true
  map.afterLoad = () => map.reload()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  try {
    for (const start of [() => map.save(), () => map.reload().catch(() => null)]) {
      const work = start()
      // The clock may move only after the waiting has set its timer, or the time limit would start
      // too late and never pass.
      while (vi.getTimerCount() === 0) await turnEnded()
      vi.advanceTimersByTime(30_000)
      errors.push(await work)
    }
  } finally {
    vi.useRealTimers()
  }
  const [save, load] = ['save: Deadlock timeout', 'load: Deadlock timeout']
  // The inner save reports its error and gives false, which beforeSave may do, so the outer one
  // still gives true. A failed inner reload rejects instead, so the outer load fails as well: two
  // errors, and null from the catch.
  expect(errors).toEqual([save, true, load, load, null])
})

test('a table for people has numbers and dates as their language writes them', async () => {
  const { map } = openMap()
  // Months count from 0, so this is the 5th of March. Quotes inside a text are doubled.
  map.add({ Nome: 'x;"y"', Prezzo: 1234.5, Data: new Date(2026, 2, 5) })
  // Missing values become empty fields without quotes. The number is rounded to three decimals
  // until the column gets a larger scale.
  map.add({ Prezzo: 12345.6789 })
  const rows = (await map.intoCSV({ locale: 'it', columns: ['Nome', 'Prezzo', 'Data'] })).split('\r\n')
  expect(rows.slice(1)).toEqual(['"x;""y""";"1.234,5";"05/03/2026"', ';"12.345,679";'])
  map.schema!.columns.get('Prezzo')!.scale = 9
  expect(await map.intoCSV({ locale: 'it', columns: ['Prezzo'] })).toContain('"12.345,6789"')
})

test('JSON carries types, values and the query, which the cloud takes from nobody', () => {
  const { map, session } = openMap()
  // JSON knows no dates, so the one in the condition has to be recognized and made a date again on
  // loading.
  map.query = { type: 's', dm: 'None', where: [{ locVar: new Date('2024-02-29T10:00:00.000Z') }] }
  const row = map.add({ Nome: 'è', Prezzo: 1.5, Data: '2024-02-29', Extra: { a: [1] } })
  row.hidden = true
  const json = JSON.parse(JSON.stringify(map)) as ReturnType<typeof map.toJSON>
  const copy = openMap().map
  copy.loadFromJSON(json)
  expect(copy.query).toEqual(map.query)
  expect(copy.row?.getColumn('Data')).toEqual(row.getColumn('Data'))
  expect(copy.schema?.toJSON()).toEqual(map.schema?.toJSON())
  expect(JSON.stringify(copy.row)).toBe(JSON.stringify(row))
  expect(JSON.parse(map.intoJSON() as string)).toEqual({ rows: [expect.objectContaining({ Nome: 'è' })] })
  // A session that isn't offline takes the rows from the JSON but leaves its query out.
  const onCloud = openMap(false).map
  onCloud.loadFromJSON(json)
  expect([onCloud.query, onCloud.length]).toEqual([undefined, 1])
  // A map with neither name nor schema must survive the trip too, and counts as loaded afterwards.
  const empty = new DataMap(session)
  empty.loadFromJSON(JSON.parse(JSON.stringify(new DataMap(session))))
  expect([empty.length, empty.loaded]).toEqual([0, true])
})
