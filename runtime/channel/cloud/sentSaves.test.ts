/*
 * Checks that two saves of one visitor run at once while a third waits, and that another visitor's
 * work starts all the same.
 */
import { expect, test } from 'vitest'
import { openSession } from '../../../test/support/session'
import { inTurnOfVisitor } from './sentSaves'

test('people of whom an app knows nothing wait for their own saves alone', async () => {
  const { application } = openSession({ offline: false })
  const [busy, other] = ['busy', 'other'].map((id) => application.createSession(id))
  const saves: (() => void)[] = []
  const slow = (): Promise<void> => new Promise((resolve) => saves.push(resolve))
  const work = [1, 2, 3].map(() => inTurnOfVisitor(busy!, slow))
  expect(await inTurnOfVisitor(other!, async () => saves.length)).toBe(2)
  // Only two are listed yet; the third comes later, when a place is free.
  for (const end of saves) end()
  await expect.poll(() => saves.length).toBe(3)
  saves[2]!()
  await Promise.all(work)
})
