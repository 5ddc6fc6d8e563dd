// Shows notifications of the page and of push services, and does what the user chooses in them, even while no page is
// open. It has no imports, because not every browser allows them in such workers.

import type { NotificationAction, NotificationAnswer, NotificationContent } from './content'

interface Shown extends Notification {
  readonly data: NotificationContent | null
}
interface WorkerEvent extends Event {
  waitUntil(work: Promise<unknown>): void
}
interface NotificationEvent extends WorkerEvent {
  readonly notification: Shown
  /** The chosen button. Empty when the notification itself was clicked. */
  readonly action: string
}

/** The type library for pages doesn't know these parts of workers. */
declare const self: {
  readonly registration: ServiceWorkerRegistration
  readonly clients: {
    matchAll(options: object): Promise<{ postMessage(message: NotificationAnswer): void }[]>
    openWindow(url: string): Promise<unknown>
  }
  addEventListener(
    type: 'push',
    run: (event: WorkerEvent & { data: { text(): string } | null }) => void,
  ): void
  addEventListener(type: 'message', run: (event: WorkerEvent & { data: NotificationContent }) => void): void
  addEventListener(
    type: 'notificationclick' | 'notificationclose',
    run: (event: NotificationEvent) => void,
  ): void
}

/** Addresses are meant as the app's page means them, which lies above this script. */
const onPage = (address: string): string => new URL(address, new URL('..', location.href)).href

self.addEventListener('message', (event) => event.waitUntil(show(event.data)))
self.addEventListener('push', (event) => {
  const text = event.data?.text() ?? ''
  event.waitUntil(show(text ? (JSON.parse(text) as NotificationContent) : {}))
})
self.addEventListener('notificationclick', (event) => {
  event.notification.close()
  event.waitUntil(answer(event.notification, event.action || 'clicked'))
})
self.addEventListener('notificationclose', (event) => event.waitUntil(answer(event.notification, 'closed')))

function show(content: NotificationContent): Promise<void> {
  const { title = '', text, message, icon, image, actions = [], webOptions } = content
  const options = {
    body: content.body ?? text ?? message,
    icon: icon && onPage(icon),
    image: image && onPage(image),
    data: content,
    actions: actions.map(({ action, title: name }) => ({ action, title: name })),
  }
  return self.registration.showNotification(title, { ...options, ...webOptions })
}

async function answer({ title, body, tag, data }: Shown, action: string): Promise<void> {
  if (data?.reqId) {
    const pages = await self.clients.matchAll({ type: 'window', includeUncontrolled: true })
    const result = { title, message: body, payload: data.payload ?? data.data ?? null, action, id: tag }
    // Only the page that has shown it knows the id. A page and its worker have the same origin, so none is named.
    // oxlint-disable-next-line unicorn/require-post-message-target-origin
    for (const page of pages) page.postMessage({ reqId: data.reqId, result })
  }
  if (action === 'closed' || !data) return
  const chosen = data.actions?.find((button) => button.action === action) ?? data
  if (chosen.openURL) await self.clients.openWindow(onPage(chosen.openURL))
  if (chosen.webRequestUrl) await ask(onPage(chosen.webRequestUrl), chosen.webRequestOpt)
}

async function ask(url: string, options: NotificationAction['webRequestOpt'] = {}): Promise<void> {
  const { method = 'GET', headers = {}, body, showResponse = {} } = options
  const isPost = method.toUpperCase() === 'POST'
  const response = await fetch(url, {
    method,
    headers: { ...(isPost && { 'Content-Type': 'application/json' }), ...headers },
    ...(body !== undefined && { body }),
  })
  const said: unknown = await response.json()
  const { successMessage, errorMessage } = showResponse
  if (!successMessage || !errorMessage) return
  await show({
    title: response.status === 200 ? successMessage : errorMessage,
    body: said ? JSON.stringify(said) : '',
  })
}
