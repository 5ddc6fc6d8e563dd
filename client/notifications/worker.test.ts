// A notification of the page, from the call that shows it to the click that the page hears of.

import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import type { Browser, Page, Worker } from 'playwright-core'
import type { Client } from '../client'
import { startPages } from '../../test/support/appPages'
import type { PageServer } from '../../test/support/appPages'
import { launchNotifyingBrowser } from '../../test/support/browser'

declare const registration: ServiceWorkerRegistration
declare class NotificationEvent extends Event {
  constructor(type: string, options: { notification: Notification | undefined; action?: string })
}

let server: PageServer
let browser: Browser

beforeAll(async () => {
  server = await startPages()
  browser = await launchNotifyingBrowser()
})
afterAll(async () => {
  await browser.close()
  await server.close()
})

/** The page's worker, as soon as it takes messages. */
async function startWorker(page: Page): Promise<Worker> {
  const started = page.context().waitForEvent('serviceworker')
  await page.evaluate(() => navigator.serviceWorker.register('notifications/worker.js'))
  const worker = await started
  await expect.poll(() => worker.evaluate(() => registration.active?.state)).toBe('activated')
  await worker.evaluate(() => {
    const show = registration.showNotification.bind(registration)
    const shown = new Promise<void>((resolve) => {
      registration.showNotification = (...given) => show(...given).then(resolve)
    })
    Object.assign(globalThis, { shown })
  })
  return worker
}

/** Chromium drops a notification when somebody asks for all of them while it comes. */
async function shownBy(worker: Worker): Promise<() => Promise<string[]>> {
  await worker.evaluate(() => Reflect.get(globalThis, 'shown') as Promise<void>)
  return () => worker.evaluate(async () => (await registration.getNotifications()).map(({ title }) => title))
}

test('what is clicked comes back with the payload and the button', async () => {
  const context = await browser.newContext({ permissions: ['notifications'] })
  onTestFinished(() => context.close())
  const page = await context.newPage()
  await page.goto(server.origin)
  await page.getByText('Buongiorno!').waitFor()
  const worker = await startWorker(page)
  await page.evaluate(() => {
    const { mainFrame } = (window as unknown as { Client: Client }).Client
    const told: unknown[] = []
    Object.assign(window, { told })
    mainFrame.sendEvents = (events) => void told.push(...events)
    const actions = [{ action: 'eat', title: 'Mangia' }]
    const notification = { title: 'Cena', body: 'È pronta', payload: { order: 7 }, actions }
    mainFrame.device.postToShell({ obj: 'device-notification', id: 'schedule', cnt: { notification } })
  })
  const names = await shownBy(worker)
  await expect.poll(names).toEqual(['Cena'])
  // Meanwhile the user looks at another page of the site.
  await (await context.newPage()).goto(server.origin)
  await worker.evaluate(async () => {
    const [notification] = await registration.getNotifications()
    dispatchEvent(new NotificationEvent('notificationclick', { notification, action: 'eat' }))
  })
  const clicks = () =>
    page.evaluate(() => Reflect.get(window, 'told').filter(({ id }: { id: string }) => id === 'onClick'))
  const content = { title: 'Cena', message: 'È pronta', payload: { order: 7 }, action: 'eat', id: '' }
  await expect.poll(clicks).toEqual([{ obj: 'device-notification', id: 'onClick', content }])
  await expect.poll(names).toEqual([])
})

test('a push message is shown, and a click on it opens its address', async () => {
  const context = await browser.newContext({ permissions: ['notifications'] })
  onTestFinished(() => context.close())
  const page = await context.newPage()
  await page.goto(server.origin)
  const worker = await startWorker(page)
  const devtools = await context.newCDPSession(page)
  const registered = new Promise<string>((resolve) =>
    devtools.on('ServiceWorker.workerRegistrationUpdated', ({ registrations: [found] }) => {
      if (found) resolve(found.registrationId)
    }),
  )
  await devtools.send('ServiceWorker.enable')
  const data = JSON.stringify({
    title: 'Cena',
    message: 'È pronta',
    icon: '../resources/logo.jpg',
    openURL: '?orders',
  })
  const registrationId = await registered
  await devtools.send('ServiceWorker.deliverPushMessage', { origin: server.origin, registrationId, data })
  const names = await shownBy(worker)
  await expect.poll(names).toEqual(['Cena'])
  const seen = await worker.evaluate(async () => {
    const [{ body, icon }] = (await registration.getNotifications()) as [Notification]
    return { body, icon }
  })
  expect(seen).toEqual({ body: 'È pronta', icon: `${server.origin}/resources/logo.jpg` })
  const opened = await worker.evaluate(async () => {
    const [notification] = await registration.getNotifications()
    // Browsers only open windows after a click of the user's own.
    const { clients } = globalThis as unknown as { clients: { openWindow(url: string): Promise<void> } }
    const address = new Promise<string>((resolve) => {
      clients.openWindow = async (url) => resolve(url)
    })
    dispatchEvent(new NotificationEvent('notificationclick', { notification }))
    return address
  })
  expect(opened).toBe(`${server.origin}/client/?orders`)
})
