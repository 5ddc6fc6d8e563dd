import { expect, onTestFinished, test, vi } from 'vitest'
import { FairPlaces } from './fairPlaces'

const turn = (): Promise<void> => new Promise((resolve) => setImmediate(resolve))

test('who asks for one thing is next, however much others have asked for before', async () => {
  const places = new FairPlaces(1)
  const [greedy, modest] = [{}, {}]
  const done: string[] = []
  const ask = (owner: object, name: string): Promise<void> =>
    places.run(owner, '', async () => {
      await turn()
      done.push(name)
    })
  const all = ['a', 'b', 'c', 'd'].map((name) => ask(greedy, name))
  await Promise.all([...all, ask(modest, 'modest')])
  expect(done).toEqual(['a', 'modest', 'b', 'c', 'd'])
})

test('what waits for something else keeps no place, and fails for itself', async () => {
  const places = new FairPlaces(1, 1)
  let end = (): void => undefined
  const slow = places.run({}, '', () => new Promise<void>((resolve) => (end = resolve)))
  await expect(places.run({}, '', () => Promise.reject(new Error('x')))).rejects.toThrow('x')
  expect(await places.run({}, '', () => Promise.resolve('done'))).toBe('done')
  end()
  await slow
})

test('in a busy process, many callers of a network that uses much leave places for others', async () => {
  let now = 0
  let isBusy = true
  vi.spyOn(performance, 'now').mockImplementation(() => now)
  onTestFinished(() => void vi.restoreAllMocks())
  const places = new FairPlaces(4, Infinity, () => isBusy)
  const started: string[] = []
  const ends: (() => void)[] = []
  const start = (network: string): Promise<void> =>
    places.run({}, network, () => {
      started.push(network)
      return new Promise((end) => ends.push(end))
    })
  const first = start('busy')
  await turn()
  now = 10_000
  ends.shift()!()
  await first

  const all = ['busy', 'busy', 'other'].map(start)
  await turn()
  expect(started.slice(1)).toEqual(['busy', 'other'])
  ends.shift()!()
  await turn()
  expect(started.slice(1)).toEqual(['busy', 'other', 'busy'])
  // It only waits for its database.
  isBusy = false
  all.push(start('busy'))
  await turn()
  expect(started).toHaveLength(5)
  for (const end of ends) end()
  await Promise.all(all)
})
