import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { launchBrowser } from '../../test/support/browser'
import { callPlugin, heardBy, serveLauncher } from '../../test/support/launcherPages'
import { playPhone } from '../../test/support/playedPhone'
import { chooseRecords } from './choice'

test('apps of one launcher have their own cookies, and an address opens the one that it names', async () => {
  const browser = await launchBrowser()
  onTestFinished(() => browser.close())
  const pages = await serveLauncher({ rootApp: undefined })
  onTestFinished(() => pages.close())
  const records = []
  for (const name of ['shop', 'shop-2', 'root'])
    records.push(await pages.publish(name, { fields: { name, root: false, title: name } }))
  await writeFile(join(pages.folder, 'shell/updates.json'), JSON.stringify(records))

  const phone = await playPhone(browser, pages.address)
  const isInstalled = (): Promise<boolean> =>
    phone.page.evaluate(() => localStorage.getItem('app-list')?.match(/"installed":true/g)?.length === 3)
  await expect.poll(isInstalled).toBe(true)
  await phone.fire('App', 'appUrlOpen', { url: 'town://shop?coupon=FIORI&x' })
  const shop = await phone.app('shop')
  await expect
    .poll(() => shop.evaluate(() => (window as { heard?: unknown[] }).heard))
    .toContainEqual(
      expect.objectContaining({ id: 'onCommand', content: { query: { coupon: 'FIORI', x: undefined } } }),
    )

  for (const name of ['shop-2', 'root']) await phone.fire('App', 'appUrlOpen', { url: `town://${name}` })
  const [other, named] = [await phone.app('shop-2'), await phone.app('root')]
  for (const app of [other, named]) await app.waitForFunction(() => 'call' in window)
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

  await phone.fire('App', 'pause')
  await phone.fire('App', 'resume')
  const told = await shop.evaluate(() =>
    (window as unknown as { heard: { id: string }[] }).heard.map(({ id }) => id).slice(-2),
  )
  expect(told).toEqual(['onPause', 'onResume'])
  expect(await heardBy(shop, 'device-ui')).toContainEqual({ id: 'startGuests', content: undefined })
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
  const versions = (records: ReturnType<typeof of>[], segments?: object): unknown[] =>
    chooseRecords(records, segments).map(({ version }) => version)
  expect(versions([of('1'), of('2', 'S'), of('3', 'T')], { shop: 'S' })).toEqual(['2'])
  expect(versions([of('1'), of('3', 'T')], { shop: 'S' })).toEqual(['1'])
  expect(versions([of('3', 'T')], { shop: 'S' })).toEqual([])
  expect(versions([of('3', 'T'), of('1'), of('2')])).toEqual(['1'])
  expect(versions([of('3', 'T')])).toEqual([])
})
