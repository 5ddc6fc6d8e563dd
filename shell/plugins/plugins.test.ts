/*
 * Exercises the device plugins from the side of the apps: a small app in a real browser page sends
 * calls, and the tests compare the answers, the events that the app hears and the calls that reach
 * the phone's plugins. One browser and one served launcher are shared, so each test opens a phone
 * or browser context of its own and closes it at its end. Where the phone's side matters, a played
 * phone gets the handlers that the test names; elsewhere the browser's own abilities are enough.
 */
import { stat } from 'node:fs/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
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

test('gives an app what the phone answers, and the texts of its errors', async () => {
  const coords = { latitude: 45, longitude: 9, speed: 0, accuracy: 5 }
  const phone = await playPhone(browser, pages.address, {
    Geolocation: {
      getCurrentPosition: ({ timeout }: { timeout: number }) => {
        // A timeout of 1 is how this test makes the phone refuse. With another value, or none, the
        // position comes.
        if (timeout === 1) throw new Error('No position')
        return { coords }
      },
    },
    StatusBar: { setOverlaysWebView: () => undefined },
  })
  const app = await phone.app()
  const ask = (plugin: string, method: string, parameters = {}): Promise<unknown> =>
    callPlugin(app, plugin, method, parameters)
  // The phone also gave `speed: 0`. `toEqual` would fail if it were in the answer, so the adapter
  // has to leave it out.
  expect(await ask('geolocation', 'getCurrentPosition')).toEqual({
    result: { latitude: 45, longitude: 9, accuracy: 5 },
  })
  expect(await ask('geolocation', 'getCurrentPosition', { options: { timeout: 1 } })).toEqual({
    error: 'No position',
  })
  // The table for the status bar renames the call and turns `status: true` into `overlay: true`,
  // which is what the phone must have been asked.
  await ask('statusBar', 'overlaysWebView', { status: true })
  expect(phone.asked).toContainEqual({ call: 'StatusBar.setOverlaysWebView', options: { overlay: true } })
  expect(await ask('nfc', 'isAvailable')).toEqual({ error: 'Plugin not found' })
  // Every plain object inherits a `constructor`, and `stopApp` is a hook that stands beside an
  // adapter's operations. Neither may be callable by an app, so both get the same refusal as an
  // unknown name.
  expect(await ask('geolocation', 'constructor')).toEqual({ error: 'Method not found' })
  expect(await ask('geolocation', 'stopApp')).toEqual({ error: 'Method not found' })
  await phone.close()
})

test('reports a watched position to the app, in a browser as well', async () => {
  // The permission is granted beforehand, since nobody is there to answer the browser's question.
  const context = await browser.newContext({
    geolocation: { latitude: 45, longitude: 9 },
    permissions: ['geolocation'],
  })
  const page = await context.newPage()
  await page.goto(pages.address)
  const app = await smallAppIn(page)
  await callPlugin(app, 'geolocation', 'watchPosition')
  // Positions come as events after the call has been answered, so the test asks repeatedly until
  // one is there.
  await expect
    .poll(() => heardBy(app, 'device-geolocation'))
    .toContainEqual({ id: 'onPosition', content: expect.objectContaining({ latitude: 45 }) })
  await context.close()
})

test('a picture that the user takes is among the files of the app', async () => {
  const context = await browser.newContext()
  const page = await context.newPage()
  await page.goto(pages.address)
  const app = await smallAppIn(page)
  // Browsers only let somebody choose a file who has just tapped.
  await app.click('body')
  // The wait begins before the call, or the chooser could open unnoticed. The call itself isn't
  // awaited yet, because its answer comes only after a file has been chosen.
  const chosen = page.waitForEvent('filechooser')
  const answer = callPlugin(app, 'camera', 'getPicture', { options: { fileName: 'pizza.png', id: '7' } })
  await (await chosen).setFiles('shell/icons/app-icon.png')
  // The answer carries no picture. The app learns of it from the event `onPreUpload`, which gives
  // back the `id` of the call.
  expect(await answer).toEqual({ result: undefined })
  const [event] = (await heardBy(app, 'device-camera')).filter(({ id }) => id === 'onPreUpload')
  expect(event!.content).toMatchObject({ id: '7', file: [{ path: 'uploaded/pizza.png' }] })
  const { file } = event!.content as { file: [{ publicUrl: string }] }
  // Fetched inside the app, so that the address is proven to work there. The same size as the
  // source means that the picture wasn't drawn anew.
  const size = await app.evaluate(async (url) => (await (await fetch(url)).blob()).size, file[0].publicUrl)
  expect(size).toBe((await stat('shell/icons/app-icon.png')).size)
  await context.close()
})

test('apps hear of the device at their start, and when the network or the keyboard changes', async () => {
  const phone = await playPhone(browser, pages.address, { Keyboard: { hide: () => undefined } })
  const app = await smallAppIn(phone.page)
  const told = async (): Promise<unknown[]> =>
    (await heardBy(app, 'device-ui')).filter(({ id }) => id === 'setProp').map(({ content }) => content)
  await expect
    .poll(told)
    .toContainEqual(expect.objectContaining({ uuid: 'phone-1', networkState: 'wifi', launcherID: 'town' }))
  // Entries are compared whole, so `rootApp` has to come in a message of its own.
  expect(await told()).toContainEqual({ rootApp: true })
  await phone.fire('Keyboard', 'keyboardWillShow', { keyboardHeight: 300 })
  await expect.poll(told).toContainEqual({ keyboard: true, keyboardHeight: 300 })
  await phone.page.context().setOffline(true)
  await expect.poll(told).toContainEqual({ networkState: 'none' })
  await phone.page.context().setOffline(false)
  // Looks at the newest message alone, since only that shows that the network came back after
  // `none`.
  await expect.poll(async () => (await told()).at(-1)).toEqual({ networkState: 'wifi' })
  await phone.close()
})

test('an app has databases, and hears at the end of a transaction what has failed in it', async () => {
  const phone = await playPhone(browser, pages.address)
  const app = await smallAppIn(phone.page)
  const ask = (method: string, parameters: object): Promise<unknown> =>
    callPlugin(app, 'sqlite', method, parameters)
  const open = async (): Promise<unknown> =>
    ((await ask('openDatabase', { name: 'DBVyk' })) as { result: unknown }).result
  const id = await open()
  // A second opening of the same name shares the database and its id, but counts as another user.
  // That matters for the closing further down.
  expect(await open()).toBe(id)
  const query = (sql: string, params?: unknown[]): Promise<unknown> => ask('query', { id, sql, params })
  /** Without waiting for an answer. */
  const send = (sql: string): Promise<void> =>
    app.evaluate((cnt) => parent.postMessage({ obj: 'device-sqlite', id: 'query', cnt }, '*'), { id, sql })

  await query('create table notes (text text unique)')
  await query('begin')
  // Nobody hears the outcome of a statement sent like this, so a failure has to be remembered
  // until the transaction ends.
  await send("insert into notes values ('kept')")
  // The answer belongs to the commit itself, hence no affected rows although one was inserted.
  expect(await query('commit')).toEqual({ result: { rows: [], affectedRows: 0 } })
  await query('begin')
  await send("insert into notes values ('lost')")
  await send("insert into notes values ('kept')")
  // The second insert breaks the unique column. The commit then reports that error and keeps
  // nothing, so `lost` goes too, though its own insert was valid.
  expect(await query('commit')).toEqual({ error: 'UNIQUE constraint failed: notes.text' })

  // What has failed outside of a transaction doesn't keep the next one from beginning.
  await send("insert into notes values ('kept')")
  expect(await query('begin')).toHaveProperty('result')
  await query('rollback')

  await query('BEGIN')
  await query('savepoint one')
  await query("insert into notes values ('undone')")
  // `ROLLBACK TO` goes back to the savepoint and leaves the transaction open. Whoever takes it for
  // the end would treat `later` as written outside. `END TRANSACTION` is SQLite's other word for a
  // commit.
  await query('ROLLBACK TO one')
  await query("insert into notes values ('later')")
  expect(await query('END TRANSACTION')).toHaveProperty('result')

  // Nobody ends this one.
  await query('begin')
  await query("insert into notes values ('given up')")
  // The database was opened twice, so it takes two closings until no user is left. The transaction
  // still open then is given up, and the next opening can write `last` at once.
  for (let user = 0; user < 2; user++) await ask('closeDatabase', { id })
  await ask('query', { id: await open(), sql: "insert into notes values ('last')" })

  await phone.restart()
  const later = await smallAppIn(phone.page)
  const again = (await callPlugin(later, 'sqlite', 'openDatabase', { name: 'DBVyk' })) as { result: unknown }
  const parameters = { id: again.result, sql: 'select text from notes where text <> ?1', params: [''] }
  // Lists are compared in full length, so this also proves that `lost`, `undone` and `given up`
  // are absent after the restart.
  expect(await callPlugin(later, 'sqlite', 'query', parameters)).toMatchObject({
    result: { rows: [{ text: 'kept' }, { text: 'later' }, { text: 'last' }] },
  })
  // An id holds only until the restart. An app has to open its database again to get a valid one.
  expect(await callPlugin(later, 'sqlite', 'query', { id, sql: 'select 1' })).toEqual({
    error: 'database not open',
  })
  await phone.close()
})

test('the compass and the network for signing in answer in the words that apps know', async () => {
  const phone = await playPhone(browser, pages.address, {
    CapgoCompass: {
      // The phone calls it `value`; apps expect `magneticHeading`, in the answer and in the events
      // alike.
      getCurrentHeading: () => ({ value: 90 }),
      startListening: () => undefined,
      stopListening: () => undefined,
    },
    SocialLogin: {
      initialize: () => undefined,
      login: () => ({ result: { accessToken: { token: 'secret' }, profile: { userID: '7' } } }),
    },
  })
  const app = await smallAppIn(phone.page)
  const ask = (plugin: string, method: string, parameters = {}): Promise<unknown> =>
    callPlugin(app, plugin, method, parameters)
  expect(await ask('compass', 'getCurrentHeading')).toMatchObject({ result: { magneticHeading: 90 } })
  await ask('compass', 'watchHeading', { frequency: 200 })
  await phone.fire('CapgoCompass', 'headingChange', { value: 180 })
  await expect
    .poll(() => heardBy(app, 'device-compass'))
    .toContainEqual({
      id: 'onHeading',
      content: expect.objectContaining({ magneticHeading: 180 }) as object,
    })
  // Ending the watch must also stop the phone's listener, which the list of calls shows.
  await ask('compass', 'clearWatch')
  expect(phone.asked.map(({ call }) => call)).toContain('CapgoCompass.stopListening')

  expect(await ask('facebook', 'getLoginStatus')).toEqual({ result: { status: 'unknown' } })
  // The phone nests the token and the user's id in two objects. Apps get both side by side in
  // `authResponse`.
  const connected = { status: 'connected', authResponse: { accessToken: 'secret', userID: '7' } }
  expect(await ask('facebook', 'login', { permissions: ['email'] })).toEqual({ result: connected })
  expect(phone.asked).toContainEqual({
    call: 'SocialLogin.login',
    options: { provider: 'facebook', options: { permissions: ['email'] } },
  })
  await phone.close()
})
