// Files that the user chooses are sent for the zone, and refused ones are told.

import type { Browser } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import { call, openWidgets, told, update } from '../../../test/support/widgetsPage'

let browser: Browser
beforeAll(async () => {
  browser = await launchBrowser()
})
// The tests share one browser, and each opens its own page in it through openWidgets.
afterAll(() => browser.close())

test('a chosen file is sent for its zone, one of another type is refused', async () => {
  const zone = {
    class: 'DropZone',
    id: 'zone',
    acceptedFiles: '.txt',
    // A few letters.
    maxFilesize: 0.000_005,
    events: ['onAddFile', 'onSuccess', 'onError'],
  }
  // 'Pane' has four bytes and fits the limit of about five. 'Listino' has seven and comes as a
  // .pdf, so it breaks both limits.
  const page = await openWidgets(browser, [zone], { fixture: 'client/widgets/others.fixture.ts' })
  const sent: string[] = []
  // The test answers in place of the server. Each request adds two entries to sent, first the
  // query and then the body.
  await page.route('**/*mode=rest*', (route) => {
    sent.push(new URL(route.request().url()).search, route.request().postData() ?? '')
    return route.fulfill({ contentType: 'text/plain', body: '[{"path":"a"}]' })
  })
  const input = page.locator('input[type=file]')
  // The library keeps this input invisible, so waiting for it to be visible would never end.
  await input.waitFor({ state: 'attached' })
  // The app can open the choice of files, too.
  const [choice] = await Promise.all([page.waitForEvent('filechooser'), call(page, 'zone', 'click')])
  await choice.setFiles({ name: 'ordine.txt', mimeType: 'text/plain', buffer: Buffer.from('Pane') })
  await expect.poll(() => page.locator('.dz-success').count()).toBe(1)
  expect(await told(page)).toEqual(['zone onAddFile', 'zone onSuccess'])
  expect(sent[0]).toContain('msgType=dropzone&objId=zone')
  expect(sent[1]).toContain('Pane')
  const other = { name: 'listino.pdf', mimeType: 'application/pdf', buffer: Buffer.from('Listino') }
  await input.setInputFiles(other)
  await page.locator('.dz-error').waitFor()
  expect(await told(page)).toEqual(['zone onAddFile', 'zone onError'])
  // Two entries are one request: the refused file was never sent.
  expect(sent).toHaveLength(2)
  // Both limits have to go, since the same file breaks both.
  await update(page, 'zone', { acceptedFiles: null, maxFilesize: null })
  await input.setInputFiles(other)
  await expect.poll(() => sent.at(-1)).toContain('Listino')
})

test('a zone takes taps and another address from the moment when the app allows them', async () => {
  const page = await openWidgets(browser, [{ class: 'DropZone', id: 'zone', clickable: false }], {
    fixture: 'client/widgets/others.fixture.ts',
  })
  const area = page.locator('.dropzone__area')
  await area.waitFor()
  await update(page, 'zone', { clickable: true, serverUrl: '/altrove' })
  // Both waits begin before the tap, or a quick event could be missed.
  const [choice, request] = [page.waitForEvent('filechooser'), page.waitForRequest('**/altrove')]
  await area.click()
  await (await choice).setFiles({ name: 'a.txt', mimeType: 'text/plain', buffer: Buffer.from('Pane') })
  // With an address of the app's own, the library sends the file itself.
  expect((await request).method()).toBe('POST')
})
