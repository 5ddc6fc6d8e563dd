// Shows questions in the browser's own boxes, shows notifications, and asks for permission to send push messages.

import { beep } from '../../../../../common/device/beep'
import { plainText } from '../../../../../common/texts'
import { asRecord, isRecord } from '../../../../../common/values'
import type { NotificationAnswer, NotificationContent } from '../../../../notifications/content'
import type { PluginRequest } from '../pluginRequest'

const WORKER = 'notifications/worker.js'
const UNKNOWN = 'This browser does not support desktop notification'
const DENIED = 'User denied permissions for Notifications'
const NO_WORKERS = "Service workers aren't supported in this browser."
const NOT_SUBSCRIBED = 'Unable to subscribe to push notifications'

export class Notification {
  private readonly shown = new Map<string, PluginRequest>()
  private registration: Promise<ServiceWorkerRegistration> | undefined

  constructor() {
    if (!('serviceWorker' in navigator)) return
    navigator.serviceWorker.addEventListener('message', ({ data }: MessageEvent<NotificationAnswer>) => {
      this.shown.get(data.reqId)?.event('Click', data.result)
    })
  }

  alert(request: PluginRequest): void {
    window.alert(plainText(request.params.message))
    request.setResult()
  }

  confirm(request: PluginRequest): void {
    request.setResult(window.confirm(plainText(request.params.message)) ? 2 : 1)
  }

  prompt(request: PluginRequest): void {
    const { message, defaultText } = request.params
    const input1 = window.prompt(plainText(message), plainText(defaultText ?? ''))
    request.setResult({ buttonIndex: input1 ? 2 : 1, input1 })
  }

  beep({ params }: PluginRequest): void {
    beep(Number(params.number))
  }

  hasPermission(request: PluginRequest): void {
    request.setResult(permission() === 'granted')
  }

  getMaxActions(request: PluginRequest): void {
    request.setResult('Notification' in window ? Reflect.get(window.Notification, 'maxActions') : 0)
  }

  getBadge(request: PluginRequest): void {
    request.setResult(0)
  }

  update(request: PluginRequest): void {
    request.setResult()
  }

  async schedule(request: PluginRequest): Promise<void> {
    if (permission() !== 'granted') throw new Error(DENIED)
    const { active } = await this.worker()
    const reqId = crypto.randomUUID()
    this.shown.set(reqId, request)
    // A page and its worker have the same origin, so none is named.
    // oxlint-disable-next-line unicorn/require-post-message-target-origin
    active?.postMessage({ ...(request.params.notification as NotificationContent), reqId })
  }

  /** Without a sender's keys, only notifications of this page are shown. */
  async register(request: PluginRequest): Promise<void> {
    permission()
    if ((await window.Notification.requestPermission()) !== 'granted') throw new Error(DENIED)
    const { pushManager } = await this.worker()
    const { keys, resubscribe } = asRecord(request.params.options)
    if (!isRecord(keys) || typeof keys.publicKey !== 'string' || !keys.privateKey) {
      request.setResult()
      return
    }
    const known = await pushManager.getSubscription()
    if (known && resubscribe && !(await known.unsubscribe())) throw new Error(NOT_SUBSCRIBED)
    const token =
      known && !resubscribe
        ? known
        : await pushManager.subscribe({ userVisibleOnly: true, applicationServerKey: keys.publicKey })
    request.setResult({ token: token.toJSON(), keys })
  }

  private worker(): Promise<ServiceWorkerRegistration> {
    if (!('serviceWorker' in navigator)) throw new Error(NO_WORKERS)
    this.registration ??= start()
    return this.registration
  }
}

async function start(): Promise<ServiceWorkerRegistration> {
  const registration = await navigator.serviceWorker.register(WORKER)
  const starting = registration.installing ?? registration.waiting
  if (registration.active || !starting) return registration
  return new Promise((resolve) => {
    starting.addEventListener('statechange', () => starting.state === 'activated' && resolve(registration))
  })
}

function permission(): NotificationPermission {
  if (!('Notification' in window)) throw new Error(UNKNOWN)
  return window.Notification.permission
}
