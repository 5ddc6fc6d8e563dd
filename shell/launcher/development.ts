// Connects the launcher to a development server, which then shows its app on this phone.

import { Device } from '@capacitor/device'
import type { Socket } from 'socket.io-client'
import { plainText } from '../../common/texts'
import { isRecord, parseJson } from '../../common/values'
import { inBackground } from './background'
import type { Launcher } from './launcher'
import { field } from './pages'
import { store, stored } from './storage'

/** The app of the server. */
const APP = 'ideapp'
/** Session storage: the page is loaded again, and shall connect as before. */
const RECONNECT = 'reconnect'
/**
 * Milliseconds that start() waits after a reload before it connects again.
 */
const RECONNECT_DELAY = 200
/**
 * Attempts for a first connection. After the last one socket.io reports reconnect_failed, and the
 * form comes back.
 */
const ATTEMPTS = 5
/**
 * Keys in the launcher's storage, with the ids of the inputs whose values they keep.
 */
const FIELDS = { server: 'connect-server', user: 'connect-username', device: 'connect-devicename' } as const
/**
 * An iPad matches by itself, Android only when no "mobile" follows it: "Android 14; Mobile" makes
 * a smartphone, "Android 14" alone a tablet.
 */
const TABLET = /ipad|(android|crosswalk)(?!.*mobile)/i

export class Development {
  private socket: Socket | undefined
  /** A session that a QR code has named. */
  private session: string | undefined

  constructor(private readonly launcher: Launcher) {}

  fillForm(): void {
    // A stored value wins; without one the input keeps what it has.
    for (const [key, id] of Object.entries(FIELDS))
      field(id).value = stored(key as keyof typeof FIELDS) ?? field(id).value
  }

  /** Connects to what the form says. */
  async open(): Promise<void> {
    const { pages, controls, configuration } = this.launcher
    const isRight = controls.check([
      [FIELDS.server, 'err_empty_server'],
      [FIELDS.user, 'err_empty_username'],
      [FIELDS.device, 'err_empty_devicename'],
    ])
    if (!isRight) return
    // The old socket has to go first, or its later events would still act on the page and the app
    // of the new connection.
    this.disconnect()
    const server = serverAddress(field(FIELDS.server).value, configuration.developmentDomain)
    field(FIELDS.server).value = server
    const [userName, deviceName] = [field(FIELDS.user).value, field(FIELDS.device).value]
    // Server and user of a QR session aren't stored, so those stored earlier stay for the next
    // time.
    if (!this.session) {
      store('server', server)
      store('user', userName)
    }
    store('device', deviceName)

    pages.show('connection')
    pages.write('wait-msg', this.launcher.text('connect_msg'))
    const [{ io }, { identifier }] = await Promise.all([import('socket.io-client'), Device.getId()])
    const address = withPort(server)
    // forceNew gives each connection its own manager. The reconnect_failed listener below hangs on
    // that manager, and off() on the socket doesn't remove it.
    const socket = io(address, { forceNew: true, transports: ['websocket'], reconnectionAttempts: ATTEMPTS })
    this.socket = socket
    const deviceType = TABLET.test(navigator.userAgent) ? 'tablet' : 'smartphone'
    const data = { userName, deviceName, deviceUuid: identifier, deviceType, sid: this.session }
    // socket.io holds this back until the connection is up, so it needn't wait for the connect
    // event.
    socket.emit('deviceMessage', { type: 'handShake', data })

    const wait = (): void => pages.waitForPreview()
    socket.on('connect', wait)
    socket.on('startApp', (path: unknown) => {
      pages.write('wait-msg', this.launcher.text('start_msg'))
      this.startApp(address + String(path))
    })
    socket.on('stopApp', () => {
      wait()
      this.launcher.apps.get(APP)?.stop()
    })
    // A connection lost after it was up isn't resumed: close() disconnects the socket, which also
    // ends its reconnecting.
    socket.on('disconnect', () => this.close())
    socket.on('connect_error', ({ message }) => {
      // Whom the server refuses doesn't ask again.
      if (!socket.active) this.fail(message)
    })
    socket.on('orvaError', (error: unknown) => this.fail(isRecord(error) ? error.msg : error))
    socket.io.on('reconnect_failed', () => this.close())
  }

  close(): void {
    if (!this.socket) return
    this.disconnect()
    this.launcher.pages.show('connect')
  }

  /** Takes server and user from a QR code. */
  async scan(): Promise<void> {
    const found = await this.launcher.plugins.ask('barcodeScanner', 'scan')
    const text = isRecord(found) ? found.text : found
    const code = typeof text === 'string' ? parseJson(text) : undefined
    if (!isRecord(code)) return
    field(FIELDS.user).value = plainText(code.userName ?? '')
    field(FIELDS.server).value = plainText(code.server ?? '')
    // Has to be set before open(), which sends it and then leaves server and user unstored.
    if (code.sid) this.session = plainText(code.sid)
    await this.open()
  }

  /** The launcher's page is loaded again because this app has ended. */
  keepFor(ended: string): void {
    if (ended === APP) sessionStorage.setItem(RECONNECT, 'true')
  }

  get reconnects(): boolean {
    return sessionStorage.getItem(RECONNECT) !== null
  }

  /** Goes on after the page has been loaded again. */
  async start(): Promise<void> {
    if (this.launcher.plugins.has('Device')) {
      const { name, model } = await Device.getInfo()
      field(FIELDS.device).value ||= name ?? model
    }
    if (!this.reconnects) return
    await new Promise((resolve) => setTimeout(resolve, RECONNECT_DELAY))
    // Removed before connecting, so that a later reload connects again only if keepFor() has asked
    // for it anew.
    sessionStorage.removeItem(RECONNECT)
    this.launcher.pages.show('connect')
    await this.open()
  }

  private startApp(url: string): void {
    const mode = url.includes('mode=offline') ? 'offline' : 'online'
    this.launcher.apps.change([{ name: APP, url, ide: true, online: true, inplace: 'ios', mode }])
    inBackground(this.launcher.apps.get(APP)!.start())
  }

  private disconnect(): void {
    const { socket } = this
    // Cleared and silenced first, because disconnect() fires the disconnect event at once, and its
    // handler would come back here through close().
    this.socket = undefined
    socket?.off()
    socket?.disconnect()
    if (socket) this.launcher.apps.get(APP)?.stop()
  }

  private fail(text: unknown): void {
    // The order matters: close() shows the connect page, which clears old errors and, unlike the
    // connection page, has a place for a new one.
    this.close()
    this.launcher.pages.showError('', String(text))
  }
}

/** "25" is a machine of the own network, and a bare name one of the development cloud. */
export function serverAddress(typed: string, domain = ''): string {
  let server = typed
  const isNumber = /^\d/.test(server)
  if (!isNumber && server.split('.').length < 3 && domain && !/^https?:/.test(server)) server += `.${domain}`
  // open() writes the result back into the input, so a complete address has to pass unchanged the
  // next time.
  if (server.startsWith('http')) return server
  if (!isNumber) return `https://${server}`
  return `http://${server.includes('.') ? '' : '192.168.1.'}${server}:8081`
}

function withPort(server: string): string {
  if (server.split(':').length > 2) return server
  return server + (server.startsWith('https') ? ':443' : ':80')
}
