/*
 * Drives an `Observer` with plain objects and mocked callbacks. A test changes an object, calls
 * one of the mark methods and lets turns go by, because the comparison runs in a later turn; only
 * `notify` calls back at once. The later tests deal with the limit of 50 calls for each callback:
 * loops must come to rest under it, and steady changes from outside must get past it.
 */
import { expect, test, vi } from 'vitest'
import { nextTurn, turnEnded } from '../../common/turns'
import type { ObserverCallback } from './observer'
import { Observer } from './observer'

const callback = () => vi.fn<ObserverCallback>()

test('watchers hear once of what the work changed', async () => {
  const observer = new Observer(() => undefined)
  // `name` is skipped by the observer, and NaN counts as equal to itself, so neither is reported
  // below.
  const object: Record<string, unknown> = { state: 'off', name: 'a', same: Number.NaN }
  const heard = callback()
  observer.observe(object, heard)
  observer.observe(object, heard)
  observer.markObservers()
  observer.markObservers()
  object['state'] = 'on'
  object['added'] = 1
  object['name'] = 'b'
  await turnEnded()
  expect(heard).toHaveBeenCalledExactlyOnceWith([
    { type: 'update', name: 'state', object, oldValue: 'off' },
    { type: 'update', name: 'added', object, oldValue: undefined },
  ])
  // Between two comparisons the state goes away and comes back. Only the values at the time of
  // comparing count, so nobody hears of it.
  object['state'] = 'off'
  object['state'] = 'on'
  observer.markObservers()
  await turnEnded()
  observer.unobserve(object, heard)
  object['state'] = 'off'
  observer.markObservers()
  await turnEnded()
  expect(heard).toHaveBeenCalledTimes(1)
})

test('an announcement reaches the watchers of that object at once, past a failing one', () => {
  const failures: unknown[] = []
  const observer = new Observer((error) => failures.push(error))
  const [row, other] = [{}, {}]
  const [first, second] = [callback(), callback()]
  first.mockImplementation(() => {
    throw new Error('broken')
  })
  observer.observe(row, first)
  observer.observe(row, second)
  observer.observe(other, second)
  // The first callback throws. Its error goes to the handler, and the second is still called,
  // once, although it watches another object as well.
  observer.getNotifier(row).notify({ name: 'Nome', oldValue: 'x' })
  expect(second).toHaveBeenCalledExactlyOnceWith([
    { type: 'update', object: row, name: 'Nome', oldValue: 'x' },
  ])
  expect(failures).toHaveLength(1)
  observer.deleteObservers(row)
  observer.getNotifier(row).notify({ name: 'Nome' })
  expect(second).toHaveBeenCalledTimes(1)
})

test('a property with a new value at each look is not compared without an end, and keeps no other from being heard', async () => {
  const observer = new Observer(() => undefined)
  const [heard, other] = [callback(), callback()]
  observer.observe(
    {
      // Each look runs the getter and gets a new array, which never equals the last one.
      get lines() {
        return []
      },
    },
    heard,
  )
  // What it changes on the screen is compared, too.
  heard.mockImplementation(() => nextTurn(() => observer.markForOwnChanges()))
  const row = { votes: 0 }
  observer.observe(row, other)
  const pass = async (turns: number): Promise<void> => {
    observer.markObservers()
    for (let turn = 0; turn < turns; turn++) await turnEnded()
  }
  // A round takes about two turns, so the 50 calls are used up after about 100. The votes fall
  // shortly before, at and after that moment.
  for (let moment = 90; moment < 110; moment++) {
    await pass(moment)
    row.votes++
    await pass(200)
  }
  // The 40 passes clear the counts 40 times, which allows about 2000 calls.
  expect(heard.mock.calls.length).toBeLessThan(3000)
  expect(other).toHaveBeenCalledTimes(20)
})

test('watchers that change each other in a ring come to rest', async () => {
  const observer = new Observer(() => undefined)
  const ring = [{ value: 0 }, { value: 0 }, { value: 0 }]
  const heard = callback()
  for (const [at, object] of ring.entries())
    observer.observe(object, (changes) => {
      heard(changes)
      // Index 0 changes the last object, as `at(-1)` wraps around. Three callbacks with 50 calls
      // each make 150 at most.
      ring.at(at - 1)!.value++
      nextTurn(() => observer.markForOwnChanges())
    })
  observer.markObservers()
  ring[0]!.value++
  for (let turn = 0; turn < 1000; turn++) await turnEnded()
  expect(heard.mock.calls.length).toBeLessThan(200)
})

test.each([
  ['a timer of the app is', 'markForOwnChanges', 3],
  ['answers without a pause are', 'markObservers', 1],
] as const)('%s followed to the end', async (_, mark, turns) => {
  const observer = new Observer(() => undefined)
  const clock = { seconds: 0 }
  const heard = callback()
  observer.observe(clock, heard)
  // The 100 changes exceed the limit of 50. With a timer, the three turns leave a pause in which
  // the counts are cleared; with answers, `markObservers` clears them itself.
  for (clock.seconds = 1; clock.seconds <= 100; clock.seconds++) {
    observer[mark]()
    for (let turn = 0; turn < turns; turn++) await turnEnded()
  }
  expect(heard).toHaveBeenCalledTimes(100)
})
