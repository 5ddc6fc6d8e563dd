// Random filters of a list. A phone must get the documents that the same filters find on the cloud, whatever its time zone
// and language are.

import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { plainText } from '../../common/texts'
import { dice, seeds } from '../../test/support/dice'
import { linkPhoneAndCloud } from '../../test/support/phoneAndCloud'
import { createTestDatabase } from '../../test/support/postgres'
import type { TestDatabase } from '../../test/support/postgres'
import type { Application } from '../application/application'
import { PostgresPools } from '../database/postgres/pools'
import { postgresClass } from '../database/postgres/postgres'
import type { TableDefinition } from '../database/schema/definition'
import { cloudPart, registerCloudParts } from '../documents/cloudPart'
import { Collection } from '../documents/collection'
import { documentClass, registerDocuments } from '../documents/documentClass'
import { columnsOf, defineSchema } from '../documents/documentSchema'
import type { Session } from '../session/session'
import { dataMapLists } from '../values/runtime'
import { autoConnectTypes } from './types'

const table = {
  id: 'v',
  name: 'Visit',
  fields: [
    { id: 'v1', name: 'Number', datatype: 'i', pk: true, notn: true },
    { id: 'v2', name: 'Name', datatype: 'vc' },
    { id: 'v3', name: 'Guests', datatype: 'i' },
    { id: 'v4', name: 'Price', datatype: 'd', maxlen: 8, scale: 2 },
    { id: 'v5', name: 'Paid', datatype: 'b' },
    { id: 'v6', name: 'Day', datatype: 'da' },
    { id: 'v7', name: 'Moment', datatype: 'dt' },
    { id: 'v8', name: 'Hour', datatype: 'ti' },
  ],
} as const satisfies TableDefinition

const COLUMNS = ['Name', 'Guests', 'Price', 'Paid', 'Day', 'Moment', 'Hour'] as const

class Visit extends documentClass(
  defineSchema({
    name: 'Visits.Visit',
    model: 'Visits',
    table: 'Visit',
    properties: columnsOf(table),
    remoteMethods: {},
  }),
) {}

const pools = new PostgresPools()
class Visits extends postgresClass(pools) {
  override schema = { id: 'visits', name: 'Visits', type: '', cs: true, tables: [table] }
}

/** Nights in which clocks change, midnights of several zones, and the ends of a month and a year. */
const MOMENTS = [
  '2025-12-31T22:59:59.999Z',
  '2025-12-31T23:00:00Z',
  '2026-01-01T04:59:00Z',
  '2026-01-01T05:00:00Z',
  '2026-03-08T06:59:00Z',
  '2026-03-29T00:30:00Z',
  '2026-03-29T01:30:00.123Z',
  '2026-03-31T22:00:00Z',
  '2026-10-25T00:30:00Z',
  '2026-10-25T01:30:00Z',
]
const ZONES = ['Europe/Rome', 'America/New_York', 'Pacific/Kiritimati', 'Asia/Kolkata', 'UTC']
const LANGUAGES = ['it', 'en-US', 'en-GB', 'de']
const NAMES = ['Ann', 'Annabel', 'da ann', "D'Oro; bar", '50%', 'a_b', '=5', '>x', '', 'Città']

let server: TestDatabase

beforeAll(async () => {
  server = await createTestDatabase()
  const database = new Visits()
  database.setOptions(server.url)
  await database.updateSchema()
  const values = Array.from({ length: 60 }, (_value, i) => {
    const moment = MOMENTS[i % MOMENTS.length]!
    const own = [
      NAMES[(i * 7) % 10]!.replaceAll("'", "''"),
      i % 7,
      (i % 9) * 1.25 - 2,
      i % 3 === 0,
      moment.slice(0, 10),
      moment,
      `${String((i * 5) % 24).padStart(2, '0')}:${i % 2 ? '30' : '00'}:00`,
    ]
    return `(${[i, ...own.map((one, column) => ((i + column) % 11 === 0 ? 'null' : `'${String(one)}'`))].join()})`
  })
  await database.executeSQL(`insert into "Visit" values ${values.join()}`, false)
})

afterAll(async () => {
  await pools.end()
  await server.drop()
})

function register(application: Application): void {
  application.logWriter = () => undefined
  registerDocuments(application, [Visit])
  if (application.isOffline()) return
  application.remoteDBurls = { Visits: server.url }
  application.classes.register('Visits', Visits)
  registerCloudParts(application, [cloudPart(Visit, { load: 'everybody' })])
}

type Column = (typeof COLUMNS)[number]
interface Added {
  addFilter?: Parameters<Collection['addFilter']>
  addDOFilter?: Parameters<Collection['addDOFilter']>
}

async function find(session: Session, filters: readonly Added[]): Promise<(number | null)[]> {
  const visits = new Collection<Visit>(session, Visit)
  visits.orderBy = 'Number'
  for (const { addFilter, addDOFilter } of filters) {
    if (addFilter) visits.addFilter(...addFilter)
    if (addDOFilter) visits.addDOFilter(...addDOFilter)
  }
  await visits.load()
  return Array.from(visits, (visit) => visit.Number)
}

test.each(seeds(8))('a phone finds what the cloud finds: %i', async (seed) => {
  const roll = dice(seed * 7919)
  const some = <T>(items: readonly T[]): T => items[roll(items.length)]!
  const [timeZone, language] = [some(ZONES), some(LANGUAGES)]
  const link = linkPhoneAndCloud({ register })
  const { phone } = link
  phone.device.setProp({ timeZone, language })
  const sync = phone.sync!
  phone.asksCloud = true
  sync.autoConnect = autoConnectTypes.alwaysConnected
  sync.enabled = true
  onTestFinished(() => void (sync.enabled = false))
  expect(await sync.connect()).toBe(true)
  const cloud = link.cloud.createSession()
  cloud.locale.timeZone = timeZone
  cloud.locale.setLanguage(language)

  const all = new Collection<Visit>(phone, Visit)
  await all.load()
  expect(all.length).toBe(60)
  const visits = [...all]

  /** What somebody types who sees the value, with the signs of filters around it. */
  function typed(column: Column): string {
    const shown = () =>
      plainText(all.schema!.columns.get(column)!.valueToString(some(visits)[column], phone) ?? '')
    const text = shown()
    return some([
      () => text,
      () => text.slice(0, roll(text.length + 1)),
      () => some(['>', '<', '=', '#', '!', '.', '*']) + text,
      () => `${text}:${shown()}`,
      () => `:${text}`,
      () => `${text};${shown()}`,
      () => some(['2026', '03/2026', '>2025', '12/2025:03/2026', 'x']),
    ])()
  }

  let found = 0
  for (let i = 0; i < 40; i++) {
    const filters = Array.from({ length: 1 + roll(2) }, (): Added => {
      const column = some(COLUMNS)
      const visit = some(visits)
      const { [column]: value } = visit
      return some<() => Added>([
        () => ({ addFilter: [column, typed(column), roll(3) === 0] }),
        () => ({ addFilter: [column, value, roll(3) === 0, roll(2) === 0] }),
        () => ({ addFilter: [column, [value, some(visits)[column]]] }),
        () => ({ addDOFilter: [column, value] }),
        () => ({ addDOFilter: [column, visit, column] }),
      ])()
    })
    const onCloud = await find(cloud, filters)
    const label = `${timeZone} ${language} ${JSON.stringify(filters)}`
    expect.soft(await find(phone, filters), label).toEqual(onCloud)
    if (onCloud.length > 0 && onCloud.length < visits.length) found++
  }
  expect(found).toBeGreaterThan(10)

  for (const column of COLUMNS) {
    const pages = new Collection<Visit>(phone, Visit)
    Object.assign(pages, { dataPagingMode: dataMapLists.dataPagingModes.keyset, dataPageSize: 7 })
    const orderBy = `${column}${some(['', ' desc'])}, Number`
    const where = { not: { column: 'Guests', is: 'eq', value: roll(7) } } as const
    await pages.load({ orderBy, where })
    while ((await pages.loadNextPage()) > 0);
    const whole = await new Collection<Visit>(phone, Visit).load({ orderBy })
    const ofCloud = await new Collection<Visit>(cloud, Visit).load({ orderBy, where })
    const numbers = (list: Iterable<Visit>) => Array.from(list, (visit) => visit.Number)
    const wanted = numbers([...whole].filter(({ Guests }) => Guests !== where.not.value))
    expect.soft(numbers(pages), `${timeZone} ${orderBy}`).toEqual(wanted)
    expect.soft(numbers(ofCloud), `${timeZone} ${orderBy}`).toEqual(wanted)
    await pages.search('Ann')
    expect.soft(wanted, `${timeZone} ${orderBy}`).toEqual(expect.arrayContaining(numbers(pages)))
  }

  // Both could be wrong alike.
  for (const column of COLUMNS) {
    const { [column]: value } = some(visits)
    const same = visits.filter((visit) => value !== null && String(visit[column]) === String(value))
    const numbers = same.map((visit) => visit.Number)
    expect
      .soft(await find(phone, [{ addDOFilter: [column, value] }]), `${column} ${String(value)}`)
      .toEqual(numbers)
    if (value === null) continue
    const where = { column, is: 'eq', value } as const
    const list = await Visit.loadCollection(phone, {}, { where, orderBy: 'Number' })
    expect
      .soft(
        Array.from(list, (visit) => visit.Number),
        `${timeZone} ${column}`,
      )
      .toEqual(numbers)
  }
})
