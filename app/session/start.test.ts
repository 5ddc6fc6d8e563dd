// Who uses an app, whatever its tabs keep and its line does.

import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { generateUID36 } from '../../common/ids'
import { openAppCloud } from '../../test/support/appCloud'
import type { AppCloud } from '../../test/support/appCloud'
import { installTown, PASSWORDS } from '../../test/support/borgochiaro'
import { TOWN_LAUNCHER } from '../../test/support/customers'
import { PATIENCE } from '../../test/support/patience'
import type { PhoneAndCloud } from '../../test/support/phoneAndCloud'
import { Utente } from '../data/accounts/utente'
import { CambiaPassword } from '../screens/account/password'
import { Main } from '../screens/navigation/main'
import { vlRuolo } from '../valueLists/app'
import { keep, renewLogin, signIn, signOut } from './identity'
import { startApp } from './start'

/**
 * One cloud serves all these tests, so what one stores is there for the next. The second test
 * changes ada's password: a test that signs her in with the original one has to run before it.
 */
let cloud: AppCloud
beforeAll(async () => {
  cloud = await openAppCloud({
    install: installTown,
    register: ({ classes }) => classes.register('CambiaPassword', CambiaPassword),
  })
})
afterAll(() => cloud.close())

/** `kept`: what the browser keeps. */
async function openTab(kept: Record<string, string>): Promise<PhoneAndCloud> {
  // No screen is built here, since the tests ask only who the user is.
  vi.spyOn(Main, 'openFirst').mockReturnValue(undefined)
  const { vykGuest: guest, vykUser: username, vykPwd: loginKey } = kept
  const link = await cloud.connect({ launcher: TOWN_LAUNCHER, guest, username, loginKey })
  const { phone } = link
  phone.application.info.launcherID = TOWN_LAUNCHER
  Object.assign(phone.cookies, kept)
  const setCookie = phone.setCookie.bind(phone)
  // A write goes to the record that the tabs share and to this tab's own cookies. A tab opened
  // earlier still has its old ones in memory.
  vi.spyOn(phone, 'setCookie').mockImplementation((name, value, options) => {
    kept[name] = String(value)
    setCookie(name, value, options)
  })
  // Reading the cookies anew brings in what another tab has written meanwhile.
  vi.spyOn(phone.device.lscookies, 'getCookies').mockImplementation(async () =>
    Object.assign(phone.cookies, kept),
  )
  vi.spyOn(phone, 'popup').mockResolvedValue(null)
  await startApp(phone)
  return link
}

test('whoever loses his line just after the cloud has let him in is signed in all the same', async () => {
  const link = await openTab({ vykGuest: generateUID36() })
  const { phone } = link
  // The line is cut once only. If signIn asks again, the second answer finds a `cut` that does
  // nothing.
  let cut = link.cut
  await signIn(phone, async () => {
    const answer = await Utente.accedi(phone, 'ada', PASSWORDS.ada, vlRuolo.Cliente)
    cut()
    cut = () => undefined
    return answer
  })
  expect(phone.utente?.Username).toBe('ada')
})

test('who changes his password in one tab stays signed in, whatever another one still knows', async () => {
  const kept: Record<string, string> = { vykGuest: generateUID36() }
  const { phone } = await openTab(kept)
  await signIn(phone, () => Utente.accedi(phone, 'ada', PASSWORDS.ada, vlRuolo.Cliente))
  const other = await openTab(kept)
  expect(other.phone.utente?.Username).toBe('ada')
  const reloadPage = vi.spyOn(other.phone, 'reloadPage')

  const newPassword = `${PASSWORDS.ada}2`
  const { login } = await Utente.updatePassword(phone, PASSWORDS.ada, newPassword, newPassword)
  // The new login key is now in the shared record, while the other tab's memory still holds the
  // old one.
  keep(phone, login)
  // The other tab has to connect again, and does so with the old key. It should then find the
  // newer login and reload its page, because signing out would end that login for both tabs.
  other.cut()
  await expect.poll(() => reloadPage.mock.calls.length, { timeout: PATIENCE }).toBe(1)
  expect((await openTab(kept)).phone.utente?.Username).toBe('ada')
})

test('whoever signs in, changes his password or signs out needn’t do so again when the answer got lost', async () => {
  const link = await openTab({ vykGuest: generateUID36() })
  const { phone } = link
  const popup = vi.spyOn(phone, 'popup').mockResolvedValue(null)
  const isKnown = (): boolean => 'user' in link.cloudSession().visitor
  // The request is already running when this is called, so `deaf` must be set before. Once the
  // cloud has done its work, the phone can hear again, but the line is cut: the first answer is
  // lost, and `asked` has to settle without it.
  const lose = async <T>(asked: Promise<T>, isDone: () => unknown): Promise<T> => {
    await expect.poll(isDone, { timeout: PATIENCE }).toBe(true)
    link.deaf = false
    link.cut()
    return asked
  }
  link.deaf = true
  await lose(
    signIn(phone, () => Utente.accedi(phone, 'gino', PASSWORDS.gino, vlRuolo.Esercente)),
    isKnown,
  )
  expect(phone.utente?.Username).toBe('gino')

  const { content, footer } = (phone.createView('CambiaPassword', {}).show() as CambiaPassword).page
  const newPassword = `${PASSWORDS.gino}2`
  content.fldOldPwd.item.field.value = PASSWORDS.gino
  content.fldNewPwd.item.field.value = content.fldConfPwd.item.field.value = newPassword
  // Asks the table itself, because the deaf phone can't tell whether the change has been stored.
  const stored = async (): Promise<unknown> =>
    (await cloud.sql.query(`select "CambiPwd" from "Utente" where "Username" = 'gino'`)).rows[0].CambiPwd
  link.deaf = true
  const { btn } = footer.container
  await lose(btn.onClick!({}, btn) as Promise<void>, async () => (await stored()) === 1)
  // Popups without a message are skipped. The last one must report success, so a repeated request
  // may not end in a refusal.
  const said = popup.mock.calls.flatMap(([options]) => ('message' in options ? options.message : []))
  expect(said.at(-1)).toBe('Password aggiornata')
  expect([isKnown(), phone.utente?.Username, await stored()]).toEqual([true, 'gino', 1])

  link.deaf = true
  await lose(signOut(phone), () => !isKnown())
  // After signing out there is still a user object, that of a guest, whose key is null.
  expect([isKnown(), phone.utente?.Codice]).toEqual([false, null])

  // He may also leave while his new password is on its way.
  await signIn(phone, () => Utente.accedi(phone, 'gino', newPassword, vlRuolo.Esercente))
  // The old password comes first, then the new one twice. This change therefore goes back to the
  // original password.
  const passwords = [newPassword, PASSWORDS.gino, PASSWORDS.gino] as const
  const renewal = renewLogin(phone, () => Utente.updatePassword(phone, ...passwords))
  // The renewal isn't awaited before signing out, so both are under way together. Its late answer
  // must not put a login key back into the cookie.
  await Promise.all([renewal, signOut(phone)])
  expect([isKnown(), phone.cookies.vykPwd]).toEqual([false, ''])
})
