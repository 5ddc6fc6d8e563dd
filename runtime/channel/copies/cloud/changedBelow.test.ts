// What the database changes by itself when a row gets another key.

import { expect, test } from 'vitest'
import { Market, openTown, Shop } from '../../../../test/support/town'
import { findChangedBelow } from './changedBelow'

test('a row that refers to another one follows its key, and nothing else of it', async () => {
  const [old, next] = [crypto.randomUUID().toUpperCase(), crypto.randomUUID().toUpperCase()]
  const town = await openTown()
  await town.sql(`insert into "Shop" ("Code", "Name") values ('${old}', 'Forno')`)
  await town.sql(`insert into "Market" values ('${old}', 5)`)
  const shop = (await Shop.loadByKey(town.session, old))!
  const find = () => town.database.transaction(() => findChangedBelow(shop, [Market]))
  shop.Name = 'Forno Rossi'
  expect(await find()).toEqual([])
  shop.Code = next
  const found = (await find()) as Market[]
  expect(found.map((market) => [market.getOriginalValue('Code'), market.Code, market.Stalls])).toEqual([
    [old, next, 5],
  ])
  await town.close()
})
