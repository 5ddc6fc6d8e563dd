/*
 * Tests limits on how often and in what order callers are served, against a cloud with a real
 * database. The counts are rows of `z_limit`, so they hold across connections, and tests let time
 * pass by moving `until` instead of waiting. Cloud and counts last for the whole file, so each
 * test uses addresses of its own.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openAppCloud } from '../../test/support/appCloud'
import type { AppCloud } from '../../test/support/appCloud'
import type { Session } from '../../runtime'
import { FairPlaces } from '../../runtime/cloud'
import { dbVyk } from '../tables/dbVyk'
import { oneByOne, perNetwork } from './limits.cloud'

let cloud: AppCloud

beforeAll(async () => {
  cloud = await openAppCloud()
})
afterAll(() => cloud.close())

const mayWrite = perNetwork('letters', 10)

/** How often it works out of so many times at once, each with a connection to a process of its own. */
async function write(times: number, address: string): Promise<number> {
  // All calls start before any is awaited, so they compete for the same count.
  const answers = Array.from({ length: times }, async () => {
    const session = (await cloud.connect()).cloudSession()
    session.device.ipAddress = address
    return mayWrite(session)
  })
  return (await Promise.all(answers)).filter(Boolean).length
}

test('a network is counted through all its connections and addresses, and only for a while', async () => {
  expect(await write(8, '2001:db8:1:2::1')).toBe(8)
  expect(await write(8, '2001:db8:1:2:ffff::1')).toBe(2)
  expect(await write(8, '2001:db8:1:3::1')).toBe(8)
  // Whoever has many networks gets no further than with four of them.
  const neighbours: number[] = []
  // One after the other, as the order decides who is refused. Networks 2 and 3 have used 10 and 8,
  // so 8, 8 and 6 more reach 40, four times the limit, and the last gets 0.
  for (const network of [4, 5, 6, 7]) neighbours.push(await write(8, `2001:db8:1:${network}::1`))
  expect(neighbours).toEqual([8, 8, 6, 0])
  expect(await write(8, '2001:db8:2:1::1')).toBe(8)
  // Half an hour later.
  await cloud.sql.query(`update z_limit set until = until - interval '30 minutes'`)
  // Half an hour gives back half of the limit of 10, so 5 of 8 pass.
  expect(await write(8, '2001:db8:1:2::1')).toBe(5)
})

test('what was counted while the clock was ahead keeps nobody out once it is right', async () => {
  expect(await write(2, '192.0.2.7')).toBe(2)
  await cloud.sql.query(`update z_limit set until = until + interval '1 hour'`)
  // The two earlier calls no longer count, so the full 10 of 12 pass.
  expect(await write(12, '192.0.2.7')).toBe(10)
})

test('whoever asks for masses lets others pass, whatever connections he opens', async () => {
  const inTurn = oneByOne()
  const done: string[] = []
  const ask = (ipAddress: string): Promise<number> =>
    inTurn({ device: { ipAddress } } as Session, async () => done.push(ipAddress))
  const stranger = Array.from({ length: 9 }, (_, i) => `2001:db8:7:${i}::1`)
  await Promise.all([...stranger, '10.0.0.2'].map(ask))
  // The first stranger starts at once. Then comes the other address, before the eight strangers
  // who asked earlier.
  expect(done.indexOf('10.0.0.2')).toBe(1)
})

test('whoever waits for the database keeps his place among the phones that are served', async () => {
  const session = (await cloud.connect()).cloudSession()
  const places = new FairPlaces(1, 50)
  Object.assign(session.application, { places })
  const done: string[] = []
  // Not awaited here, so that it holds its place when the next one asks. If waiting for the query
  // gave the place away, 'next' would be done first.
  const slow = places.run(session, async () => {
    await dbVyk(session).executeSQL('select pg_sleep(0.3)', true)
    done.push('slow')
  })
  await places.run({}, async () => done.push('next'))
  await slow
  expect(done).toEqual(['slow', 'next'])
})
