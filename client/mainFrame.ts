// The centre of a renderer. Commands arrive here and events leave. It also has everything that the whole page shares.

import type { ClientCommand, ClientEvent } from '../common/protocol'
import type { RequirementList } from '../common/screens'
import { baseCommands } from './commands/appCommands'
import type { AppCommand } from './commands/appCommands'
import type { Client } from './client'
import { ClickPrevention } from './input/clickPrevention'
import { CommandLoop } from './commands/commandLoop'
import type { ElementDescription, ViewDescription } from './element/description'
import { loadCss, loadScript } from './loading/fileLoaders'
import { Gestures } from './input/gestures'
import type { GestureManager } from './input/gestures'
import { HeaderList } from './browser/headerList'
import { loggedContent } from './commands/masking'
import type { ClientDevice } from './ports'
import { requirementsOf } from './loading/requirementLists'
import { Requirements } from './loading/requirements'
import { SeenTaps } from './input/seenTaps'
import type { FeedbackState } from './session/feedback'
import { StartUp } from './session/startUp'
import { sendTermination, terminate } from './session/termination'
import type { Tooltip } from './tooltip'
import type { View } from './view'

/** The last scroll anywhere in the app. */
export interface ScrollRecord {
  srcElement: Node
  timeStamp: number
}

/** The last touch. `edge`: the edge of the screen where it has begun, if any. */
export interface TouchRecord extends ScrollRecord {
  edge?: 'left' | 'right'
}

export class MainFrame {
  /** Open screens and popups, in the order in which they opened. */
  views: View[] = []
  readonly device: ClientDevice
  readonly head = new HeaderList()
  readonly requirements: Requirements
  readonly loop: CommandLoop
  readonly clicks = new ClickPrevention()
  readonly taps: SeenTaps
  readonly gestures: Gestures
  readonly tooltips = new Set<Tooltip>()
  /** Commands without an element, by name. A widget set can replace "alert" and the like by its own popups. */
  readonly commands = new Map<string, AppCommand>(baseCommands)
  /** Windows opened under a name. */
  readonly windows = new Map<string, Window>()
  /** Nodes that were added to the document, oldest first. */
  readonly addedObjects: ChildNode[] = []
  /** The end of the head at the start. Required style sheets are added after it. */
  readonly lastHeadObject: ChildNode
  mystyle: HTMLStyleElement | undefined
  /** The theme's options. Undefined before the first style has come. */
  theme: Record<string, unknown> | undefined
  /** The session's id, where the application side runs elsewhere. */
  sid: string | undefined
  appStarted = false
  lastScrollEvent: ScrollRecord | undefined
  lastTouchEvent: TouchRecord | undefined
  lastClickTime = 0
  /** Set by the development preview while its feedback form is on. */
  feedbackEnabled = false
  readonly feedback: FeedbackState = { settings: {} }
  /** What the page still says when its user leaves it. The session hears it before it ends. */
  readonly lastWords = new Set<() => void>()
  /** Handles a swipe from a side of the screen. The widget that turns the pages sets it. */
  edgeGesture: ((side: 'left' | 'right') => void) | undefined
  private readonly startUp: StartUp

  constructor(readonly client: Client) {
    this.lastHeadObject = document.head.lastChild ?? document.head.appendChild(document.createComment(''))
    this.loop = new CommandLoop(client)
    this.requirements = new Requirements(client, () => this.loop.runSlice())
    this.gestures = new Gestures(client)
    this.taps = new SeenTaps(client)
    this.startUp = new StartUp(client)
    this.device = client.options.createDevice(client)
    client.eleMap.set(this.device.id, this.device)
    client.eleMap.set(this.head.id, this.head)
  }

  start(): void {
    this.startUp.start()
  }

  startWithCookies(cookies: unknown): void {
    this.startUp.startWithCookies(cookies)
  }

  /** Tells the shell when all commands of the first screens have run. */
  sendAppStart(): void {
    this.startUp.watch()
  }

  processRequest(commands: readonly ClientCommand[]): void {
    this.loop.add(commands)
  }

  sendEvents(events: ClientEvent[]): void {
    const { client } = this
    if (this.startUp.takesAnswer(events)) return
    if (client.logcmd) for (const event of events) console.log('<--', event.id, loggedContent(client, event))
    if (client.proxy) client.proxy.send(this, events)
    else console.warn('no proxy set')
  }

  runAppCommand(name: string, content: unknown): void {
    const command = this.commands.get(name)
    if (!command) throw new Error(`There is no command ${name}`)
    command(this, content)
  }

  /** Asks for the tickets of all testers. The answer goes to the development page around the app. */
  feedbackRequest(): void {
    this.sendEvents([{ id: 'feedbackCommand', content: { op: 'list', filter: '' } }])
  }

  /** Answers a command that waits for a result. Without an id nobody waits. */
  sendAnswer(cbId: unknown, answer: { res?: unknown; err?: unknown }): void {
    if (cbId) this.sendEvents([{ id: 'popupBoxReturn', content: { ...answer, cbId } }])
  }

  /** True when the caller can go on. False while files are loading; the command then runs again. */
  loadRequirements(list: RequirementList | undefined): boolean {
    return this.requirements.load(list)
  }

  /** The same for everything that a description and its children need. */
  loadRequirementsOf(description: ElementDescription | ViewDescription): boolean {
    return this.requirements.load(requirementsOf(description, this.client.widgets))
  }

  loadScript(url: string): Promise<void> {
    return loadScript(this.client, url)
  }

  loadCss(url: string): Promise<void> {
    return loadCss(this.client, url)
  }

  /** Removes everything that was loaded. Needed when an app leaves a page that it shares. */
  removeAddedObjects(): void {
    for (const node of this.addedObjects.splice(0)) node.remove()
  }

  /** A view has closed. Forgets everything that still refers to it. */
  forgetView(view: View): void {
    this.views = this.views.filter((open) => open !== view)
    if (!this.lastScrollEvent?.srcElement.isConnected) this.lastScrollEvent = undefined
    if (!this.lastTouchEvent?.srcElement.isConnected) this.lastTouchEvent = undefined
  }

  get gesturesEnabled(): boolean {
    return this.gestures.enabled
  }

  getGestureManager(): GestureManager {
    return this.gestures.manager
  }

  preventClick(duration?: number): void {
    this.clicks.prevent(duration)
  }

  isClickPrevented(margin?: number): boolean {
    return this.clicks.isPrevented(margin)
  }

  registerPreventListener(id: string, listener: () => void): void {
    this.clicks.register(id, listener)
  }

  unregisterPreventListener(id: string): void {
    this.clicks.unregister(id)
  }

  isEditing(): boolean {
    return this.client.editor?.isEditing() ?? false
  }

  isPlanning(): boolean {
    return this.client.editor?.isPlanning() ?? false
  }

  terminate(skipClose?: boolean): void {
    terminate(this, skipClose)
  }

  /** The page calls it when it goes away. */
  onTerminate(): void {
    sendTermination(this)
  }
}
