/*
 * Checks both halves of a background start: the synchronous part before the first await, and the
 * failure that follows it.
 */
import { expect, test, vi } from 'vitest'
import { turnEnded } from '../../common/turns'
import { inBackground } from './inBackground'

test('a routine that fails after an await reaches the handler once, on a later turn, with its session', async () => {
  const handleException = vi.fn<(error: unknown) => void>()
  const steps: string[] = []
  inBackground({ id: 'S1', application: { handleException } }, async () => {
    steps.push('started')
    await Promise.resolve()
    throw new Error('late')
  })
  // Checked without any wait, so the routine must have run before inBackground returned.
  expect(steps).toEqual(['started'])
  await turnEnded()
  await turnEnded()
  expect(handleException).toHaveBeenCalledTimes(1)
  expect(handleException.mock.calls[0]?.[0]).toMatchObject({ message: 'late', sid: 'S1' })
})
