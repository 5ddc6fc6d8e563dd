// The development page. It shows the app on a simulated device and hears its messages. The tools stand in the panel beside it.

import type { ApplicationChannel } from '../ports'
import { appAddress, getURLParam } from './address'
import { AppFrame } from './appFrame'
import { Course } from './course'
import type { CourseParameters } from './course'
import { DeviceHandler } from './devices'
import { Panel } from './panel/panel'
import type { Tool } from './panel/panel'
import { replay } from './recorder/replay'
import type { ReplayOptions } from './recorder/replay'
import { TestedSession } from './recorder/testedSession'
import type { Progress, Walk } from './recorder/walk'
import { repeatAnswers } from './repeatedAnswers'
import { Toasts } from './toasts'

/** A message of the app: a record with a type, or "type:value", which is given as { type, value }. */
export interface AppMessage {
  readonly type: string
  readonly [field: string]: unknown
}

const PAGE_WIDGET = 'ion-page'

export class Preview {
  readonly frame = new AppFrame(document.querySelector<HTMLIFrameElement>('#simulator-iframe')!)
  readonly devices = new DeviceHandler(this.frame)
  readonly toasts = new Toasts()
  readonly panel = new Panel(this)
  /** The app's session, as a test sees it. */
  readonly session: TestedSession
  private readonly course = new Course()
  private readonly handlers = new Map<string, ((message: AppMessage) => void)[]>()

  constructor() {
    this.session = new TestedSession(this)
  }

  /** Shows the app. */
  open(tools: readonly Tool[]): void {
    document.body.classList.toggle('darkmode', getURLParam('previewDark') === 'true')
    window.addEventListener('message', (event) => this.receiveMessage(event))
    this.on('changedevice', ({ value }) => {
      if (typeof value === 'string' && !value.includes(':')) this.devices.takeFromApp(value)
    })
    this.on('getSelectedDevice', () => this.devices.sendDeviceToApp())
    this.on('blockui', () => this.devices.disable())
    this.on('exception', (message) => this.toasts.notifyError(textOf(message)))
    this.on('warning', (message) => this.toasts.notifyError(textOf(message), true))
    this.on('verifyOK', () => this.course.verify('ok'))
    this.on('verifyKO', ({ txt }) => this.course.verify('ko', typeof txt === 'string' ? txt : ''))
    this.devices.start(getURLParam('device'))
    this.chooseTheme()
    repeatAnswers(this.frame)
    for (const tool of tools) this.panel.add(tool)
    this.frame.node.src = appAddress()
  }

  /** Calls the handler for each message of this type that comes from the app. */
  on(type: string, handler: (message: AppMessage) => void): void {
    this.handlers.set(type, [...(this.handlers.get(type) ?? []), handler])
  }

  /** Another environment around this page handles the events of the app, and gets its window under the name. */
  setProxy(proxy: ApplicationChannel & Record<string, unknown>, name: string): void {
    this.frame.whenOpen((client) => {
      client.setProxy(proxy)
      Reflect.set(proxy, name, this.frame.window)
    })
  }

  /** Makes a recorded walk again, from where the app is now. */
  replay(walk: Walk, options?: ReplayOptions): Promise<Progress> {
    return replay(this.frame, this.session, walk, options)
  }

  startCoursePreview(parameters: CourseParameters): void {
    this.course.start(parameters)
  }

  /** `dark`: "true" or "false". */
  setUITheme(dark: string): void {
    this.frame.client?.mainFrame.runAppCommand('updateTheme', { theme: { darkMode: dark } })
    for (const [name, value] of [
      ['light', 'false'],
      ['dark', 'true'],
    ])
      document.getElementById(`device-theme-${name}`)!.classList.toggle('selected', dark === value)
  }

  /** The choice holds when the app is loaded again. */
  private chooseTheme(): void {
    let chosen = getURLParam('forceuitheme')
    const choose = (dark: string) => () => this.setUITheme((chosen = dark))
    document.getElementById('device-theme-light')!.addEventListener('click', choose('false'))
    document.getElementById('device-theme-dark')!.addEventListener('click', choose('true'))
    this.frame.whenStarted(() => {
      if (this.frame.window.document.querySelector(PAGE_WIDGET))
        document.getElementById('preview-theme-select')!.style.display = ''
      if (chosen) this.setUITheme(chosen)
    })
  }

  private receiveMessage({ source, origin, data }: MessageEvent<unknown>): void {
    if (source !== this.frame.window || origin !== location.origin || !data) return
    const message = typeof data === 'string' ? readText(data) : (data as AppMessage)
    for (const handle of this.handlers.get(message.type) ?? []) handle(message)
  }
}

function readText(text: string): AppMessage {
  const [type = '', ...values] = text.split(':')
  return { type, value: values.join(':') }
}

function textOf({ cnt }: AppMessage): string {
  const { txt } = (cnt ?? {}) as { txt?: unknown }
  return typeof txt === 'string' ? txt : ''
}
