import { afterEach, expect, test, vi } from 'vitest'
import { openSession } from '../../test/support/session'
import { InterruptedError } from '../../runtime'
import { untilDone } from './untilDone'

afterEach(() => vi.useRealTimers())

test('what the network has lost is asked again, and a refusal is heard at once', async () => {
  vi.useFakeTimers()
  const { session } = openSession({})
  const ask = vi.fn().mockRejectedValueOnce(new InterruptedError()).mockRejectedValue(new Error('Refused'))
  const outcome = untilDone(session, ask).catch(String)
  await vi.advanceTimersByTimeAsync(3000)
  expect([await outcome, ask.mock.calls.length]).toEqual(['Error: Refused', 2])
})
