/*
 * Runs the launcher in a real browser on a played phone, and checks what an app gets back from
 * `notification` and which events reach it. The tests act from both sides: they call operations as
 * the app, and press buttons or fire plugin events as the phone. Results are read from the
 * answers, from the messages the app has heard, or from the calls the plugins were asked for.
 * Browser and launcher pages are shared, and each test plays a phone of its own. The last test
 * serves a separate launcher, since it needs one without a root app.
 */
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import type { Browser } from 'playwright-core'
import { launchBrowser } from '../../test/support/browser'
import { callPlugin, heardBy, serveLauncher, smallAppIn } from '../../test/support/launcherPages'
import type { LauncherPages } from '../../test/support/launcherPages'
import { playPhone } from '../../test/support/playedPhone'

let browser: Browser
let pages: LauncherPages
beforeAll(async () => {
  ;[browser, pages] = await Promise.all([launchBrowser(), serveLauncher()])
})
afterAll(async () => {
  await browser.close()
  await pages.close()
})

test('questions of an app are asked one after the other', async () => {
  const phone = await playPhone(browser, pages.address)
  const app = await smallAppIn(phone.page)
  const ask = (method: string, parameters: object): Promise<unknown> =>
    callPlugin(app, 'notification', method, parameters)
  const question = phone.page.locator('.question')

  // All four are asked at once and awaited only at the end. Awaiting one here would hang, because
  // no answer comes before the question is dealt with below.
  const answers = Promise.all([
    ask('confirm', { message: 'Delete <b>it</b>?', buttonLabels: ['Yes', 'No', 'Later'] }),
    ask('prompt', { message: 'Name?', defaultText: 'Ada' }),
    ask('confirm', { message: 'Really?' }),
    ask('alert', { message: 'Done' }),
  ])
  // Finds the tags as plain letters, so markup in an app's message is shown and not rendered.
  await question.getByText('Delete <b>it</b>?').waitFor()
  expect(await question.count()).toBe(1)
  await question.getByRole('button', { name: 'Later' }).click()
  await question.getByRole('textbox').fill('Bea')
  await phone.page.keyboard.press('Enter')
  await question.getByText('Really?').waitFor()
  // The phone's back button closes a question without choosing, which gives 0.
  await phone.fire('App', 'backButton')
  await question.getByText('Done').waitFor()
  await phone.page.keyboard.press('Enter')
  // Buttons count from 1, so "Later" is 3 and Enter in the prompt gives 1 with the text typed over
  // "Ada". An alert gives true however it was closed.
  expect(await answers).toEqual([
    { result: 3 },
    { result: { buttonIndex: 1, input1: 'Bea' } },
    { result: 0 },
    { result: true },
  ])
  await phone.close()
})

test('an app hears of push messages that come and that are opened', async () => {
  const phone = await playPhone(browser, pages.address, {
    PushNotifications: {
      requestPermissions: () => ({ receive: 'granted' }),
      // `phone` is read only when an app registers, and by then `playPhone` has resolved.
      register: () => phone.fire('PushNotifications', 'registration', { value: 'a:1' }),
    },
  })
  const app = await smallAppIn(phone.page)
  // Registering twice at once covers the shared list of waiting calls: one token settles every
  // call in it at that moment.
  const twice = [1, 2].map(() => callPlugin(app, 'notification', 'register'))
  expect(await Promise.all(twice)).toEqual([{ result: 'gcm-a:1' }, { result: 'gcm-a:1' }])
  const message = { title: 'Your order', body: 'is on its way', data: { payload: '{"id":"7"}' } }
  await phone.fire('PushNotifications', 'pushNotificationReceived', message)
  await phone.fire('PushNotifications', 'pushNotificationActionPerformed', { notification: message })
  const content = (foreground: boolean): object => ({
    title: 'Your order',
    message: 'is on its way',
    additionalData: { payload: '{"id":"7"}', foreground },
  })
  // The list must match exactly after its first two messages. Each event comes once although the
  // app registered twice, because `listen` removes the former listeners before adding new ones.
  await expect
    .poll(async () => (await heardBy(app, 'device-notification')).slice(2))
    .toEqual([
      { id: 'onTrigger', content: content(true) },
      { id: 'onClick', content: content(false) },
    ])
  await phone.close()
})

test('an app hears of a tap on its notification that has started the launcher', async () => {
  const launcher = await serveLauncher({ rootApp: undefined })
  onTestFinished(() => launcher.close())
  await launcher.publish('1', { fields: { name: 'shop', root: false } })
  const phone = await playPhone(browser, launcher.address, {
    LocalNotifications: { requestPermissions: () => ({ display: 'granted' }), schedule: () => undefined },
  })
  onTestFinished(() => phone.close())
  const apps = (): Promise<string | null> => phone.page.evaluate(() => localStorage.getItem('app-list'))
  // The app must be installed before the link below can open it.
  await expect.poll(apps).toContain('"installed":true')
  const notification = { id: 7, title: 'Cena', body: 'È pronta', extra: { order: 7 } }
  // No app is loaded yet, so `tellAll` keeps the message, and `startApp` hands it over once the
  // link has opened the shop.
  await phone.fire('LocalNotifications', 'localNotificationActionPerformed', { notification })
  await phone.fire('App', 'appUrlOpen', { url: 'town://shop' })
  const shop = await phone.app('shop')
  const heard = { title: 'Cena', message: 'È pronta', payload: { order: 7 } }
  await expect
    .poll(() => heardBy(shop, 'device-notification'))
    .toEqual([{ id: 'onClick', content: expect.objectContaining(heard) as object }])

  // In the words of browsers, and with what a click has brought.
  const { message: body, ...others } = heard
  // `toPhone` takes the text from `body` or `message` and `extra` from `payload`, so both
  // spellings must give the notification that was tapped.
  for (const words of [{ ...others, body }, heard])
    await callPlugin(shop, 'notification', 'schedule', { notification: { ...words, id: 7 } })
  const scheduled = phone.asked.filter(({ call }) => call === 'LocalNotifications.schedule')
  const options = { notifications: [notification] }
  expect(scheduled).toMatchObject([{ options }, { options }])

  // Each stays beside the others, and is found again by its key.
  for (const id of ['A7-1', 'A7-2', 2 ** 40, undefined, undefined, 'A7-1'])
    await callPlugin(shop, 'notification', 'schedule', { notification: { id } })
  const ids = phone.asked
    .filter(({ call }) => call === 'LocalNotifications.schedule')
    .map(({ options: given }) => (given as { notifications: { id: number }[] }).notifications[0]!.id)
  // Eight were scheduled: the two above share 7, and "A7-1" comes twice, which leaves six.
  // `numberOf` turns "A7-1" into 1990714 and "A7-2" into 1990715. 2 ** 40 is too large to be kept
  // and is reduced like a text, and each undefined gets a random number.
  expect(new Set(ids).size).toBe(6)
  expect(ids.at(-1)).toBe(ids[2])
})
