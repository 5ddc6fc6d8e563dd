// Two people with their phones, and the cloud in the same process.

import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Session } from '../../runtime'
import { openAppCloud } from '../support/appCloud'
import type { AppCloud } from '../support/appCloud'
import { Note } from './app'

let cloud: AppCloud
beforeAll(async () => {
  cloud = await openAppCloud({ app: 'test/notebook' })
})
afterAll(() => cloud.close())

/**
 * The owner is given apart from the phone, so that a phone can also name somebody else.
 */
function write(phone: Session, owner: string): Promise<boolean> {
  const note = new Note(phone, { owner, text: 'Buy bread' })
  note.inserted = true
  return note.save()
}

test('nobody reads the notes of others, or writes among them', async () => {
  const { phone: ada } = await cloud.connect({ user: 'ada' })
  const { phone: ben } = await cloud.connect({ user: 'ben' })
  // Ben's phone names ada as the owner. The refusal arrives as false and not as an exception.
  expect([await write(ada, 'ada'), await write(ben, 'ada')]).toEqual([true, false])
  // Neither phone asks for a certain owner. Ada's single note also shows that Ben's wasn't stored
  // among hers.
  const notes = await Promise.all([ada, ben].map((phone) => Note.loadCollection(phone, {})))
  expect(notes.map(({ length }) => length)).toEqual([1, 0])
})
