/*
 * Checks Pace with amounts of 100 at 1000 a second, so each accepted call uses up 100 ms of its
 * network's pace.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { Pace } from './pace'

test('whoever sends too fast waits, and nobody in another network does', async () => {
  const pace = new Pace(1000, Infinity)
  const done: string[] = []
  const send = async (address: string, times: number): Promise<void> => {
    await Promise.all(Array.from({ length: times }, () => pace.wait(address, 100)))
    done.push(address)
  }
  const start = performance.now()
  await Promise.all([send('10.0.0.1', 10), send('10.0.0.2', 2)])
  // Ten calls use up 1000 ms, of which 200 may be ahead, so the last waits about 800. Two calls
  // stay within 200 and don't wait.
  expect(performance.now() - start).toBeGreaterThan(700)
  expect(done).toEqual(['10.0.0.2', '10.0.0.1'])
})

test('whoever would have to wait for too long is sent away at once', async () => {
  const clock = vi.spyOn(performance, 'now').mockReturnValue(0)
  onTestFinished(() => clock.mockRestore())
  const pace = new Pace(1000, 100)
  const answers = await Promise.all(Array.from({ length: 10 }, () => pace.wait('10.0.0.1', 100)))
  // The third call is 300 ms ahead and waits the permitted 100. The fourth would reach 400, and
  // since refusals aren't recorded, so would each later one.
  expect(answers).toEqual([true, true, true, ...Array<boolean>(7).fill(false)])
  expect(await pace.wait('10.0.0.2', 100)).toBe(true)
})
