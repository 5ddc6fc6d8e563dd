// Which notes phones get of documents whose classes extend each other.

import { expect, test } from 'vitest'
import { Market, openTown, Shop } from '../../../test/support/town'
import type { SyncDO } from '../syncDO'
import type { SyncMessage } from '../types'
import type { Note } from './changeNotes'
import { readOwners, record } from './changeNotes'

test('a shop is noted as a market, too, only if it is one', async () => {
  const town = await openTown()
  const noted: string[] = []
  const sendMessage = async ({ body }: SyncMessage): Promise<void> => void noted.push((body as Note).dna)
  const plugin = { id: 'DO', maxAge: 1, sync: { sendMessage } } as unknown as SyncDO
  const classes = [Shop, Market]
  for (const opened of [
    new Shop(town.session, { Name: 'Forno' }),
    new Market(town.session, { Name: 'Fiera' }),
  ]) {
    opened.inserted = true
    expect(await opened.save()).toBe(true)
    const shop = (await Shop.loadByKey(town.session, opened.Code))!
    shop.Name = 'Nuovo'
    await town.database.transaction(() => readOwners(shop, classes))
    await record(plugin, shop, classes)
  }
  // Phones would take one that isn't there for gone, and the shop with it.
  expect(noted.map((dna) => dna.split(',')[0])).toEqual(['"Town$Shop"', '"Town$Shop"', '"Town$Market"'])
  await town.close()
})
