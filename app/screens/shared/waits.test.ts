/*
 * Checks what a wait comes to when its user goes back before the answer. Home and Info go on the
 * stack of `Main`, the wait starts above Info, and popping Info must dismiss the popup while the
 * work is still open. The work is answered only after that, so `whileLoading` has to end in an
 * `EndedError` although a result came, and `whileSaving` has to hand that result on.
 */
import { expect, test, vi } from 'vitest'
import { PATIENCE } from '../../../test/support/patience'
import { openSession } from '../../../test/support/session'
import { content, EndedError, page, screenOf } from '../../../runtime'
import { Main } from '../navigation/main'
import { whileLoading, whileSaving } from './waits'

class Home extends screenOf('Home', { page: page({ children: { content: content() } }) }) {}
class Info extends screenOf('Info', { page: page({ children: { content: content() } }) }) {}

test.each([
  ['nothing follows from what he has only wanted to see', whileLoading, EndedError],
  ['what he has changed is done all the same', whileSaving, 'done'],
])('whoever goes back in a silent network can go on at once, and %s', async (_, wait, outcome) => {
  const { session, application } = openSession()
  for (const screen of [Home, Info, Main]) application.classes.register(screen.name, screen)
  session.appAttiva = null
  const { stack } = Main.of(session)!
  for (const name of ['Home', 'Info']) stack.push(name, {})
  await vi.waitFor(() => expect(stack.length).toBe(2), PATIENCE)
  const popup = vi.spyOn(session, 'popup')
  let answer = (_text: string): void => undefined
  // A rejection is turned into the class of its error, so one `toBe` serves both rows of the
  // table.
  const ended = wait(
    session,
    { t: 'Wait' },
    () => new Promise<string>((resolve) => (answer = resolve)),
  ).catch((error: unknown) => (error as Error).constructor)
  expect(popup).toHaveBeenLastCalledWith(expect.objectContaining({ message: 'Wait', canGoBack: true }))
  stack.pop()
  await vi.waitFor(
    () => expect(popup).toHaveBeenLastCalledWith(expect.objectContaining({ dismiss: true })),
    PATIENCE,
  )
  answer('done')
  expect(await ended).toBe(outcome)
})
