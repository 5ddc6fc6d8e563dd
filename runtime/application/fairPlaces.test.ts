import { expect, test } from 'vitest'
import { FairPlaces } from './fairPlaces'

const turn = (): Promise<void> => new Promise((resolve) => setImmediate(resolve))

test('who asks for one thing is next, however much others have asked for before', async () => {
  const places = new FairPlaces(1)
  const [greedy, modest] = [{}, {}]
  const done: string[] = []
  const ask = (owner: object, name: string): Promise<void> =>
    places.run(owner, async () => {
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
  const slow = places.run({}, () => new Promise<void>((resolve) => (end = resolve)))
  await expect(places.run({}, () => Promise.reject(new Error('x')))).rejects.toThrow('x')
  expect(await places.run({}, () => Promise.resolve('done'))).toBe('done')
  end()
  await slow
})
