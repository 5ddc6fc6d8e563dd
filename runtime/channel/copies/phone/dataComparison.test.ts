import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTown, Owner, Shop } from '../../../../test/support/town'
import type { Town } from '../../../../test/support/town'
import { Collection } from '../../../documents/collection'
import { compareData } from './dataComparison'
import type { ComparisonOptions } from './dataComparison'

const PACKAGE = 3

let town: Town
beforeAll(async () => {
  town = await openTown('SQLite')
})
afterAll(() => town.close())

const codeOf = (i: number): string => `00000000-0000-4000-8000-0000000000${String(i).padStart(2, '0')}`

test('what the phone lacks, has otherwise or has too much is found over all packages', async () => {
  const { session } = town
  const own = new Collection(session, Shop)
  for (const i of [1, 2, 3, 4, 5, 7, 8, 9]) own.insert({ Code: codeOf(i), Name: `Shop ${i}` })
  expect(await own.save()).toBe(true)

  const options: ComparisonOptions = { class: Shop }
  const receive = async (...shops: [number, string?][]): Promise<void> => {
    const received = new Collection(session, Shop)
    for (const [i, Name = `Shop ${i}`] of shops) received.add({ Code: codeOf(i), Name })
    received.partial = shops.length === PACKAGE
    await compareData(session, received, PACKAGE, options)
  }
  await receive([1], [3, 'Renamed'], [4])
  expect(options.lDM).toBeDefined()
  await receive([5], [6], [7])
  await receive()
  expect(options.lDM).toBeUndefined()
  const state = ({ inserted, deleted }: Shop): string => (inserted ? 'new' : deleted ? 'gone' : 'changed')
  expect((options.dataDiff!.rows as Shop[]).map((shop) => [shop.Code, state(shop)])).toEqual([
    [codeOf(2), 'gone'],
    [codeOf(3), 'changed'],
    [codeOf(6), 'new'],
    [codeOf(8), 'gone'],
    [codeOf(9), 'gone'],
  ])
})

test('a document counts as the same where the cloud sorts names in another way', async () => {
  const { session } = town
  const own = new Collection(session, Owner)
  for (const Code of ['Zeta', 'alfa', 'beta']) own.insert({ Code, Name: Code })
  expect(await own.save()).toBe(true)
  const received = new Collection(session, Owner)
  for (const Code of ['alfa', 'beta', 'Zeta']) received.add({ Code, Name: Code === 'Zeta' ? 'Zita' : Code })
  const options: ComparisonOptions = { class: Owner }
  await compareData(session, received, 100, options)
  const [changed, ...others] = [...options.dataDiff!] as Owner[]
  expect([changed!.Name, changed!.updated, changed!.deleted, others]).toEqual(['Zita', true, false, []])
})
