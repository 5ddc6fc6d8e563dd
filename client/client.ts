// One renderer. Everything that it has hangs on its `Client`, which is passed to all code that needs it. Two renderers
// can live in one page, each below its own root node.

import type { ClientObject } from './commands/clientObject'
import { ComingWidget } from './element/comingWidget'
import { MainFrame } from './mainFrame'
import type { ApplicationChannel, ClientDevice, SharedCall, ViewEditor } from './ports'
import { attachWindowEvents } from './input/windowEvents'
import { WidgetRegistry } from './widgetRegistry'
import type { WidgetSet } from './widgetRegistry'

export interface ClientOptions {
  /** True when the application side runs in this page, behind the in-page proxy. */
  offline: boolean
  createDevice: (client: Client) => ClientDevice
  /** The widgets that are there from the start. A later set may replace widgets of an earlier one. */
  widgetSets?: readonly WidgetSet[]
  /** The node that shows the app; by default the one with the id "app-ui". */
  root?: HTMLElement
  /** Finds the session's server and opens the socket. Only for a page whose application side runs elsewhere. */
  connect?: (client: Client) => void
  /** Name of the app; by default the first segment of the page's path. */
  resourceName?: string
  /** Origin of the socket and of an app hosted in place; by default the page's own. */
  resourceOrigin?: string
  /** The base address of an app that is shown inside another one's page. Relative addresses begin with it. */
  resourceHome?: string
  /** Read instead of the page's own query. */
  resourceQuery?: string
  /** How long a required file may take, in ms, before it counts as failed. */
  requirementTimeout?: number
}

const REQUIREMENT_TIMEOUT = 20_000

export class Client {
  readonly widgets = new WidgetRegistry(ComingWidget)
  /** Elements, views and the other objects that commands address, by id. */
  readonly eleMap = new Map<string, ClientObject>()
  readonly root: HTMLElement
  readonly resourceName: string
  readonly resourceOrigin: string
  readonly resourceHome: string | undefined
  readonly resourceQuery: string
  readonly requirementTimeout: number
  mainFrame!: MainFrame
  /** The renderer's id. Its user's changes carry it as `clid`, so that it recognises them when they come back. */
  id = ''
  proxy: ApplicationChannel | null = null
  exitUrl = ''
  terminating = false
  /** Name of the widget class that frames popup views; a widget set may put its own here. */
  dialogClass = 'Dialog'

  /** The user's role in a session with several people. Missing when he is alone. */
  clientType: 'owner' | 'guest' | undefined
  /** A guest's rights: "ro" may only look. */
  clientRole: string | undefined
  /** Name of the physical device that takes part in the session, or the empty text. */
  phDeviceConnected = ''
  sharedCall: SharedCall | undefined

  editor: ViewEditor | undefined
  /** Debug switch: writes each command and event to the console. */
  logcmd = false

  constructor(readonly options: ClientOptions) {
    this.root = options.root ?? document.getElementById('app-ui')!
    this.resourceName = options.resourceName ?? firstPathSegment()
    this.resourceOrigin = options.resourceOrigin ?? location.origin
    this.resourceHome = options.resourceHome
    this.resourceQuery = options.resourceQuery ?? location.search.slice(1)
    this.requirementTimeout = options.requirementTimeout ?? REQUIREMENT_TIMEOUT
  }

  /** Builds the main frame and starts, over the channel already set or the one that `connect` opens. */
  createApp(): void {
    this.mainFrame = new MainFrame(this)
    for (const install of this.options.widgetSets ?? []) install(this)
    attachWindowEvents(this.mainFrame)
    this.id = Math.random().toFixed(6).slice(2)
    if (!this.proxy) this.options.connect?.(this)
    if (this.proxy) this.mainFrame.start()
  }

  setProxy(channel: ApplicationChannel | null): void {
    this.proxy = channel
  }

  isOffline(): boolean {
    return this.options.offline
  }

  /**
   * Outside scripts call this when they are ready, if their address asks for it. They may call it without its object.
   */
  readonly callback = (): void => this.mainFrame.requirements.onCallback()
}

function firstPathSegment(): string {
  return location.pathname.split('/')[1] ?? ''
}
