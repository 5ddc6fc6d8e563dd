// Two browsers that show one session of the server.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { launchBrowser } from '../support/browser'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'

let server: TestHost
let browser: Browser

beforeAll(async () => {
  server = await startTestHost({ workers: 1 })
  // A played camera and microphone, which nobody has to allow.
  browser = await launchBrowser('--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream')
})

afterAll(async () => {
  await browser.close()
  await server.stop()
})

/** Each has its own cookies, as two people's browsers have. */
async function openBrowser(address: string): Promise<Page> {
  const context = await browser.newContext()
  onTestFinished(() => context.close())
  const page = await context.newPage()
  await page.goto(server.origin + address)
  await page.getByText('Buongiorno!').waitFor()
  return page
}

async function openShared(invitation = 'Invita qualcuno'): Promise<{ owner: Page; guest: Page }> {
  const owner = await openBrowser('/BE')
  await owner.getByRole('button', { name: invitation }).click()
  const link = await owner.getByText('ctoken=').innerText()
  const { pathname, search } = new URL(link)
  return { owner, guest: await openBrowser(pathname + search) }
}

test('what one types shows in the other, and the caret stays where the typist put it', async () => {
  const { owner, guest } = await openShared()
  await owner.getByRole('button', { name: 'Consegna' }).click()
  await guest.getByText('La consegna').waitFor()
  await owner.getByLabel('Nome').click()
  await owner.keyboard.type('Ada')
  await expect.poll(() => guest.getByLabel('Nome').inputValue()).toBe('Ada')
  await owner.keyboard.press('Home')
  await owner.keyboard.type('Ms ', { delay: 50 })
  await expect.poll(() => guest.getByLabel('Nome').inputValue()).toBe('Ms Ada')
  expect(await owner.getByLabel('Nome').inputValue()).toBe('Ms Ada')

  await guest.getByLabel('Mele (kg)').fill('2.5')
  await guest.getByLabel('Mele (kg)').press('Tab')
  await expect.poll(() => owner.getByLabel('Mele (kg)').inputValue()).toBe('2.5')

  await owner.reload()
  await owner.getByText('La consegna').waitFor()
  expect(await owner.getByLabel('Nome').inputValue()).toBe('Ms Ada')
  // A second start of the app would show its frame twice.
  for (const page of [owner, guest]) expect(await page.locator('.brand').count()).toBe(1)
  await owner.getByRole('button', { name: 'Spesa' }).click()
  await guest.getByText('2 articoli nel cesto').waitFor()
})

test('a long list that one scrolls moves in the other, also after a reload', async () => {
  const { owner, guest } = await openShared()
  await owner.getByRole('button', { name: 'Rubrica' }).click()
  const first = (page: Page): Promise<number> =>
    page.locator('ul').evaluate((list) => {
      const { top } = list.getBoundingClientRect()
      const rows = Array.from(list.querySelectorAll('li'))
      const row = rows.find((each) => Math.abs(each.getBoundingClientRect().top - top) < 2)
      return Number(row?.querySelector('button')?.innerText)
    })
  const move = (page: Page, row: number): Promise<void> =>
    page.locator('li').evaluateAll((rows, to) => {
      const height = Math.max(...rows.map((row) => row.getBoundingClientRect().height))
      rows[0]!.parentElement!.scrollTop = height * to
    }, row)
  await guest.getByText('Rubrica').first().waitFor()
  for (const page of [owner, guest]) await expect.poll(() => first(page)).toBe(1)
  await move(owner, 500)
  for (const page of [owner, guest]) await expect.poll(() => first(page)).toBe(501)
  await move(guest, 200)
  for (const page of [owner, guest]) await expect.poll(() => first(page)).toBe(201)
  await owner.reload()
  await expect.poll(() => owner.locator('li').count()).toBeGreaterThan(5)
  for (const page of [owner, guest]) await expect.poll(() => first(page)).toBe(201)
})

test('a guest who may only read sees all and sets nothing, also after he has loaded the page again', async () => {
  const { owner, guest } = await openShared('Fai guardare')
  await owner.getByRole('button', { name: 'Consegna' }).click()
  await owner.getByLabel('Nome').fill('Ada')
  for (const again of [false, true]) {
    if (again) await guest.reload()
    await guest.getByText('La consegna').waitFor()
    await expect.poll(() => guest.getByLabel('Nome').inputValue()).toBe('Ada')
    // What the page itself prevents, somebody may still send from it.
    await guest.evaluate(() => {
      for (const field of document.querySelectorAll('input')) field.readOnly = false
    })
    await guest.getByLabel('Nome').fill('Eva')
    await guest.getByLabel('Nome').press('Tab')
    await guest.getByLabel('Consegna al piano').click()
    // The owner's own change comes after the guest's.
    await owner.getByLabel('Mele (kg)').fill(again ? '3' : '2')
    await owner.getByLabel('Mele (kg)').press('Tab')
    await guest
      .locator('dd')
      .getByText(again ? '3' : '2', { exact: true })
      .first()
      .waitFor()
    expect(await owner.locator('dd').first().innerText()).toBe('Ada')
    expect(await owner.getByLabel('Nome').inputValue()).toBe('Ada')
    expect(await owner.getByLabel('Consegna al piano').isChecked()).toBe(false)
  }
})

test('a tab that is duplicated shows the same session, and both go on', async () => {
  const page = await openBrowser('/BE')
  await page.evaluate(() => (document.title = 'not loaded again'))
  // Like a duplicate, the window gets a copy of what the browser keeps for the tab.
  const opened = page.waitForEvent('popup')
  await page.evaluate(() => void window.open(location.href))
  const twin = await opened
  await twin.getByRole('button', { name: 'Spesa' }).click()
  await page.getByText('2 articoli nel cesto').waitFor()
  await page.getByRole('button', { name: 'Consegna' }).click()
  await twin.getByText('La consegna').waitFor()
  expect(await page.title()).toBe('not loaded again')
})

test('a chosen file reaches the handler of its field', async () => {
  const page = await openBrowser('/BE')
  await page.getByRole('button', { name: 'Consegna' }).click()
  const photo = { name: 'portone.png', mimeType: 'image/png', buffer: Buffer.from('png') }
  await page.getByLabel('Foto del portone').setInputFiles(photo)
  await page.getByText('Arrivata: portone.png').waitFor()
})

async function openCall(): Promise<{ owner: Page; guest: Page }> {
  const { owner, guest } = await openShared('Parla con qualcuno')
  const isMoving = (page: Page): Promise<boolean> =>
    page
      .locator('.call__remote')
      .evaluate((video) => (video as HTMLVideoElement).videoWidth > 0 && !(video as HTMLVideoElement).paused)
  for (const page of [owner, guest]) {
    await page.locator('.call__remote').waitFor()
    await expect.poll(() => isMoving(page)).toBe(true)
  }
  return { owner, guest }
}

test('two people see each other until one hangs up', async () => {
  const { owner, guest } = await openCall()
  await guest.getByRole('button', { name: 'Chiudi la chiamata' }).click()
  for (const page of [owner, guest]) await page.locator('.call__remote').waitFor({ state: 'hidden' })
})

test('when one closes the page during a call, it ends at once, and an owner takes his guests along', async () => {
  const first = await openCall()
  // The owner's browser would notice the lost connection after some 15 seconds. So the page itself has to say that it closes.
  await first.owner.evaluate(() =>
    Object.defineProperty(RTCPeerConnection.prototype, 'connectionState', { value: 'connected' }),
  )
  await first.guest.close()
  await first.owner.locator('.call__remote').waitFor({ state: 'hidden' })
  const second = await openCall()
  await second.owner.close()
  await second.guest.waitForURL(`${server.origin}/`)
})
