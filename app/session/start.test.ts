// Two tabs of one browser, which share what they keep.

import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { generateUID36 } from '../../common/ids'
import { openAppCloud } from '../../test/support/appCloud'
import type { AppCloud } from '../../test/support/appCloud'
import { installTown, PASSWORDS } from '../../test/support/borgochiaro'
import { TOWN_LAUNCHER } from '../../test/support/customers'
import { PATIENCE } from '../../test/support/patience'
import type { PhoneAndCloud } from '../../test/support/phoneAndCloud'
import { Utente } from '../data/accounts/utente'
import { Main } from '../screens/navigation/main'
import { vlRuolo } from '../valueLists/app'
import { keep, signIn } from './identity'
import { startApp } from './start'

let cloud: AppCloud
beforeAll(async () => {
  cloud = await openAppCloud({ install: installTown })
})
afterAll(() => cloud.close())

test('who changes his password in one tab stays signed in, whatever another one still knows', async () => {
  vi.spyOn(Main, 'openFirst').mockReturnValue(undefined)
  const kept: Record<string, string> = { vykGuest: generateUID36() }
  const openTab = async (): Promise<PhoneAndCloud> => {
    const { vykGuest: guest, vykUser: username, vykPwd: loginKey } = kept
    const link = await cloud.connect({ launcher: TOWN_LAUNCHER, guest, username, loginKey })
    const { phone } = link
    phone.application.info.launcherID = TOWN_LAUNCHER
    Object.assign(phone.cookies, kept)
    const setCookie = phone.setCookie.bind(phone)
    vi.spyOn(phone, 'setCookie').mockImplementation((name, value, options) => {
      kept[name] = String(value)
      setCookie(name, value, options)
    })
    vi.spyOn(phone.device.lscookies, 'getCookies').mockImplementation(async () =>
      Object.assign(phone.cookies, kept),
    )
    vi.spyOn(phone, 'popup').mockResolvedValue(null)
    await startApp(phone)
    return link
  }
  const { phone } = await openTab()
  await signIn(phone, () => Utente.accedi(phone, 'ada', PASSWORDS.ada, vlRuolo.Cliente))
  const other = await openTab()
  expect(other.phone.utente?.Username).toBe('ada')
  const reloadPage = vi.spyOn(other.phone, 'reloadPage')

  const newPassword = `${PASSWORDS.ada}2`
  const { login } = await Utente.updatePassword(phone, PASSWORDS.ada, newPassword, newPassword)
  keep(phone, login)
  other.cut()
  await expect.poll(() => reloadPage.mock.calls.length, { timeout: PATIENCE }).toBe(1)
  expect((await openTab()).phone.utente?.Username).toBe('ada')
})
