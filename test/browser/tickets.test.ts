// Whoever develops the app reads the testers' tickets beside it, votes and comments, and files some of his own.

import type { Browser } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../support/browser'
import { newWindow, openDevelopmentPage } from '../support/developmentPage'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'

let server: TestHost
let browser: Browser

beforeAll(async () => {
  server = await startTestHost({ development: true, workers: 1 })
  browser = await launchBrowser()
})
afterAll(async () => {
  // The browser goes first, so that no open page is still talking to the server when it stops.
  await browser.close()
  await server.stop()
})

test('a ticket with a picture and a mark gets votes and comments of others', async () => {
  const page = await newWindow(browser)
  const app = await openDevelopmentPage(page, server.origin)
  await page.getByText('New ticket').click()
  await page.getByPlaceholder('Your name').fill('Bea')
  // The tags are part of the words. The other window later looks for this very text, angle
  // brackets included, which it finds only if the description is shown as text and not turned into
  // markup.
  await page.getByPlaceholder('What did you see?').fill('<b>Non saluta</b>')
  await page.getByLabel('Attach a screenshot').check()
  await page.getByRole('button', { name: 'Mark something' }).click()
  await app.getByRole('button', { name: 'Saluta' }).click()
  await page.getByRole('button', { name: 'Marked: greet' }).waitFor()
  // The click has only marked it.
  expect(await app.getByText('Un momento').count()).toBe(0)
  // Without "exact" the locator would take every button whose name contains "send", in capitals or
  // not.
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await page.getByText('1. Bea').waitFor()

  const other = await newWindow(browser)
  await openDevelopmentPage(other, server.origin)
  await other.getByText('<b>Non saluta</b>').waitFor()
  await other.getByTitle('Vote').click()
  await other.getByText('▲ 1').waitFor()
  await other.getByText('0 comments').click()
  const comment = other.getByPlaceholder('Write a comment and press ENTER')
  await comment.fill('Nemmeno me')
  await comment.press('Enter')
  await other.getByText('1 comment').waitFor()
  const picture = await other.getByText('Screenshot', { exact: true }).getAttribute('href')
  expect(picture).toMatch(/\.jpg$/)
  expect((await fetch(server.origin + picture)).status).toBe(200)
  // The waiting starts before the click. Put after it, it could miss a page that has opened at
  // once, and would then run into its timeout.
  const [trace] = await Promise.all([
    other.context().waitForEvent('page'),
    other.getByText('What had happened').click(),
  ])
  await trace.waitForURL(/client\/index\.html/)

  // Each has one vote, and takes back his own.
  await page.reload()
  // The other window's vote has made it 1. This page's first click makes it 2 and its second
  // brings it back to 1, so the vote of the other window stays.
  await page.getByTitle('Vote').click()
  await page.getByText('▲ 2').waitFor()
  await page.getByTitle('Vote').click()
  await page.getByText('▲ 1').waitFor()

  // A page around the app may ask for the list by the renderer.
  const listed = other.evaluate(() => {
    const { frame } = window.Preview
    // The listener is there before the request goes out, and passes over answers to other
    // operations, since they come by the same event.
    return new Promise((resolve) => {
      window.Preview.on('feedbackResponse', ({ op, res }) => op === 'list' && resolve(res))
      frame.client!.mainFrame.feedbackRequest()
    })
  })
  expect(await listed).toContain('Non saluta')

  // Playwright dismisses a dialog nobody listens for, and the ticket would stay. So this has to
  // come before the click.
  other.on('dialog', (question) => question.accept())
  await other.getByRole('button', { name: 'Delete' }).click()
  await other.getByText('1. Bea').waitFor({ state: 'detached' })
  // The same address gave 200 above: the picture goes with its ticket.
  expect((await fetch(server.origin + picture)).status).toBe(404)
})
