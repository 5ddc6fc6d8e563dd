/*
 * Checks how often and how long a request is repeated when no answer comes. Fake timers replace
 * the clock, so a minute of waiting passes at once, and each test counts the calls of its `ask`.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { openSession } from '../../test/support/session'
import { InterruptedError } from '../../runtime'
import { untilAnswered, untilDone } from './untilDone'

afterEach(() => vi.useRealTimers())

test('what the network has lost is asked again, and a refusal is heard at once', async () => {
  vi.useFakeTimers()
  const { session } = openSession({})
  const ask = vi.fn().mockRejectedValueOnce(new InterruptedError()).mockRejectedValue(new Error('Refused'))
  // Handles the rejection before the clock moves, and turns it into a text to compare.
  const outcome = untilDone(session, ask).catch(String)
  await vi.advanceTimersByTimeAsync(3000)
  expect([await outcome, ask.mock.calls.length]).toEqual(['Error: Refused', 2])
})

test.each([
  ['silent', 30_000, 2],
  ['away', 0, 6],
])('a customer hears something within about a minute when the cloud is %s', async (_, silence, tries) => {
  vi.useFakeTimers()
  const { session } = openSession({})
  // A silent cloud uses up 30 seconds a try, so two fill a minute. One that is away fails at once,
  // which leaves time for six.
  const ask = vi.fn(async () => {
    await session.sleep(silence)
    throw new Error('No answer')
  })
  const answer = untilAnswered(session, ask)
  await vi.advanceTimersByTimeAsync(65_000)
  expect([await answer, ask.mock.calls.length]).toEqual([undefined, tries])
})

test('an order outlasts half a minute without a network', async () => {
  vi.useFakeTimers()
  const { session } = openSession({})
  let isAway = true
  const sync = {
    isClientProxy: () => true,
    isOffline: () => isAway,
    connectionStatus: 'connected',
    connect: async () => !isAway,
  }
  Object.assign(session, { sync })
  const ask = vi.fn(async () => {
    if (isAway) throw new Error('No network')
    return 'placed'
  })
  const answer = untilAnswered(session, ask)
  await vi.advanceTimersByTimeAsync(30_000)
  isAway = false
  // Nobody has to wait for the next try.
  await vi.advanceTimersByTimeAsync(500)
  // A try while the network was away would have thrown and been counted, so the single call is the
  // successful one.
  expect(ask).toHaveBeenCalledOnce()
  expect(await answer).toBe('placed')
})
