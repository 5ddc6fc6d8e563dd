/*
 * Runs the launcher in a real browser on a played phone and checks which version of an app it
 * shows after updates, failures and interruptions. Typically a test publishes a version, fires
 * `resume` so that the launcher looks for it, waits until the stored list of apps has a `next`,
 * restarts the phone and reads the text of the app's page. That wait matters, because a restart
 * before the preparation is over would show the old version for the wrong reason. The browser is
 * shared by the tests, while the served pages and the phone are new for each.
 */
import { existsSync } from 'node:fs'
import { readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest'
import type { Browser } from 'playwright-core'
import { launchBrowser } from '../../test/support/browser'
import { serveFolder, serveLauncher, SMALL_APP } from '../../test/support/launcherPages'
import type { LauncherPages, SmallApp } from '../../test/support/launcherPages'
import { playPhone } from '../../test/support/playedPhone'
import type { PhonePlugin, PlayedPhone } from '../../test/support/playedPhone'
import { drawPublisherKey } from '../../tools/phone/appPackage'
import { buildLauncher } from '../../tools/phone/launcher'

let browser: Browser
let pages: LauncherPages
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser.close())
beforeEach(async () => {
  pages = await serveLauncher()
  // Vitest runs a returned function after the test. It reads `pages` only then, so a test that has
  // served other pages gets those closed.
  return () => pages.close()
})

/**
 * Only the text differs, so what `shown` returns tells which version runs.
 */
const NEW = SMALL_APP.replace('A small app', 'The new app')

async function open(plugins?: Record<string, PhonePlugin>): Promise<PlayedPhone> {
  const phone = await playPhone(browser, pages.address, plugins)
  onTestFinished(() => phone.close())
  await shown(phone)
  return phone
}

/**
 * Asks for the app's page anew each time, since a restart replaces it. A page that never sets
 * `heard` makes this wait in vain, which is why broken versions are read in `restartInVain`.
 */
async function shown(phone: PlayedPhone): Promise<string> {
  const app = await phone.app()
  await app.waitForFunction(() => 'heard' in window)
  return app.evaluate(() => document.body.innerText.trim())
}

/**
 * JSON leaves out undefined values, so the name is in the text only while a prepared version waits
 * for the next start.
 */
const prepared = (phone: PlayedPhone): Promise<boolean> =>
  phone.page.evaluate(() => /"next":/.test(localStorage.getItem('app-list') ?? ''))

test('asks for the parameters of the apps once at its very first start', async () => {
  const phone = await open()
  const asked = (): number =>
    phone.asked.filter(({ options }) => JSON.stringify(options).includes('client/configuration.json')).length
  await expect.poll(asked).toBe(1)
  // The poll ends at the first request. Only some more time can show that no second one follows.
  await phone.page.waitForTimeout(500)
  expect(asked()).toBe(1)
  await phone.fire('App', 'resume')
  await expect.poll(asked).toBe(2)
})

test('asks for the parameters of the apps until they come', async () => {
  const file = join(pages.folder, 'client/configuration.json')
  const content = await readFile(file)
  // Gone before the launcher starts, so its first request fails. The file comes back without a
  // `resume`, so the launcher has to ask again by itself.
  await rm(file)
  const phone = await open()
  await writeFile(file, content)
  const kept = (): Promise<string | null> => phone.page.evaluate(() => localStorage.getItem('app-params'))
  await expect.poll(kept).toContain('cloud.test')
})

test('shows a new version at the next start, and lets the running app go on', async () => {
  const phone = await open()
  const app = await phone.app()
  await app.waitForFunction(() => 'heard' in window)
  // A variable of the window is lost when the page is loaded anew, so finding it later proves that
  // the running app wasn't touched.
  await app.evaluate(() => ((window as { typed?: string }).typed = 'half an order'))
  await pages.publish('2', { page: NEW })
  await phone.fire('App', 'resume')
  await expect.poll(() => prepared(phone)).toBe(true)
  expect(await app.evaluate(() => (window as { typed?: string }).typed)).toBe('half an order')

  await phone.restart()
  expect(await shown(phone)).toBe('The new app')
  // The first restart has used up `next`. The second shows that the new version is now the
  // installed one.
  await phone.restart()
  expect(await shown(phone)).toBe('The new app')

  // Takes away the folders of all installed versions. What `replaceLost` can still go back to is
  // the app that came with the launcher.
  await rm(join(phone.files, 'LIBRARY_NO_CLOUD/apps'), { recursive: true })
  await phone.restart()
  await expect.poll(() => shown(phone)).toBe('A small app')
})

// A changed or cut package fails at the comparison of digests, before a file is written, and one
// flipped bit is enough for that. A missing one fails in `download`.
test.each<[what: string, options: Parameters<LauncherPages['publish']>[1]]>([
  ['changed', { change: (content) => content.map((byte, index) => (index === 60 ? byte ^ 1 : byte)) }],
  ['cut', { change: (content) => content.subarray(0, 100) }],
  ['missing', { change: () => null }],
  ['signed by somebody else', { signedBy: drawPublisherKey() }],
])('goes on with the old version when the new package is %s', async (_what, options) => {
  const phone = await open()
  const warnings: string[] = []
  phone.page.on('console', (message) => message.type() === 'warning' && warnings.push(message.text()))
  await pages.publish('2', { page: NEW, ...options })
  await phone.fire('App', 'resume')
  // Without this wait the restart could come before the attempt, and the old page would prove
  // nothing.
  await expect.poll(() => warnings.length).toBeGreaterThan(0)
  await phone.restart()
  expect(await shown(phone)).toBe('A small app')
})

// `isThen` recognizes the call at which the phone falls silent.
test.each<[when: string, isThen: (call: string, options: Record<string, unknown>) => boolean]>([
  ['while the package comes', (_call, { url }) => String(url).endsWith('.zip')],
  ['at its first file', (call) => call === 'Filesystem.writeFile'],
  ['at its last file', (_call, { path }) => String(path).endsWith('other.js')],
])('survives the end of the launcher %s', async (_when, isThen) => {
  const phone = await open()
  await pages.publish('2', { page: NEW })
  let isThere = false
  // Once a call has matched, `isThere` stays true, so that call and all later ones get no answer,
  // as if the launcher had ended there.
  phone.answers = (call, options) => !(isThere ||= isThen(call, options))
  await phone.fire('App', 'resume')
  await expect.poll(() => isThere).toBe(true)

  phone.answers = () => true
  // The list is only saved after the whole package is written, so the half-finished version isn't
  // in it. The launcher then prepares it again without a `resume`.
  await phone.restart()
  expect(await shown(phone)).toBe('A small app')
  await expect.poll(() => prepared(phone)).toBe(true)
  await phone.restart()
  expect(await shown(phone)).toBe('The new app')
})

test.each([
  ['refuses a version', undefined, 'The new app'],
  ['lets its owner allow a version', true, 'A small app'],
])('%s that is older than the installed one', async (_what, allowsOlder, text) => {
  // The pages from `beforeEach` don't have the option, so others take their place.
  await pages.close()
  pages = await serveLauncher({ allowsOlder })
  const phone = await open()
  const warnings: string[] = []
  // The context hears the console of all its pages, also of those opened later.
  phone.page.context().on('console', (message) => warnings.push(message.text()))
  // A refused version never becomes `next`, so waiting for `prepared` alone would time out. The
  // warning is the other way to be done.
  const isDone = async (): Promise<boolean> =>
    (await prepared(phone)) || warnings.some((text) => text.startsWith('An older version'))
  const install = async (version: string, options?: { page: string }): Promise<void> => {
    await pages.publish(version, options)
    await phone.fire('App', 'resume')
    await expect.poll(isDone).toBe(true)
    await phone.restart()
  }
  await install('3', { page: NEW })
  expect(await shown(phone)).toBe('The new app')
  // Published without a page, it shows the text of the small app, so the text tells whether it was
  // accepted.
  await install('2')
  expect(await shown(phone)).toBe(text)
})

test('leaves the files of the running version alone when a newer one has the same', async () => {
  const phone = await open()
  await pages.publish('2', { page: NEW })
  await phone.fire('App', 'resume')
  await expect.poll(() => prepared(phone)).toBe(true)
  await phone.restart()
  expect(await shown(phone)).toBe('The new app')

  // Forgets the calls that installed version 2, so the check below sees only those for version 3.
  phone.asked.length = 0
  // The same page gives the same package and thus the same folder. `installPackage` returns it
  // before downloading, yet the record still becomes `next`, as its version differs.
  await pages.publish('3', { page: NEW })
  await phone.fire('App', 'resume')
  await expect.poll(() => prepared(phone)).toBe(true)
  expect(phone.asked.map(({ call }) => call)).not.toContain('Filesystem.writeFile')
  await phone.restart()
  expect(await shown(phone)).toBe('The new app')
})

test('fetches a package that was missing as soon as it is there, whatever else the list contains', async () => {
  const phone = await open()
  // Waits from before the publishing on, so the warning can't be missed.
  const warned = phone.page.waitForEvent('console', (message) => message.text().includes("isn't installed"))
  await pages.publish('2', { page: NEW, change: () => null })
  await phone.fire('App', 'resume')
  await warned
  const record = await pages.publish('2', { page: NEW })
  // The record with the unreadable signature comes first and must not keep the good one from being
  // taken. The version is the one that failed before, which may be tried again because a missing
  // package doesn't set `refused`.
  const records = [{ ...record, signature: 'Not base64!' }, record]
  await writeFile(join(pages.folder, 'shell/updates.json'), JSON.stringify(records))
  await phone.fire('App', 'resume')
  await expect.poll(() => prepared(phone)).toBe(true)
})

test('starts the app that came with the launcher when the list of apps is lost and nobody answers', async () => {
  const phone = await open()
  await pages.publish('2', { page: NEW })
  await phone.fire('App', 'resume')
  await expect.poll(() => prepared(phone)).toBe(true)
  await phone.page.evaluate(() => localStorage.removeItem('app-list'))
  // Only requests to the network stay without an answer. Files and all else work as before.
  phone.answers = (call) => !call.startsWith('CapacitorHttp')
  await phone.restart()
  expect(await shown(phone)).toBe('A small app')
})

test('the back button leads from a page from elsewhere to the app, and that page gets no answers', async () => {
  const phone = await open()
  // The same files from another origin, so the page there can do all that the app can, and only
  // its origin sets it apart.
  const elsewhere = await serveFolder(pages.folder)
  onTestFinished(async () => {
    await elsewhere.close()
  })
  await (
    await phone.app()
  ).evaluate((url) => location.assign(url), `${elsewhere.origin}/client/offlineLocal.html`)
  await expect.poll(async () => (await phone.app()).url()).toContain(elsewhere.origin)
  const page = await phone.app()
  await page.waitForFunction(() => 'call' in window)
  // It asks before the launcher leads on. `callPlugin` would look first whether the page is ready.
  const answer = page
    .evaluate(() => (window as unknown as SmallApp).call('lscookies', 'getCookies', {}))
    .catch(() => 'none')
  await phone.fire('App', 'pause')
  // The app's own page would have heard of the pause.
  expect(await page.evaluate(() => (window as { heard?: unknown[] }).heard)).toEqual([])

  await phone.fire('App', 'backButton')
  await expect.poll(async () => (await phone.app()).url()).toContain(pages.address)
  // The call is still open when the back button leads away. Leaving the page ends it with an
  // error, which gives 'none', while an answer would have given something else.
  expect(await answer).toBe('none')
  expect(await shown(phone)).toBe('A small app')
})

/**
 * A broken page has no script that could report that it runs, so each of these starts counts as
 * one in vain.
 */
async function restartInVain(phone: PlayedPhone): Promise<void> {
  await phone.restart()
  const app = await phone.app()
  await expect.poll(() => app.evaluate(() => document.body?.innerText)).toContain('Broken')
}

test.each([
  ['the version before when a new one never runs', ['2']],
  ['the last version that ran when two new ones never do', ['2', '3']],
])('goes back to %s', async (_what, versions) => {
  const phone = await open()
  for (const version of versions) {
    await pages.publish(version, { page: `<html><head></head><body>Broken ${version}</body></html>` })
    await phone.fire('App', 'resume')
    await expect.poll(() => prepared(phone)).toBe(true)
    await restartInVain(phone)
  }
  // The newest version has had one start in the loop above and gets two more here, which makes the
  // three of `MOST_STARTS`. The restart after that goes back. With two broken versions, `takeOver`
  // has kept the first one as `previous`, since version 2 never ran.
  for (let start = 1; start < 3; start++) await restartInVain(phone)
  await phone.restart()
  expect(await shown(phone)).toBe('A small app')
  // The list still offers the broken version, but it is noted as `failed` and isn't prepared
  // again.
  await phone.fire('App', 'resume')
  await phone.restart()
  expect(await shown(phone)).toBe('A small app')
})

test('a launcher that is built while another one is served replaces it at once', async () => {
  const folder = join(pages.folder, 'shell')
  let isServed = true
  // Looks every millisecond, and once the file has been absent `isServed` stays false.
  const timer = setInterval(() => (isServed &&= existsSync(join(folder, 'launcher.js'))), 1)
  onTestFinished(() => clearInterval(timer))
  const before = await stat(folder)
  await buildLauncher(
    pages.folder,
    { app: 'app', id: 'town', key: drawPublisherKey() },
    { content: new Uint8Array(), digest: 'other' },
  )
  // Another inode means that the folder itself was exchanged, not filled anew.
  expect((await stat(folder)).ino).not.toBe(before.ino)
  expect(isServed).toBe(true)
  // No folder that was used for building is left behind.
  expect((await readdir(pages.folder)).toSorted()).toEqual(['client', 'resources', 'shell'])
})
