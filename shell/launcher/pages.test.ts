/*
 * Plays the launcher in a browser on a simulated phone and checks what its user sees. Small HTTP
 * servers on the local machine stand for the account service; their address goes into the
 * launcher's configuration, and the forms they receive show what the launcher has sent. The tests
 * share one browser, but each has its own servers and phone, which are closed when it finishes.
 * Where timing matters, a test holds an answer back with a promise and releases it after the user
 * has moved on.
 */
import { createServer } from 'node:http'
import type { IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import type { Browser, Locator } from 'playwright-core'
import type { AppConfig } from '../../common/launcher'
import { launchBrowser } from '../../test/support/browser'
import { serveLauncher } from '../../test/support/launcherPages'
import { playPhone } from '../../test/support/playedPhone'

let browser: Browser
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser.close())

/** Answers the launcher's account commands, and keeps the forms that it gets. */
async function accountService(
  apps: () => readonly AppConfig[] | Promise<readonly AppConfig[]>,
): Promise<{ address: string; forms: string[] }> {
  // In order of arrival: the last one is the latest request, and the length counts the requests.
  const forms: string[] = []
  const answer = async (request: IncomingMessage): Promise<object> => {
    const form = await text(request)
    forms.push(form)
    // Stands for both ways to sign in: the password "secret" that a user types, or the token from
    // an earlier answer. The password "wrong" has neither and gets the error.
    const isRight = form.includes('secret') || form.includes('token')
    return isRight
      ? { autk: 'token', apps: await apps() }
      : { field: 'login-password', error: 'Wrong password' }
  }
  const server = createServer((request, response) => {
    // If an answer fails, the connection is cut, so that the launcher isn't left waiting for it.
    answer(request).then(
      (content) => response.setHeader('content-type', 'application/json').end(JSON.stringify(content)),
      () => response.destroy(),
    )
  })
  // Port 0 lets the system choose a free port, which address() knows only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void server.close())
  return { address: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`, forms }
}

/** A launcher that people sign in to. `address`: of its account service. */
async function serveWithAccounts(address: string): ReturnType<typeof serveLauncher> {
  // Without a root app the launcher opens its own pages instead of starting an app.
  const pages = await serveLauncher({
    rootApp: undefined,
    primaryButton: null,
    eacLogin: true,
    eacLogout: true,
    eacLoginCmd: address,
  })
  onTestFinished(() => pages.close())
  return pages
}

test('somebody signs in at the launcher, gets his apps, and starts one', async () => {
  const apps: AppConfig[] = []
  // While this is undefined, the service answers at once. A promise in it holds back the requests
  // that arrive from then on, though their forms are already recorded.
  let ready: Promise<void> | undefined
  const service = await accountService(async () => {
    await ready
    return apps
  })
  const pages = await serveWithAccounts(service.address)
  // The title carries harmless markup and a script. If the script ran, it would set the page's
  // title to "1", which is checked further down.
  const fields = {
    url: `${pages.address}1.zip`,
    name: 'shop',
    root: false,
    title: 'A <b>shop</b><img src=x onerror="document.title=1">',
  }
  const record = await pages.publish('1', { fields })
  // The copy keeps the signature made for the shop, but under another name and title.
  apps.push({ ...record }, { ...record, name: 'stranger', title: 'Unsigned' })

  const phone = await playPhone(browser, pages.address)
  onTestFinished(() => phone.close())
  const { page } = phone
  // The first click opens the form, the second sends it while it is still empty.
  await page.getByRole('button', { name: 'login' }).click()
  await page.getByRole('button', { name: 'login' }).click()
  await page.getByText('Please insert an username').waitFor()
  await page.getByRole('textbox', { name: 'Username' }).fill(' ada ')
  await page.getByRole('textbox', { name: 'Password' }).fill('wrong')
  await page.getByRole('button', { name: 'login' }).click()
  await page.getByText('Wrong password').waitFor()
  await page.getByRole('textbox', { name: 'Password' }).fill('secret')
  await page.getByRole('button', { name: 'login' }).click()

  await page.getByText('A shop').click()
  const app = await phone.app('shop')
  await expect.poll(() => app.evaluate(() => document.body?.innerText)).toContain('A small app')
  expect(await page.title()).not.toBe('1')
  expect(service.forms.at(-1)).toMatch(/name="username"\r\n\r\nada\r\n[^]*name="deviceid"|name="launcherid"/)

  const online = { name: 'web', root: false, online: true, url: 'https://shop.test/', title: 'A site' }
  apps.push(await pages.publish('2', { fields: online }))
  // After the restart nobody types a password: the token that was kept has to bring the list,
  // including the app added just now.
  await phone.restart()
  for (const title of ['A shop', 'A site']) await phone.page.getByText(title).waitFor()
  expect(service.forms.at(-1)).toContain('token')
  const warning = phone.page.getByText('Online only')
  await phone.page.context().setOffline(true)
  await warning.waitFor()
  let answer!: () => void
  // The executor runs at once, so answer is set before anyone calls it. The request that the
  // launcher sends when the network returns will hang on this promise.
  ready = new Promise((resolve) => (answer = resolve))
  await phone.page.context().setOffline(false)
  await warning.waitFor({ state: 'hidden' })
  await phone.page.getByRole('button', { name: 'logout' }).click()
  // Lets the next sign-in through. The request for the first user still waits, since it has
  // already taken the old promise.
  ready = undefined
  await phone.page.getByRole('button', { name: 'login' }).click()
  await phone.page.getByRole('textbox', { name: 'Username' }).fill('bea')
  await phone.page.getByRole('textbox', { name: 'Password' }).fill('secret')
  await phone.page.getByRole('button', { name: 'login' }).click()
  await phone.page.getByText('A site').waitFor()
  // What the launcher has asked for the user before.
  answer()
  // Counted before the click, so that the poll waits for the new request. It has to name the
  // second user, although the first one's answer has come after her sign-in.
  const asked = service.forms.length
  await phone.page.getByRole('button', { name: 'refresh' }).click()
  await expect.poll(() => service.forms.length).toBeGreaterThan(asked)
  expect(service.forms.at(-1)).toContain('bea')
  await phone.page.getByRole('button', { name: 'logout' }).click()
  await phone.restart()
  await phone.page.getByRole('button', { name: 'login' }).waitFor()
})

test('whoever signs in again without being kept is forgotten, though an answer for him before comes late', async () => {
  let ready: Promise<void> | undefined
  const service = await accountService(async () => {
    await ready
    return []
  })
  const pages = await serveWithAccounts(service.address)
  const phone = await playPhone(browser, pages.address)
  onTestFinished(() => phone.close())
  const button = (name: string): Locator => phone.page.getByRole('button', { name })
  // The logout button appears only after the service has accepted the form, so each call adds one
  // form before it returns.
  const signIn = async (isKept: boolean): Promise<void> => {
    await button('login').click()
    await phone.page.getByRole('textbox', { name: 'Username' }).fill('ada')
    await phone.page.getByRole('textbox', { name: 'Password' }).fill('secret')
    await phone.page.getByRole('checkbox').setChecked(isKept)
    await button('login').click()
    await button('logout').waitFor()
  }
  await signIn(true)
  let answer!: () => void
  ready = new Promise((resolve) => (answer = resolve))
  // The launcher asks for the present apps.
  await phone.restart()
  // One form from the sign-in and one from the restart. Logging out must wait for the second, or
  // there would be no pending answer to come late.
  await expect.poll(() => service.forms.length).toBe(2)
  await button('logout').click()
  ready = undefined
  await signIn(false)
  answer()
  await button('refresh').click()
  // The sign-in without being kept was the third form, the refresh is the fourth.
  await expect.poll(() => service.forms.length).toBe(4)
  // Had the late answer stored the user again, the launcher would now sign him in by itself.
  await phone.restart()
  await button('login').waitFor()
})

test('the list of apps is renewed when the network returns, and the user stays on his page', async () => {
  const apps: AppConfig[] = []
  const service = await accountService(() => apps)
  const pages = await serveLauncher({
    rootApp: undefined,
    eacLogin: true,
    eacLoginCmd: service.address,
    developerMode: true,
  })
  onTestFinished(() => pages.close())
  const phone = await playPhone(browser, pages.address)
  onTestFinished(() => phone.close())
  const { page } = phone
  await page.getByRole('button', { name: 'login' }).click()
  await page.getByRole('textbox', { name: 'Username' }).fill('ada')
  await page.getByRole('textbox', { name: 'Password' }).fill('secret')
  await page.getByRole('button', { name: 'login' }).click()
  // Leaves the list for the connect page, where the user has to remain.
  await page.locator('#icon-connect').click()
  // Published after the sign-in has fetched an empty list, so the app can only appear through a
  // renewal.
  apps.push(await pages.publish('1', { fields: { name: 'shop', root: false, title: 'A shop' } }))
  // The launcher renews the list only on a change from offline to online, so both steps are
  // needed.
  await page.context().setOffline(true)
  await page.context().setOffline(false)
  // Attached is enough, because the list lies on a page that isn't shown now.
  await page.getByText('A shop').waitFor({ state: 'attached' })
  expect(await page.getByRole('textbox', { name: 'Server' }).isVisible()).toBe(true)
})

test('the wait screen stays while another answer is missing', async () => {
  const service = await accountService(() => [])
  const pages = await serveLauncher({ rootApp: undefined, eacLogin: true, eacLoginCmd: service.address })
  onTestFinished(() => pages.close())
  const phone = await playPhone(browser, pages.address)
  onTestFinished(() => phone.close())
  const { page } = phone
  await page.getByRole('button', { name: 'login' }).click()
  await page.getByRole('textbox', { name: 'Username' }).fill('ada')
  await page.getByRole('textbox', { name: 'Password' }).fill('wrong')
  // A dispatched event reaches the button even while the wait screen covers it, where an ordinary
  // click would wait.
  const logIn = (): Promise<void> => page.locator('#btn-login').dispatchEvent('click')
  await logIn()
  await page.getByText('Wrong password').waitFor()
  // From here on the phone leaves HTTP calls unanswered, so the second login keeps waiting.
  phone.answers = (call) => !call.startsWith('CapacitorHttp')
  await logIn()
  // Longer than the 1000 ms after which the first wait's hideWait() takes the screen away. That
  // timer must notice that a new wait has begun.
  await page.waitForTimeout(1500)
  await page.locator('#loading-screen').waitFor()
})

test('whoever signs up can read the terms of the account service', async () => {
  // The terms come as a JSON string with markup and a line break. The page shows the markup as
  // formatting, and the text search treats the break as a space.
  const server = createServer((_request, response) =>
    response.setHeader('content-type', 'application/json').end(JSON.stringify('Be <b>kind</b>\n"always"')),
  )
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void server.close())
  const eacTermsCmd = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  const pages = await serveLauncher({ rootApp: undefined, eacSignup: true, eacTermsCmd })
  onTestFinished(() => pages.close())
  const phone = await playPhone(browser, pages.address)
  onTestFinished(() => phone.close())
  await phone.page.getByRole('button', { name: 'sign up' }).click()
  await phone.page.getByRole('link').click()
  await phone.page.getByText('Be kind "always"').waitFor()
})

test('a message that is opened again at once stays', async () => {
  // Without an address for the terms, the popup says that there are none.
  const pages = await serveLauncher({ rootApp: undefined, eacSignup: true })
  onTestFinished(() => pages.close())
  const phone = await playPhone(browser, pages.address)
  onTestFinished(() => phone.close())
  const { page } = phone
  await page.getByRole('button', { name: 'sign up' }).click()
  const press = (id: string): Promise<void> => page.locator(`#${id}`).dispatchEvent('click')
  // Opened at 0 ms, closed at 200 and opened again at 400. The closing would hide the screen 600
  // ms later, at about 800, unless the second opening cancels its timer.
  for (const id of ['termsLink', 'terms-close', 'termsLink']) {
    await press(id)
    await page.waitForTimeout(200)
  }
  // Brings the time to about 1300 ms, well past the moment at which a timer left over would have
  // hidden the popup.
  await page.waitForTimeout(700)
  await page.getByText('No terms to show').waitFor()
  // A closing that nothing interrupts still has to hide it.
  await press('terms-close')
  await page.getByText('No terms to show').waitFor({ state: 'hidden' })
})
