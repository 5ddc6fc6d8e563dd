// Who somebody is for the cloud. It believes his phone only with the key that it has given.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { openAppCloud } from '../../support/appCloud'
import type { AppCloud } from '../../support/appCloud'
import { SAMPLE_APP } from '../../support/sampleApp'
import { Person } from './signIn'

let cloud: AppCloud
beforeAll(async () => {
  cloud = await openAppCloud({ app: SAMPLE_APP })
})
afterAll(() => cloud.close())

test('nobody becomes somebody else by his name alone', async () => {
  const { phone } = await cloud.connect()
  // The key from registering is kept, because signing in later has to give the same one.
  const key = await Person.register(phone, 'ada', 'Ada-1234')
  await Person.register(phone, 'ben', 'Ben-1234')
  // The elements are awaited one after the other: a taken name, somebody else's password, then the
  // right one.
  expect([
    await Person.register(phone, 'ada', 'Ben-1234'),
    await Person.signIn(phone, 'ada', 'Ben-1234'),
    await Person.signIn(phone, 'ada', 'Ada-1234'),
  ]).toEqual([null, null, key])

  // Nothing at all, a name without a key, Ada's key under Ben's name, and the pair that belongs
  // together. Only the last may give a user; the others connect all the same, as guests.
  const claims = [{}, { login: 'ada' }, { login: 'ben', key }, { login: 'ada', key }]
  const links = await Promise.all(claims.map((claim) => cloud.connect(claim)))
  const users = links.map(({ cloudSession }) => cloudSession().visitor.user)
  expect(users).toEqual([undefined, undefined, undefined, 'ada'])
})
