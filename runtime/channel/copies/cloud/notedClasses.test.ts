// Which notes phones get of documents that several classes know.

import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { Market, openTown, Shop } from '../../../../test/support/town'
import type { Town } from '../../../../test/support/town'
import type { Document } from '../../../documents/document'
import { documentClass, registerDocuments } from '../../../documents/documentClass'
import { defineSchema } from '../../../documents/documentSchema'
import type { SyncDO } from '../../syncDO'
import type { SyncMessage } from '../../types'
import { readOwners, record } from './changeNotes'
import type { Note } from './changeNotes'

/** A shop in other words. */
class Sign extends documentClass(
  defineSchema({
    name: 'Test.Sign',
    model: 'Town',
    table: 'Shop',
    properties: { Id: { type: 'id', key: true, column: 'Code' }, Text: { type: 'vc', column: 'Name' } },
  }),
) {}

let town: Town
let noted: string[]

beforeAll(async () => {
  town = await openTown()
  registerDocuments(town.session.application, [Sign])
})
afterAll(() => town.close())
beforeEach(() => (noted = []))

async function open(shop: Shop | Market): Promise<Shop> {
  Object.assign(shop, { Name: 'Forno', inserted: true })
  expect(await shop.save()).toBe(true)
  return (await Shop.loadByKey(town.session, shop.Code))!
}

async function note(document: Document): Promise<void> {
  const sendMessage = async ({ body }: SyncMessage): Promise<void> => void noted.push((body as Note).dna)
  const plugin = { id: 'DO', maxAge: 1, sync: { sendMessage } } as unknown as SyncDO
  await town.database.transaction(() => readOwners(document, [Shop, Market]))
  await record(plugin, document, [Shop, Market])
}

test('a shop is noted as a market, too, only if it is one', async () => {
  for (const shop of [await open(new Shop(town.session)), await open(new Market(town.session))])
    await note(Object.assign(shop, { Name: 'Nuovo' }))
  // Phones would take one that isn't there for gone, and the shop with it.
  expect(noted.map((dna) => dna.split(',')[0])).toEqual(['"Town$Shop"', '"Town$Shop"', '"Town$Market"'])
})

test('a class may have other names for the columns', async () => {
  const shop = await open(new Shop(town.session))
  await note(Object.assign((await Sign.loadByKey(town.session, shop.Code))!, { Text: 'Nuovo' }))
  expect(noted).toEqual([shop.getDNA()])
})
