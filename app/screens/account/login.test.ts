/*
 * Checks what a user sees who leaves the login screen before the cloud has answered, when the
 * answer then lets him in. `accedi` is replaced by a promise that the test settles itself, so the
 * tap, the way back and the answer come in a fixed order. Either nothing or a second login screen
 * is opened in between, and `Shown` has to be on top at the end in both cases.
 */
import { expect, test, vi } from 'vitest'
import { PATIENCE } from '../../../test/support/patience'
import { openSession } from '../../../test/support/session'
import { content, page, screenOf } from '../../../runtime'
import { register } from '../../app'
import { Utente } from '../../data/accounts/utente'
import { Main } from '../navigation/main'
import { Login } from './login'

const shown = vi.fn<() => void>()
class Shown extends screenOf('Shown', { page: page({ children: { content: content() } }) }) {
  override onBack = shown
}

test.each([
  ['sees at once on the page where he is that he is signed in', []],
  ['isn’t left at the form for it', ['Login']],
])('whoever has gone back from a silent network %s', async (_, opened) => {
  const { session, application } = openSession({ register })
  for (const screen of [Shown, Login]) application.classes.register(screen.name, screen)
  session.appAttiva = null
  const { stack } = Main.of(session)!
  for (const name of ['Shown', 'Login']) stack.push(name, {})
  await vi.waitFor(() => expect(stack.length).toBe(2), PATIENCE)
  vi.spyOn(session, 'popup').mockResolvedValue(0)
  // A promise runs its callback at once, so `answer` is already the real resolver when the button
  // is pressed.
  let answer = (): void => undefined
  vi.spyOn(Utente, 'accedi').mockReturnValue(
    new Promise((resolve) => (answer = () => resolve({ EsitoBool: true, Testo: '' }))),
  )
  const login = stack.top as Login
  const { Username, Password, btnAccedi } = login.page.content
  Username.item.field.value = Password.item.field.value = 'ada'
  // Not awaited here, since it can't end before `answer` is called.
  const entered = btnAccedi.onClick!({}, btnAccedi)
  shown.mockClear()
  stack.pop()
  for (const name of opened) stack.push(name, {})
  await vi.waitFor(() => expect([stack.length, login.isOpen]).toEqual([1 + opened.length, false]), PATIENCE)
  answer()
  await entered
  // One call is for going back, the other for the late answer.
  await vi.waitFor(() => expect(shown).toHaveBeenCalledTimes(2), PATIENCE)
  expect(stack.top?.className).toBe('Shown')
})
