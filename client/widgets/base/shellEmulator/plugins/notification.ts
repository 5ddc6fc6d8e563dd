// Shows questions in the browser's own boxes or in those of a set of widgets, shows notifications, and asks for permission to send push messages.

import { beep } from '../../../../../common/device/beep'
import { plainText } from '../../../../../common/texts'
import { asRecord, isRecord } from '../../../../../common/values'
import type { NotificationAnswer, NotificationContent } from '../../../../notifications/content'
import type { PluginRequest } from '../pluginRequest'
import { deviceQuestions } from '../questions'
import type { ShellEmulator } from '../shellEmulator'

/**
 * Gives the app's questions, notifications and push registration what a browser can offer. A
 * question goes to the function that `deviceQuestions` holds for this client, or else to a box of
 * the browser that blocks the page. Notifications are posted to a service worker, which is
 * registered at first need, and clicks come back as messages that find their request by `reqId`.
 * Much of the rest gets a fixed answer or does nothing.
 */
const WORKER = 'notifications/worker.js'
const UNKNOWN = 'This browser does not support desktop notification'
const DENIED = 'User denied permissions for Notifications'
const NO_WORKERS = "Service workers aren't supported in this browser."
const NOT_SUBSCRIBED = 'Unable to subscribe to push notifications'

export class Notification {
  /**
   * Requests by the id that `schedule` gave them. An entry stays after a click, so a further
   * message with its id still reaches the app.
   */
  private readonly shown = new Map<string, PluginRequest>()
  private registration: Promise<ServiceWorkerRegistration> | undefined

  constructor(private readonly emulator: ShellEmulator) {
    // Questions work without service workers; `schedule` and `register` fail later, in `worker`.
    if (!('serviceWorker' in navigator)) return
    navigator.serviceWorker.addEventListener('message', ({ data }: MessageEvent<NotificationAnswer>) => {
      // An id that this page didn't give, for example one from before a reload, is ignored.
      this.shown.get(data.reqId)?.event('Click', data.result)
    })
  }

  alert(request: PluginRequest): void {
    const { buttonName, message } = request.params
    // True means that the widgets have taken the question, and the result follows when the user
    // answers. Going on would ask him twice.
    if (this.ask(request, [buttonName || 'OK'], () => request.setResult())) return
    window.alert(plainText(message ?? ''))
    request.setResult()
  }

  confirm(request: PluginRequest): void {
    if (this.ask(request, request.params.buttonLabels, (button) => request.setResult(button))) return
    request.setResult(window.confirm(plainText(request.params.message ?? '')) ? 2 : 1)
  }

  prompt(request: PluginRequest): void {
    const { message, defaultText, buttonLabels } = request.params
    // Only button 1 hands over the text. With another, `input1` is null whatever was typed.
    const tell = (buttonIndex: number, text: string): void =>
      request.setResult({ buttonIndex, input1: buttonIndex === 1 ? text : null })
    if (this.ask(request, buttonLabels, tell, plainText(defaultText ?? ''))) return
    const input1 = window.prompt(plainText(message ?? ''), plainText(defaultText ?? ''))
    request.setResult({ buttonIndex: input1 ? 2 : 1, input1 })
  }

  beep({ params }: PluginRequest): void {
    beep(Number(params.number))
  }

  hasPermission(request: PluginRequest): void {
    // Where the browser has no notifications at all, `permission` throws, so the app gets an error
    // and not false.
    request.setResult(permission() === 'granted')
  }

  getMaxActions(request: PluginRequest): void {
    // This class hides the browser's own `Notification`, which is therefore reached through
    // `window`.
    request.setResult('Notification' in window ? Reflect.get(window.Notification, 'maxActions') : 0)
  }

  getBadge(request: PluginRequest): void {
    request.setResult(0)
  }

  update(request: PluginRequest): void {
    request.setResult()
  }

  // A page has no mark on its icon, and the browser keeps its notifications. Nobody waits for these.
  setBadge(): void {}
  clear(): void {}
  clearAll(): void {}
  cancel(): void {}
  cancelAll(): void {}
  push(): void {}

  async schedule(request: PluginRequest): Promise<void> {
    if (permission() !== 'granted') throw new Error(DENIED)
    const { active } = await this.worker()
    const reqId = crypto.randomUUID()
    // Stored before the message goes out, so that no click can come back for an unknown id.
    this.shown.set(reqId, request)
    // A page and its worker have the same origin, so none is named.
    // oxlint-disable-next-line unicorn/require-post-message-target-origin
    active?.postMessage({ ...(request.params.notification as NotificationContent), reqId })
  }

  /** Without a sender's keys, only notifications of this page are shown. */
  async register(request: PluginRequest): Promise<void> {
    // Called only for its exception: a browser without notifications is told apart here, before
    // the next line would fail on a missing object.
    permission()
    if ((await window.Notification.requestPermission()) !== 'granted') throw new Error(DENIED)
    const { pushManager } = await this.worker()
    const { keys, resubscribe } = asRecord(request.params.options)
    // Both keys must be there, although subscribing uses just the public one.
    if (!isRecord(keys) || typeof keys.publicKey !== 'string' || !keys.privateKey) {
      request.setResult()
      return
    }
    const known = await pushManager.getSubscription()
    // A registration has one subscription at a time, and the browser refuses another key while it
    // exists. So a new one is made only after the old one has ended; without `resubscribe` the old
    // one is used again, whatever its key.
    if (known && resubscribe && !(await known.unsubscribe())) throw new Error(NOT_SUBSCRIBED)
    const token =
      known && !resubscribe
        ? known
        : await pushManager.subscribe({ userVisibleOnly: true, applicationServerKey: keys.publicKey })
    request.setResult({ token: token.toJSON(), keys })
  }

  /** False when no set of widgets is there. */
  private ask(
    { params: { message, title }, cbId }: PluginRequest,
    labels: unknown,
    tell: (button: number, text: string) => void,
    text?: string,
  ): boolean {
    // Looked up for each question, so widgets that come or go later are taken into account.
    const ask = deviceQuestions.get(this.emulator.client)
    // A missing or empty list gives two buttons; `alert` passes one label and so gets one.
    const given = Array.isArray(labels) && labels.length > 0 ? labels.map(plainText) : ['OK', 'Cancel']
    const question = { message: plainText(message ?? ''), title: plainText(title ?? ''), labels: given, cbId }
    // Only `prompt` passes a text. An empty one counts too, hence the comparison with undefined.
    ask?.({ ...question, ...(text !== undefined && { text }) }, tell)
    return ask !== undefined
  }

  private worker(): Promise<ServiceWorkerRegistration> {
    if (!('serviceWorker' in navigator)) throw new Error(NO_WORKERS)
    // The promise is kept, not its outcome, so calls that overlap share one registration.
    this.registration ??= start()
    return this.registration
  }
}

/**
 * Resolves once a worker is active, since `schedule` posts to `active` and a push subscription
 * needs an active worker too.
 */
async function start(): Promise<ServiceWorkerRegistration> {
  const registration = await navigator.serviceWorker.register(WORKER)
  const starting = registration.installing ?? registration.waiting
  // An active worker will do, even if a newer one is still being installed.
  if (registration.active || !starting) return registration
  return new Promise((resolve) => {
    starting.addEventListener('statechange', () => starting.state === 'activated' && resolve(registration))
  })
}

function permission(): NotificationPermission {
  if (!('Notification' in window)) throw new Error(UNKNOWN)
  return window.Notification.permission
}
