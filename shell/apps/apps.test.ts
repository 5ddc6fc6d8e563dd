/*
 * Runs the launcher in a browser as a played phone, and follows apps from their published records
 * to the messages and cookies that reach them. The tests fire events of the phone, then look into
 * the launcher's localStorage or an app's own window. Much of the launcher's work goes on after an
 * event has returned, so most results are polled for. The last test needs no browser and calls
 * `chooseRecords` directly.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { launchBrowser } from '../../test/support/browser'
import { callPlugin, heardBy, serveLauncher } from '../../test/support/launcherPages'
import type { LauncherPages } from '../../test/support/launcherPages'
import { playPhone } from '../../test/support/playedPhone'
import type { PlayedPhone } from '../../test/support/playedPhone'
import { chooseRecords } from './choice'

/** A launcher that came with no app, and has a list of them. */
async function openLauncher(): Promise<{ pages: LauncherPages; open: () => Promise<PlayedPhone> }> {
  const browser = await launchBrowser()
  onTestFinished(() => browser.close())
  const pages = await serveLauncher({ rootApp: undefined })
  onTestFinished(() => pages.close())
  return { pages, open: () => playPhone(browser, pages.address) }
}

/**
 * A key that isn't there yet gives an empty text, so that matchers for texts can go on polling.
 * The key is passed as an argument because the function runs in the page and can't see variables
 * of the test.
 */
const kept = (phone: PlayedPhone, key: string): Promise<string> =>
  phone.page.evaluate((name) => localStorage.getItem(name) ?? '', key)

test('apps of one launcher have their own cookies, and an address opens the one that it names', async () => {
  const { pages, open } = await openLauncher()
  const records = []
  // One name begins with another, so `login` of shop-2 under the full name `shop-2-login` could
  // also be read as `2-login` of shop. The app named root is an ordinary one, as its record says
  // `root: false`.
  for (const name of ['shop', 'shop-2', 'root'])
    records.push(await pages.publish(name, { fields: { name, root: false, title: name } }))
  // All three records have to be in one list before the phone opens.
  await writeFile(join(pages.folder, 'shell/updates.json'), JSON.stringify(records))

  const phone = await open()
  // Without a match there is no array, and the count is undefined until the first app is
  // installed. Only installed apps can start, so the addresses below have to wait for all three.
  await expect.poll(async () => (await kept(phone, 'app-list')).match(/"installed":true/g)?.length).toBe(3)
  // Only the first equals sign parts name and value: `coupon` keeps the two at its end, and `x`,
  // which has none, comes as undefined.
  await phone.fire('App', 'appUrlOpen', { url: 'town://shop?coupon=FIORI==&x' })
  const shop = await phone.app('shop')
  await expect
    .poll(() => shop.evaluate(() => (window as { heard?: unknown[] }).heard))
    .toContainEqual(
      expect.objectContaining({ id: 'onCommand', content: { query: { coupon: 'FIORI==', x: undefined } } }),
    )

  for (const name of ['shop-2', 'root']) await phone.fire('App', 'appUrlOpen', { url: `town://${name}` })
  const [other, named] = [await phone.app('shop-2'), await phone.app('root')]
  await named.waitForFunction(() => 'call' in window)
  const cookie = { name: 'login', value: 'secret', exdays: 1 }
  await callPlugin(other, 'lscookies', 'setCookie', cookie)
  expect(await callPlugin(other, 'lscookies', 'getCookies')).toMatchObject({ result: { login: 'secret' } })
  expect(await callPlugin(shop, 'lscookies', 'getCookies')).toMatchObject({
    result: expect.not.objectContaining({ '2-login': 'secret' }) as object,
  })
  // Such a cookie would be the other app's, or the launcher's own.
  expect(await callPlugin(shop, 'lscookies', 'setCookie', { ...cookie, name: '2-login' })).toHaveProperty(
    'error',
  )
  expect(await callPlugin(named, 'lscookies', 'setCookie', { ...cookie, name: 'lv' })).toHaveProperty('error')

  // The pause has to come first, since the launcher passes on a resume only after one.
  await phone.fire('App', 'pause')
  await phone.fire('App', 'resume')
  // Other news may come behind these.
  const told = () =>
    shop.evaluate(() =>
      (window as unknown as { heard: { id: string }[] }).heard
        .map(({ id }) => id)
        .filter((id) => id === 'onPause' || id === 'onResume'),
    )
  // The exact list also shows that each message has come once.
  await expect.poll(told).toEqual(['onPause', 'onResume'])
  await expect
    .poll(() => heardBy(shop, 'device-ui'))
    .toContainEqual({ id: 'startGuests', content: undefined })
})

test('an app that comes later knows the parameters, too', async () => {
  const { pages, open } = await openLauncher()
  await writeFile(join(pages.folder, 'shell/updates.json'), '[]')
  const phone = await open()
  // The parameters have to be stored before the app is published, or it wouldn't be a late one.
  await expect.poll(() => kept(phone, 'app-params')).toContain('cloud.test')
  phone.answers = (_call, { url }) => !String(url).includes('configuration.json')
  await pages.publish('1', { fields: { name: 'shop', root: false } })
  // No pause came before, so apps aren't told of this resume. The launcher still looks for new
  // records a second later.
  await phone.fire('App', 'resume')
  await expect.poll(() => kept(phone, 'app-list')).toContain('"installed":true')
  await phone.fire('App', 'appUrlOpen', { url: 'town://shop' })
  const shop = await phone.app('shop')
  expect(await callPlugin(shop, 'lscookies', 'getCookies')).toMatchObject({
    result: { app_params: expect.stringContaining('cloud.test') as string },
  })
})

// Without a part in the address the frame loads its page again, and the parameters wait until that
// page reports its start. With `#/home` the browser keeps the page, which counts as loaded and
// gets them at once.
test.each([
  ['begins anew', ''],
  ['stays', '#/home'],
])('an online app whose page %s hears with what it is opened again, and on which phone', async (_, part) => {
  const { pages, open } = await openLauncher()
  const url = new URL(`../client/offlineLocal.html${part}`, pages.address).href
  await pages.publish('1', { fields: { name: 'shop', root: false, online: true, url } })
  const phone = await open()
  await expect.poll(() => kept(phone, 'app-list')).toContain('shop')
  // The first turn creates the frame, the second finds it running.
  for (const coupon of ['FIORI', 'PIZZA']) {
    await phone.fire('App', 'appUrlOpen', { url: `town://shop?coupon=${coupon}` })
    // The app is looked up at each poll, since its page may be loading anew.
    const heard = async (): Promise<unknown> =>
      (await phone.app('shop')).evaluate(() => (window as { heard?: unknown }).heard)
    // The page that stays still has the messages of the first turn, so others are allowed beside
    // the expected ones.
    await expect
      .poll(heard)
      .toEqual(
        expect.arrayContaining([
          expect.objectContaining({ id: 'onCommand', content: { query: { coupon } } }),
          expect.objectContaining({ id: 'setProp', content: expect.objectContaining({ uuid: 'phone-1' }) }),
        ]),
      )
  }
})

test('no old record leads an online app back to a former address', async () => {
  const { pages, open } = await openLauncher()
  const publish = (version: string): Promise<unknown> =>
    pages.publish(version, {
      fields: { name: 'shop', root: false, online: true, url: `https://${version}.test/` },
    })
  await publish('2')
  const phone = await open()
  await expect.poll(() => kept(phone, 'app-list')).toContain('2.test')
  // The wait begins before the older record is published, or the warning could be missed.
  const warned = phone.page.waitForEvent('console', (message) =>
    message.text().startsWith('An older version'),
  )
  await publish('1')
  await phone.fire('App', 'resume')
  await warned
  // Read once, after the warning: a poll without that wait would succeed before the older record
  // had even arrived.
  expect(await kept(phone, 'app-list')).toContain('2.test')
})

test('of several records of an app the phone gets the one for its group of users', () => {
  const of = (
    version: string,
    userSegment?: string,
  ): { name: string; version: string; userSegment?: string } => ({
    name: 'shop',
    version,
    userSegment,
  })
  // `segments` gives the user's group by the name of the app.
  const versions = (records: ReturnType<typeof of>[], segments?: object): unknown[] =>
    chooseRecords(records, segments).map(({ version }) => version)
  // The record for the user's own group S goes before the one for no group.
  expect(versions([of('1'), of('2', 'S'), of('3', 'T')], { shop: 'S' })).toEqual(['2'])
  // No record is for S, so the one without a group serves.
  expect(versions([of('1'), of('3', 'T')], { shop: 'S' })).toEqual(['1'])
  // A record for another group is never a substitute, and the app is left out.
  expect(versions([of('3', 'T')], { shop: 'S' })).toEqual([])
  // Without a group, 1 is chosen although 2 is there too: the higher version doesn't decide.
  expect(versions([of('3', 'T'), of('1'), of('2')])).toEqual(['1'])
  expect(versions([of('3', 'T')])).toEqual([])
})
