import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openSession } from '../../test/support/session'
import { createView } from './createView'
import { screenOf, timer } from './design'

class Clock extends screenOf('Clock', { timer: timer({ interval: 100, enabled: true }) }) {}

beforeEach(() => void vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] }))
afterEach(() => void vi.useRealTimers())

test('a timer runs at its period until it is stopped or closed, whatever its handler does', () => {
  const { session } = openSession()
  vi.spyOn(session.application, 'log').mockReturnValue()
  const { timer } = createView(Clock, session)
  timer.onTick = vi.fn<() => void>(() => {
    throw new Error('late')
  })
  timer.enabled = true
  vi.advanceTimersByTime(250)
  expect(timer.onTick).toHaveBeenCalledTimes(2)
  // The new period counts from now.
  timer.interval = 200
  vi.advanceTimersByTime(150)
  expect(timer.onTick).toHaveBeenCalledTimes(2)
  vi.advanceTimersByTime(50)
  expect(timer.onTick).toHaveBeenCalledTimes(3)
  timer.enabled = false
  const copy = timer.clone()
  expect(copy).toMatchObject({ interval: 200, enabled: false, pid: 'Clock.timer' })
  timer.enabled = true
  timer.close()
  // Code of the screen that still waited for something goes on.
  timer.enabled = true
  vi.advanceTimersByTime(1000)
  expect(timer.onTick).toHaveBeenCalledTimes(3)
  expect(session.eleMap.has(timer.id)).toBe(false)
  // In a list in a list's row, the template closes with the row's, too.
  timer.close()
  expect(timer.clone().enabled).toBe(true)
})
