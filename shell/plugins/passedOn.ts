// Adapters that only pass calls on to a plugin of the phone, as tables. Browsers refuse most of them, and say so. The packages
// of these plugins belong to shell/package.json.

import { Capacitor, registerPlugin } from '@capacitor/core'
import { plainText } from '../../common/texts'
import { inBackground } from '../launcher/background'
import { readDebugMode } from '../launcher/debugMode'
import type { Launcher } from '../launcher/launcher'
import type { Adapter, AdapterOf, Operation, Parameters } from './adapter'

type Result = Readonly<Record<string, unknown>>
type PhonePlugin = Readonly<Record<string, (options?: object) => Promise<Result>>>

interface PassedCall {
  /** The name of the operation in the phone's plugin. */
  to: string
  options?: (parameters: Parameters) => object
  answer?: (result: Result) => unknown
  /** What is answered when the phone refuses. Without it the app gets the phone's error. */
  refused?: unknown
}

export const statusBar = (): AdapterOf<'statusBar'> => {
  const { operations } = passOn('StatusBar', {
    show: { to: 'show' },
    hide: { to: 'hide' },
    setBackgroundColor: { to: 'setBackgroundColor', options: ({ color }) => ({ color }) },
    overlaysWebView: { to: 'setOverlaysWebView', options: ({ status }) => ({ overlay: status === true }) },
  })
  // Android's bar has the colour of the system. On a light one, older phones would only draw its clock in white.
  const isFixed = Capacitor.getPlatform() === 'android'
  return { operations: { ...operations, ...(isFixed && { setBackgroundColor: () => undefined }) } }
}

export const vibration = (): AdapterOf<'vibration'> =>
  passOn('Haptics', {
    vibrate: { to: 'vibrate', options: ({ time }) => ({ duration: Number(time) || 300 }) },
  })

/** Passwords that only the owner's finger or face opens. */
export const touchid = (): AdapterOf<'touchid'> =>
  passOn('NativeBiometric', {
    isAvailable: { to: 'isAvailable', answer: ({ isAvailable }) => isAvailable === true, refused: false },
    save: {
      to: 'setData',
      options: ({ key, password }) => ({ key, value: password, accessControl: 2 }),
      answer: () => true,
    },
    has: { to: 'isDataSaved', options: keyOf, answer: ({ isSaved }) => isSaved === true, refused: false },
    delete: { to: 'deleteData', options: keyOf, answer: () => true, refused: false },
    verify: {
      to: 'getSecureData',
      // iPhones and Android name it otherwise.
      options: ({ key, message }) => ({ key, reason: message, title: message }),
      answer: ({ value }) => value,
    },
  })

/** Settings of the phone that concern the launcher, and values that it keeps there. */
export function preferences(launcher: Launcher): AdapterOf<'preferences'> {
  const values = passOn('Preferences', {
    fetch: { to: 'get', options: keyOf, answer: ({ value }) => value },
    store: { to: 'set', options: ({ key, value }) => ({ key, value: plainText(value) }) },
  })
  const open = (optionAndroid: string): PassedCall => ({
    to: 'open',
    options: () => ({ optionAndroid, optionIOS: 'app' }),
  })
  const pages = passOn('NativeSettings', {
    show: open('application_details'),
    ignoreBatteryOptimizations: open('battery_optimization'),
    displayOptimizationsMenu: open('battery_optimization'),
    // There the user can let the app use as much data as it wants.
    displayDataSaverMenu: open('application_details'),
  })
  const battery = passOn('BatteryOptimization', {
    isIgnoringBatteryOptimizations: {
      to: 'isBatteryOptimizationEnabled',
      answer: ({ enabled }) => enabled === false,
      // Only Android saves it so.
      ...(Capacitor.getPlatform() === 'ios' && { refused: undefined }),
    },
  })
  /** Only Android has such a thing, and no plugin tells it. */
  const isIgnoringDataSaver = (): undefined => {
    if (Capacitor.getPlatform() !== 'ios') throw new Error('The phone doesn’t tell')
  }
  const answered = { ...values.operations, ...pages.operations, ...battery.operations }
  return {
    operations: { ...answered, isIgnoringDataSaver },
    init() {
      if (launcher.system === 'ios')
        inBackground(readDebugMode(launcher, (key) => launcher.plugins.ask('preferences', 'fetch', { key })))
    },
  }
}

/** The phone's own program for text messages opens with the message. */
export const sms = (): AdapterOf<'sms'> => {
  const { operations } = passOn('AppLauncher', {
    send: {
      to: 'openUrl',
      options: ({ number, message }) => {
        const [to, body] = [number, message].map((text) => encodeURIComponent(plainText(text ?? '')))
        return { url: `sms:${to}${Capacitor.getPlatform() === 'ios' ? '&' : '?'}body=${body}` }
      },
      answer: () => 'ok',
    },
  })
  return { operations: { ...operations, hasPermission: () => true } }
}

/** The panel of the card service is gone. Apps have fields of their own for cards, and such calls change nothing. */
export const stripe = (): Adapter => {
  const nothing = (): undefined => undefined
  return { operations: { configure: nothing, handlerOpen: nothing, handlerClose: nothing } }
}

function keyOf({ key }: Parameters): object {
  return { key }
}

/** `name`: the phone's plugin. */
function passOn<Names extends string>(name: string, calls: Record<Names, PassedCall>): Adapter<Names> {
  const plugin = registerPlugin<PhonePlugin>(name)
  const operation =
    ({ to, options, answer, ...call }: PassedCall): Operation =>
    async (parameters) => {
      try {
        const result = await plugin[to]!(options?.(parameters))
        return answer?.(result ?? {})
      } catch (error) {
        if ('refused' in call) return call.refused
        throw error
      }
    }
  const entries = Object.entries<PassedCall>(calls).map(([id, call]) => [id, operation(call)])
  return { operations: Object.fromEntries(entries) as Adapter<Names>['operations'] }
}
