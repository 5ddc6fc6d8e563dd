import type { Browser } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../test/support/browser'
import { openRendererPage } from '../test/support/rendererPage'
import type * as ClientFixture from './client.fixture'
import type { WidgetSet } from './widgetRegistry'

declare const kit: typeof ClientFixture

let browser: Browser
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser.close())

test('a screen waits until the network brings the script of its widgets, and then shows them', async () => {
  const script = `export const install = ({ widgets }) => widgets.register('Late', widgets.get('Box'))`
  const page = await openRendererPage(browser, { files: { '/late.js': () => Promise.resolve(script) } })
  await page.route('**', (route) => route.abort('internetdisconnected'))
  // As a text, because the test's own tools would change the import.
  await page.evaluate(`globalThis.load = () => import('/late.js')`)
  await page.evaluate(() => {
    const { client, run } = kit.startClient()
    const load = Reflect.get(globalThis, 'load') as () => Promise<{ install: WidgetSet }>
    client.widgets.registerLater(['Late'], async () => (await load()).install)
    run([{ id: 'openView', cnt: { id: 'view', elements: [{ id: '1', c: 'Late', cn: 'late' }] } }])
  })
  await page.getByText('Connessione in corso...').waitFor()
  expect(await page.locator('.late').count()).toBe(0)
  await page.unrouteAll()
  await page.locator('.late').waitFor({ state: 'attached' })
  expect(await page.getByText('Connessione in corso...').count()).toBe(0)
})

test('a set is installed once, however many of its widgets a screen has', async () => {
  const page = await openRendererPage(browser)
  const installs = await page.evaluate(async () => {
    const { client, run } = kit.startClient()
    let count = 0
    const install: WidgetSet = ({ widgets }) => {
      count++
      for (const name of ['One', 'Two']) widgets.register(name, widgets.get('Box')!)
    }
    client.widgets.registerLater(['One', 'Two'], async () => install)
    const elements = ['One', 'Two'].map((c) => ({ id: c, c, cn: 'late' }))
    run([{ id: 'openView', cnt: { id: 'view', elements } }])
    while (document.querySelectorAll('.late').length < 2) await new Promise((resolve) => setTimeout(resolve))
    return count
  })
  expect(installs).toBe(1)
})

test('a script that the network holds back costs only its widget, which comes later and does what it was told', async () => {
  const page = await openRendererPage(browser)
  const shown = await page.evaluate(async () => {
    const { client, run } = kit.startClient({ requirementTimeout: 20 })
    let bring = (_set: WidgetSet): void => undefined
    client.widgets.registerLater(['Late'], () => new Promise((resolve) => (bring = resolve)))
    const text = { id: 'text', c: 'Late', tag: 'q', children: [{ id: 'letter', c: 'Box', tag: 'i' }] }
    const late = { id: 'late', c: 'Late', tag: 'output', title: 'first', children: [text] }
    run([{ id: 'openView', cnt: { id: 'view', elements: [late, { id: 'other', c: 'Box', tag: 'hr' }] } }])
    const until = async (selector: string): Promise<string> => {
      while (!document.querySelector(selector)) await new Promise((resolve) => setTimeout(resolve))
      return Array.from(client.root.children, ({ localName, id }) => `${localName} ${id}`).join()
    }
    const before = await until('hr')
    run([
      { obj: 'late', id: 'updateElement', cnt: { title: 'second' } },
      { obj: 'late', id: 'setAttribute', cnt: { params: ['lang', 'it'] } },
    ])
    // The next screen doesn't wait for it again.
    run([{ id: 'openView', cnt: { id: 'next', elements: [{ id: 'same', c: 'Late', tag: 'b' }] } }])
    const next = await until('#same')
    bring(({ widgets }) => widgets.register('Late', widgets.get('Box')!))
    return [before, next, await until('output[title=second][lang=it] > q > i')]
  })
  expect(shown).toEqual(['div late,hr other', 'div late,hr other,div same', 'output late,hr other,b same'])
})

test('whoever waits for a script that comes slowly reads why nothing answers him', async () => {
  const page = await openRendererPage(browser)
  await page.clock.install({ time: 0 })
  await page.clock.pauseAt(1000)
  await page.evaluate(() => {
    const { client, run } = kit.startClient()
    client.widgets.registerLater(['One', 'Two'], () => new Promise(() => undefined))
    run([{ id: 'openView', cnt: { id: 'view', elements: ['One', 'Two'].map((c) => ({ id: c, c })) } }])
  })
  const notice = page.getByText('Connessione in corso...')
  await page.clock.runFor(2000)
  expect(await notice.count()).toBe(0)
  await page.clock.runFor(2000)
  expect(await notice.count()).toBe(1)
  await page.clock.runFor(20_000)
  expect(await notice.count()).toBe(0)
})
