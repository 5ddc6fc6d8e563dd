// Questions to the user, notifications of the phone itself, and push messages.

import { Capacitor, registerPlugin } from '@capacitor/core'
import type { PluginListenerHandle } from '@capacitor/core'
import { LocalNotifications } from '@capacitor/local-notifications'
import type { LocalNotificationSchema } from '@capacitor/local-notifications'
import { stringToBuffer } from '../../common/buffers'
import { beep } from '../../common/device/beep'
import { NO_OPERATION } from '../../common/device/refusals'
import { plainText } from '../../common/texts'
import { asRecord, isRecord } from '../../common/values'
import type { AppMessage } from '../apps/app'
import type { Launcher } from '../launcher/launcher'
import type { AdapterOf } from './adapter'
import type { DeviceCall } from './deviceCall'

interface PushMessage {
  title?: string
  body?: string
  data?: Record<string, unknown>
}

/** Its package belongs to shell/package.json. In a browser `browser/push.ts` takes its place. */
interface PushPlugin {
  requestPermissions(): Promise<{ receive: string }>
  register(): Promise<void>
  addListener(event: string, listener: (content: never) => void): Promise<PluginListenerHandle>
}

interface BadgePlugin {
  get(): Promise<{ count: number }>
  set(options: { count: number }): Promise<unknown>
}

const Badge = registerPlugin<BadgePlugin>('Badge')
const PushNotifications = registerPlugin<PushPlugin>('PushNotifications', {
  web: async () => new (await import('../browser/push')).BrowserPush(),
})

const DENIED = 'User denied permissions for Notifications'
const NO_SERVICE = 'The launcher was built without a push service'
const MOST_IDS = 2 ** 31
const CANCEL = navigator.language.startsWith('it') ? 'Annulla' : 'Cancel'

export function notification({ dialogs, apps, configuration, system }: Launcher): AdapterOf<'notification'> {
  /** An Android app that doesn't know its push service would end when it asks for messages. */
  const { androidPush = true } = (configuration.plugins.Notification ?? {}) as { androidPush?: boolean }
  /** Of the app that has registered last. */
  let registration: Promise<PluginListenerHandle[]> = Promise.resolve([])
  /** Whoever has registered, until the phone has its token. It tells that only once. */
  const waiting: { resolve(token: string): void; reject(error: Error): void }[] = []
  /** What came while no app was running, as when a tap on a notification has started the launcher. */
  let earlier: AppMessage[] = []

  const tellAll = (event: string, shown: LocalNotificationSchema): void => {
    const state = document.hidden ? 'background' : 'foreground'
    const message = { obj: 'device-notification', id: event, content: { ...toApp(shown), state } }
    if (apps.isAnyLoaded()) apps.send(message)
    else earlier.push(message)
  }

  /** Resolves with the token under which the push service knows this phone. */
  const register = async (call: DeviceCall): Promise<string> => {
    if (system === 'android' && !androidPush) throw new Error(NO_SERVICE)
    const tell = (event: string, { title, body, data = {} }: PushMessage, isInUse: boolean): void =>
      call.event(event, { title, message: body, additionalData: { ...data, foreground: isInUse } })
    const listen = async (former: PluginListenerHandle[]): Promise<PluginListenerHandle[]> => {
      await Promise.all(former.map((listener) => listener.remove()))
      return Promise.all([
        PushNotifications.addListener('registration', ({ value }: { value: string }) => {
          for (const each of waiting.splice(0)) each.resolve(value)
        }),
        PushNotifications.addListener('registrationError', ({ error }: { error?: string }) => {
          for (const each of waiting.splice(0)) each.reject(new Error(error || 'error'))
        }),
        PushNotifications.addListener('pushNotificationReceived', (message: PushMessage) =>
          tell('Trigger', message, true),
        ),
        PushNotifications.addListener(
          'pushNotificationActionPerformed',
          ({ notification: message }: { notification: PushMessage }) => tell('Click', message, false),
        ),
      ])
    }
    registration = registration.catch(() => []).then(listen)
    await registration
    if ((await PushNotifications.requestPermissions()).receive !== 'granted') throw new Error(DENIED)
    const token = new Promise<string>((resolve, reject) => waiting.push({ resolve, reject }))
    await PushNotifications.register()
    return (Capacitor.getPlatform() === 'ios' ? 'apn-' : 'gcm-') + (await token)
  }

  const isAllowed = async (): Promise<boolean> =>
    (await LocalNotifications.checkPermissions()).display === 'granted'

  return {
    operations: {
      async alert({ message, title, buttonName }) {
        await dialogs.ask({ ...texts(message, title), buttons: [plainText(buttonName ?? 'OK')] })
        return true
      },
      async confirm({ message, title, buttonLabels }) {
        return (await dialogs.ask({ ...texts(message, title), buttons: labels(buttonLabels) })).button
      },
      async prompt({ message, title, buttonLabels, defaultText }) {
        const question = { ...texts(message, title), buttons: labels(buttonLabels) }
        const { button, text } = await dialogs.ask({ ...question, text: plainText(defaultText ?? '') })
        return { buttonIndex: button, input1: text }
      },
      beep: ({ number }) => beep(Number(number)),

      async schedule({ notification: given }) {
        if ((await LocalNotifications.requestPermissions()).display !== 'granted') throw new Error(DENIED)
        await LocalNotifications.schedule({ notifications: [toPhone(given)] })
      },
      /** A notification with a known id takes the place of the former one. */
      async update({ notification: given }) {
        await LocalNotifications.schedule({ notifications: [toPhone(given)] })
      },
      clear: ({ notification: given }) =>
        LocalNotifications.removeDeliveredNotifications({ notifications: [toPhone(given)] }),
      clearAll: () => LocalNotifications.removeAllDeliveredNotifications(),
      cancel: ({ notification: given }) => LocalNotifications.cancel({ notifications: [toPhone(given)] }),
      cancelAll: async () => {
        const { notifications } = await LocalNotifications.getPending()
        if (notifications.length > 0) await LocalNotifications.cancel({ notifications })
      },
      hasPermission: isAllowed,
      getMaxActions: () => {
        throw new Error(NO_OPERATION)
      },

      register: (_parameters, call) => register(call),
      /** An iPhone's plugin would ask its user at once, and for the number alone: messages would stay unseen. */
      setBadge: async ({ count }) => {
        if (system !== 'ios' || (await isAllowed())) await Badge.set({ count: Number(count) })
      },
      getBadge: async () => (await Badge.get()).count,
    },
    async init() {
      await LocalNotifications.addListener('localNotificationReceived', (shown) =>
        tellAll('onTrigger', shown),
      )
      await LocalNotifications.addListener('localNotificationActionPerformed', (action) =>
        tellAll('onClick', action.notification),
      )
    },
    startApp(app) {
      for (const message of earlier) app.send(message)
      earlier = []
    },
  }
}

function texts(message: unknown, title: unknown): { message: string; title?: string } {
  return {
    message: plainText(message ?? ''),
    ...(title !== undefined && title !== null && { title: plainText(title) }),
  }
}

function labels(given: unknown): string[] {
  return Array.isArray(given) && given.length > 0 ? given.map(plainText) : ['OK', CANCEL]
}

/** Apps say `text`, `at` and `data`, or `body` and `payload` as in browsers, which also take what a click brings: `message`. */
function toPhone(given: unknown): LocalNotificationSchema {
  const { id, title, text, body, message, at, data, payload, trigger, ...others } = asRecord(given)
  const time = at ?? (isRecord(trigger) ? trigger.at : undefined)
  return {
    // Android asks its user for alarms to the minute with a page of its settings. What comes at once needs none.
    isExactNotification: time !== undefined,
    ...others,
    id: numberOf(id),
    title: plainText(title ?? ''),
    body: plainText(text ?? body ?? message ?? ''),
    extra: data ?? payload,
    ...(time !== undefined && { schedule: { at: new Date(time as string | number | Date) } }),
  }
}

/**
 * Phones know a notification by a small whole number, and a second one with the same takes its place. Apps also give the keys of
 * their documents, moments, or nothing.
 */
function numberOf(id: unknown): number {
  if (id === undefined || id === null) return Math.floor(Math.random() * MOST_IDS)
  const number = Number(id)
  if (Number.isInteger(number) && Math.abs(number) < MOST_IDS) return number
  return stringToBuffer(plainText(id)).reduce((sum, byte) => (sum * 31 + byte) % MOST_IDS, 0)
}

function toApp({ body, extra, ...others }: LocalNotificationSchema): object {
  return { ...others, text: body, message: body, data: extra as unknown, payload: extra as unknown }
}
