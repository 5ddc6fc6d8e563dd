// Copies in a phone's database, without a cloud.

import { expect, test } from 'vitest'
import { Market, openTown } from '../../../../test/support/town'
import { CopiedRows } from './copiedRows'

test('copies are gone from all tables of their class, those that haven’t come again and in the end all', async () => {
  const town = await openTown('SQLite')
  const rows = new CopiedRows(town.session, town.database, async () => [], {
    toLoad: [{ class: 'Town.Market', isAnew: true }],
  })
  const { schema } = Market
  const put = (Code: string): Promise<void> =>
    rows.put({ '@s.type': 'Town.Market', Code: Code.repeat(36), Name: Code, Stalls: 3 })
  const left = async (): Promise<unknown[]> => [
    ...(await town.sql('select Name from Shop')).map(({ Name }) => Name),
    (await town.sql('select ShopCode from Market')).length,
  ]
  await rows.clear(schema)
  for (const code of ['A', 'B']) await put(code)
  await rows.mark(schema)
  await put('B')
  await rows.sweep(schema)
  expect(await left()).toEqual(['B', 1])
  await rows.clear(schema)
  expect(await left()).toEqual([0])
  await town.close()
})
