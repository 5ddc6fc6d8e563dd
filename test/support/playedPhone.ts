// A phone for the launcher: a page of Chromium with the script by which the platform's pages call their phone. This process
// answers the calls. So a test sees what the phone is asked, and can refuse, delay or begin whatever it likes.

import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { extname, join } from 'node:path'
import { devices } from 'playwright-core'
import type { Browser, BrowserContext, Frame, Page } from 'playwright-core'
import { phoneFiles } from './phoneFiles'

/** The operations of one plugin. Whatever they throw is the phone's refusal; `code` of the error goes with it. */
export type PhonePlugin = Readonly<Record<string, (options: never) => unknown>>

export interface PlayedPhone {
  /** The launcher's page. Each start has another one. */
  page: Page
  /** The folder with the phone's files. */
  files: string
  /** What the launcher has asked, in order: "Geolocation.getCurrentPosition" with its options. */
  asked: { call: string; options: unknown }[]
  /** When it gives false, the phone never answers this call. */
  answers: (call: string, options: Record<string, unknown>) => boolean
  /** The frame of an app that runs. */
  app(name?: string): Promise<Frame>
  /** Begins an event of the phone: `fire('App', 'appUrlOpen', { url })`. */
  fire(plugin: string, event: string, data?: object): Promise<void>
  /** Opens the launcher again, as after its end. */
  restart(): Promise<void>
  close(): Promise<void>
}

interface BridgeCall {
  callbackId: string
  pluginId?: string
  methodName: string
  options: Record<string, unknown>
}

const BRIDGE = 'node_modules/@capacitor/android/capacitor/src/main/assets/native-bridge.js'
const TYPES: Readonly<Record<string, string>> = {
  '.css': 'text/css',
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.json': 'application/json',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.wasm': 'application/wasm',
  '.woff2': 'font/woff2',
}
/** What the launcher itself needs. */
const OWN: Readonly<Record<string, PhonePlugin>> = {
  App: { exitApp: () => undefined },
  Device: {
    getId: () => ({ identifier: 'phone-1' }),
    getInfo: () => ({ model: 'Played', operatingSystem: 'android', osVersion: '16', name: 'Played phone' }),
    getBatteryInfo: () => ({ batteryLevel: 0.5, isCharging: false }),
  },
}

/** What the plugins of iPhones or of both systems refuse to do without. */
const REQUIRED: Readonly<Record<string, readonly string[]>> = {
  'AppLauncher.canOpenUrl': ['url'],
  'AppLauncher.openUrl': ['url'],
  'Browser.open': ['url'],
  'CapacitorBarcodeScanner.scanBarcode': [
    'hint',
    'cameraDirection',
    'scanOrientation',
    'scanInstructions',
    'scanButton',
    'scanText',
  ],
  'CapacitorCalendar.createCalendar': ['title'],
  'CapacitorCalendar.createEvent': ['title'],
  'CapacitorCalendar.modifyEvent': ['id'],
  'CapacitorNfc.write': ['records'],
  'ContactRows.replace': ['contactId', 'changes'],
  'ContactRows.texts': ['kind'],
  'Contacts.createContact': ['contact'],
  'FileTransfer.downloadFile': ['url', 'path'],
  'FileTransfer.uploadFile': ['url', 'path'],
  'LocalNotifications.schedule': ['notifications'],
  'Media.createAlbum': ['name'],
  'Media.savePhoto': ['path'],
  'NativeBiometric.getSecureData': ['key'],
  'NativeBiometric.setData': ['key', 'value'],
  'NativeSettings.open': ['optionAndroid', 'optionIOS'],
  'Preferences.get': ['key'],
  'Preferences.set': ['key'],
  'ScreenOrientation.lock': ['orientation'],
}

const REQUIRED_ON_ANDROID: Readonly<Record<string, readonly string[]>> = {
  'CapacitorCalendar.createCalendar': ['accountName', 'ownerAccount'],
  'Media.savePhoto': ['albumIdentifier'],
}

/** `address`: the launcher's page. `plugins`: those of the phone. Any other one is missing there. */
export async function playPhone(
  browser: Browser,
  address: string,
  plugins: Readonly<Record<string, PhonePlugin>> = {},
  system: 'android' | 'ios' = 'android',
): Promise<PlayedPhone> {
  const files = await mkdtemp(join(tmpdir(), 'phone-'))
  const all: Record<string, PhonePlugin> = {
    ...OWN,
    CapacitorHttp: phoneRequests(system),
    Filesystem: phoneFiles(files, system),
    ...plugins,
  }
  const asked: PlayedPhone['asked'] = []
  /** By the event and the call that has begun to listen. */
  const listeners = new Map<string, Map<string, (data: object) => Promise<void>>>()
  // A phone has no workers of browsers.
  const context = await browser.newContext({ ...devices['Pixel 7'], serviceWorkers: 'block' })
  await serveFiles(context, files)
  await context.addInitScript({ content: await bridge(system, new URL(address).origin, all) })

  await context.exposeBinding('callPhone', async ({ page, frame }, json: string) => {
    const { callbackId, pluginId, methodName, options } = JSON.parse(json) as BridgeCall
    // Frames of apps have the script, too, but no phone answers them.
    if (frame !== page.mainFrame() || !pluginId) return
    const answer = (outcome: object): Promise<void> =>
      page.evaluate((told) => (window as unknown as BridgeWindow).Capacitor.fromNative(told), {
        callbackId,
        pluginId,
        methodName,
        ...outcome,
      })
    const event = `${pluginId}.${String(options.eventName)}`
    if (methodName === 'addListener') {
      const told = listeners.get(event) ?? new Map<string, (data: object) => Promise<void>>()
      listeners.set(event, told)
      told.set(callbackId, (data) => answer({ success: true, save: true, data }))
      return
    }
    if (methodName === 'removeListener') {
      listeners.get(event)?.delete(String(options.callbackId))
      return
    }
    const call = `${pluginId}.${methodName}`
    asked.push({ call, options })
    if (!phone.answers(call, options)) return
    try {
      const required = [REQUIRED, system === 'android' ? REQUIRED_ON_ANDROID : {}]
      const missing = required.flatMap((each) => each[call] ?? []).find((name) => options[name] === undefined)
      if (missing) throw new Error(`${call} needs ${missing}`)
      const data = (await all[pluginId]![methodName]!(options as never)) ?? {}
      await answer({ success: true, save: false, data })
    } catch (error) {
      const { message, code } = error as Error & { code?: string }
      await answer({ success: false, save: false, error: { message, code } })
    }
  })

  const phone: PlayedPhone = {
    answers: () => true,
    page: await context.newPage(),
    files,
    asked,
    async app(name = '') {
      const frame = await phone.page.waitForSelector(name ? `#${name}` : 'iframe')
      return (await frame.contentFrame())!
    },
    async fire(plugin, event, data = {}) {
      const told = [...(listeners.get(`${plugin}.${event}`)?.values() ?? [])]
      if (told.length === 0) throw new Error(`Nobody listens to ${event} of ${plugin}`)
      await Promise.all(told.map((tell) => tell(data)))
    },
    async restart() {
      listeners.clear()
      await phone.page.close()
      phone.page = await context.newPage()
      await phone.page.goto(address)
    },
    async close() {
      await context.close()
      await rm(files, { recursive: true })
    },
  }
  await phone.page.goto(address)
  return phone
}

interface HttpOptions {
  url: string
  method?: string
  dataType?: string
  headers?: Record<string, string>
  data?: string
  responseType?: string
}

/** The phone's own requests may go to any site. */
function phoneRequests(system: 'android' | 'ios'): PhonePlugin {
  const ask = (options: HttpOptions): Promise<object> => request(system, options)
  return { get: ask, post: ask, request: ask }
}

async function request(
  system: 'android' | 'ios',
  { url, method, headers, data, dataType, responseType }: HttpOptions,
): Promise<object> {
  // JSON leaves as it is.
  const isFile = dataType === 'file' && !headers?.['content-type']?.includes('application/json')
  const answer = await fetch(url, {
    method: method ?? (data === undefined ? 'GET' : 'POST'),
    headers,
    body: isFile && data ? Buffer.from(data, 'base64') : data,
  })
  const content = Buffer.from(await answer.arrayBuffer())
  const isJson = answer.headers.get('content-type')?.includes('application/json')
  const isBase64 = responseType === 'arraybuffer' && !isJson && (answer.status < 400 || system === 'ios')
  const text = content.toString(isBase64 ? 'base64' : 'utf8')
  return {
    status: answer.status,
    headers: Object.fromEntries(answer.headers),
    url,
    data: isJson ? readJson(system, text) : text,
  }
}

/** What is no JSON comes as it is from Android. An iPhone gives its own words instead. */
function readJson(system: 'android' | 'ios', text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return system === 'ios' ? 'I dati non possono essere letti perché sono mancanti.' : text
  }
}

interface BridgeWindow {
  Capacitor: { fromNative(answer: object): void }
}

/** Like a phone it gives pages their files, but shows none of them as a page. */
async function serveFiles(context: BrowserContext, folder: string): Promise<void> {
  await context.route('**/_capacitor_file_/**', async (route) => {
    const path = decodeURIComponent(new URL(route.request().url()).pathname).split('_capacitor_file_')[1]!
    const isPage = route.request().isNavigationRequest()
    const body = isPage || !path.startsWith(folder) ? undefined : await readFile(path).catch(() => undefined)
    if (!body) return route.fulfill({ status: isPage ? 403 : 404 })
    return route.fulfill({ body, contentType: TYPES[extname(path)] ?? 'application/octet-stream' })
  })
}

/** The platform's script, and what it finds in the window of a phone. */
async function bridge(
  system: 'android' | 'ios',
  origin: string,
  plugins: Readonly<Record<string, PhonePlugin>>,
): Promise<string> {
  const postMessage =
    system === 'ios'
      ? 'webkit = { messageHandlers: { bridge: { postMessage: (call) => callPhone(JSON.stringify(call)) } } }'
      : 'androidBridge = { postMessage: (call) => callPhone(call) }'
  const headers = Object.entries(plugins).map(([name, plugin]) => ({
    name,
    methods: [
      ...Object.keys(plugin).map((method) => ({ name: method, rtype: 'promise' })),
      { name: 'addListener', rtype: 'callback' },
      { name: 'removeListener' },
    ],
  }))
  return `if (window === top) {
    window.${postMessage}
    window.WEBVIEW_SERVER_URL = ${JSON.stringify(origin)}
    window.Capacitor = { DEBUG: false, isLoggingEnabled: false, Plugins: {} }
    window.CapacitorNativeConfig = { cookiesEnabled: false, httpEnabled: false }
    ${await readFile(BRIDGE, 'utf8')}
    window.Capacitor.PluginHeaders = ${JSON.stringify(headers)}
  }`
}
