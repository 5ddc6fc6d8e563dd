/*
 * Opens the waiting page in a browser whose clock stands still, then swaps the answer and checks
 * that the page asks again after sixty seconds, not sooner.
 */
import { expect, test } from 'vitest'
import { launchBrowser } from '../../test/support/browser'
import { updatingPage } from '../../tools/build/pageTemplate'
import { servedApp } from '../../tools/servedApp'

test('the page that waits for a renewed server asks for it again after a minute', async () => {
  const browser = await launchBrowser()
  const page = await browser.newPage()
  await page.clock.install({ time: 0 })
  await page.clock.pauseAt(1000)
  let body = await updatingPage(await servedApp())
  await page.route('**/*', (route) => route.fulfill({ body, contentType: 'text/html' }))
  await page.goto('http://town.test/shop/7')
  // The route reads `body` at each request, so this text shows only after a new one.
  body = 'The app'
  await page.clock.fastForward(59_000)
  expect(await page.innerText('h1')).toBe('Torniamo subito')
  await page.clock.fastForward(1000)
  await page.getByText('The app').waitFor()
  await browser.close()
})
