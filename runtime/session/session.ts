// The application side of one running app for one user. It owns all that lives as long as the app runs: elements and
// screens, theme and style, the commands on their way out, waiting questions, cookies, the device and the channel to
// the cloud.
//
// An app derives its own session and registers it as "Session"; the optional `on…` members are its hooks. They may be
// async. The constructor only records; `createSession` of the application then runs `build`.

import { msgTypeMap } from '../../common/hostProtocol'
import type { TerminateOptions } from '../../common/hostProtocol'
import type { CallbackAnswer, ClientCommand, CookieMap, HostRequest } from '../../common/protocol'
import type { PopupAnswer, PopupOptions } from '../../common/popups'
import type { ClientSettings, RequirementList } from '../../common/screens'
import { nextTurn } from '../../common/turns'
import { isNull } from '../../common/values'
import type { Application } from '../application/application'
import { Device } from '../device/device'
import { createTheme, STYLE_MAP } from '../device/theme'
import { FS } from '../fs/fs'
import type { File } from '../fs/file'
import type { Analytics } from '../analytics/reports'
import type { TraceStore } from '../trace/items'
import { SessionTrace } from '../trace/trace'
import type { Trace } from '../trace/trace'
import { createView } from '../view/createView'
import type { ElementDescription, OpenOptions } from '../view/description'
import { translateScreens } from '../view/designTexts'
import { ElementChanges } from '../view/elementChanges'
import type { RemElem } from '../view/remElem'
import type { AccessRules } from '../view/session'
import type { TreeNode } from '../view/treeNode'
import { View } from '../view/view'
import type { ViewClass } from '../view/view'
import { sendResponse } from './answers'
import type { AppRequest, ResponseBody } from './answers'
import { Calls } from './calls'
import { CommandQueue } from './commandQueue'
import { DocumentNews } from '../view/documentNews'
import type { FailureOptions } from '../errors/exceptions'
import { Feedback } from './feedback'
import { connectionUrl, Guests } from './guests'
import { HeaderList } from './headerList'
import { Locale } from '../values/locale'
import type { Channel, RendererProxy } from './neighbours'
import { setParameter, showLive } from './parameters'
import { confirm, messageText, prompt, Questions } from './questions'
import { customizeStyle, findStylePropValue, sendStyle, updateTheme } from './sessionStyle'
import type { StylePayload } from './sessionStyle'
import { inBackground } from '../errors/inBackground'
import { SessionTimeout, terminate } from './termination'
import type { Visitor } from './visitor'

type WholeSession = Session

declare module '../view/session' {
  interface Session extends WholeSession {}
}

export interface CookieOptions {
  /** Lifetime in days; zero or less removes the cookie. */
  exdays?: number
  path?: string
  secure?: boolean
  samesite?: string
  /** The browser keeps it and sends it with its requests, also where a shell or the page's storage keeps the others. */
  isSent?: boolean
}

export class Session {
  /** Elements, screens, data maps, timers and device plugins by their ids. */
  readonly eleMap = new Map<string, object>()
  /** The last fields that have gone with their row. What somebody has typed there may still be on its way. */
  readonly leftFields = new Map<string, RemElem>()
  /** Open screens in the order in which they opened. */
  views: View[] = []
  /** Colours and options of the app's look. From `onStart` on the page has them, and only `updateTheme` changes it. */
  readonly theme: Record<string, unknown> = createTheme()
  /** Style properties whose names depend on the device, with their alternatives. */
  readonly style = new Map(STYLE_MAP)
  /** The instances of screens and databases that are shared by name. */
  readonly defaultInstance = new Map<string, object>()
  /** Endpoints of web services by their addresses. */
  readonly webApiEndpoints = new Map<string, object>()
  readonly queue = new CommandQueue(this)
  readonly elementChanges = new ElementChanges(this)
  readonly questions = new Questions(this)
  readonly guests = new Guests(this)
  readonly calls = new Calls(this)
  readonly locale = new Locale()
  readonly device = new Device(this)
  readonly dttobj: Trace = new SessionTrace(this)
  readonly head = new HeaderList(this)
  /** What testers say of the app. */
  readonly feedback = new Feedback(this)
  /** The channel to the cloud, or on the cloud to a phone. */
  readonly sync: Channel | null
  /** Parts of the runtime that may be missing. */
  analytics: Analytics | null = null
  /** What screens hide or change for some users. */
  acs: AccessRules | null = null
  /** The cookies as the renderer sends them. The page or the native shell keeps them. */
  cookies: CookieMap = {}
  /** On the cloud: whom the session serves. Empty for a stranger. */
  visitor: Visitor = {}
  /** The session loads and saves documents on the cloud, and calls their methods there. */
  asksCloud = false
  /** The renderer in the same page; nothing on the cloud. */
  proxy: RendererProxy | null = null
  /** The client whose message is being handled. */
  cid: string | undefined
  /** True once a renderer has started. It stays false in a session that only answers an HTTP request. */
  runningSession = false
  /** The session does work of the cloud itself and shows nothing to anybody. */
  isSS = false
  /** The session was opened for an HTTP request, or has answered one. */
  answersRequests = false
  /** A program asks for documents over the web API. */
  isWebApi = false
  /** The renderer has the current style. */
  styleDefined = false
  terminating = false
  /** A test of the development page records the session, or tries it again. */
  testAuto = false

  private counter = 0
  private language: string | undefined
  private displayName = ''
  private callSettings: unknown
  private fileSystem: FS | undefined
  private readonly documentNews = new DocumentNews(this)
  private readonly timeout = new SessionTimeout(this)

  /** Changes the theme, and sets handlers for the device and the channel. */
  initSession?(): void
  /** The app's look; without it the renderer's own applies. */
  stylePayload?(): StylePayload
  /**
   * Opens the first screen. Only a session on the cloud has a `request`. In a phone's page `eval('location.search')` gives what
   * its address says, such as the table whose QR code somebody has read.
   */
  onStart?(request?: HostRequest): unknown
  onPause?(event: unknown): unknown
  onResume?(event: unknown): unknown
  /** May refuse the session's end by answering false, unless the end is forced. */
  onTerminate?(): unknown
  /**
   * One more renderer joins; the app may change what it is allowed. By itself it can't change any field, and a call begins,
   * which asks for cameras and microphones. All guests leave when its owner loads the page again. Empty streams make no
   * call.
   */
  onConnectingClient?(settings: ClientSettings): void
  /** The user went back in the browser's history to this state. */
  onHistoryPop?(state: unknown): unknown
  /**
   * A request from outside the app: parameters from the native shell, an HTTP request on the cloud, or a message of another
   * page, which is the `body`.
   */
  onCommand?(request: AppRequest): unknown
  /**
   * A handler of this session has failed at once. What fails after a wait reaches the `uncaughtExceptionHandler` of the
   * application.
   */
  onError?(options: FailureOptions): unknown
  onParameterChange?(name: string, oldValue: string | undefined, newValue: string): unknown
  // What a recorder of tests says.
  saveTaggingData?(tags: unknown): unknown
  saveTestAuto?(description: unknown): unknown
  initTestAuto?(): unknown
  playTestAuto?(content: unknown): unknown
  stepForwardTestAuto?(): unknown

  constructor(
    readonly application: Application,
    readonly id: string,
  ) {
    this.sync = application.createSync?.(this) ?? null
  }

  build(): void {
    this.initSession?.()
  }

  /** The renderer's page has a new size: every open screen hears of it. */
  onResize(event: unknown): unknown {
    for (const view of this.views) inBackground(this, () => view.onResize?.(event))
    return undefined
  }

  // --- Elements and screens ---

  /** The next element id. */
  generateCounter(): string {
    return (this.counter++).toString(36)
  }

  /** Opens a new screen. `Shell.of(session)` doesn't find it, and opens a second one: `Shell.show(session)` opens the only one. */
  show<V extends View>(viewClass: ViewClass<V>, options?: OpenOptions): V {
    this.defineStyle()
    const view = createView(viewClass, this, undefined, options)
    this.analytics?.logPage(view)
    view.show(options)
    return view
  }

  /** A screen to place in another. `definition` is its class name, or what the design around it says. */
  createView(definition: ElementDescription | string, options?: OpenOptions): View {
    const description = typeof definition === 'string' ? { class: definition } : definition
    const viewClass = this.application.classes.find(description.class ?? '', View)
    if (!viewClass) throw new Error(`There is no screen ${description.class}`)
    return createView(viewClass, this, typeof definition === 'string' ? undefined : description, options)
  }

  /** The one instance of a screen or database class, opened or made on the first call. */
  getDefaultInstance(name: string, options?: OpenOptions): object | undefined {
    const known = this.defaultInstance.get(name)
    if (known) return known
    const { classes } = this.application
    const viewClass = classes.find(name, View)
    const otherClass = classes.get(name) as (new (session: Session) => object) | undefined
    const instance = viewClass ? this.show(viewClass, options) : otherClass && new otherClass(this)
    // A screen may close itself while it loads. The next call then opens a new one.
    const isClosed = instance instanceof View && !this.eleMap.has(instance.id)
    if (instance && !isClosed) this.defaultInstance.set(name, instance)
    return instance
  }

  getElementsByPid(pid: string): TreeNode[] {
    const found: TreeNode[] = []
    for (const view of this.views) view.getElementsByPid(pid, found)
    return found
  }

  /** Tells the session's own documents and the open screens that a document has changed. */
  handleDocUpdate(document: object): void {
    this.documentNews.spread(document)
  }

  /** False when the object has already heard of the current change. */
  checkDocUpdateLoop(object: object): boolean {
    return this.documentNews.isNew(object)
  }

  // --- What goes to the renderer ---

  /** Method calls leave after the plain commands of the same turn. */
  sendCommands(commands: readonly ClientCommand[], isMethod = false): void {
    this.queue.add(commands, isMethod)
  }

  /** For what the guests of a shared session must not get. */
  sendToOwner(commands: readonly ClientCommand[]): void {
    this.queue.forOwner(() => this.sendCommands(commands))
  }

  /** The mobile widgets give it the title "alert". `popup` lets the app choose one. */
  alert(text: unknown): void {
    const message = messageText(text)
    if (this.device.isInsideShell()) inBackground(this, () => this.device.notification.alert(message))
    else this.sendCommands([{ id: 'alert', cnt: message }])
  }

  confirm(text: unknown): Promise<boolean> {
    return confirm(this, messageText(text))
  }

  /** Asks for a text. When the user cancels, nothing comes back, and from the popups of the mobile widgets an empty text. */
  prompt(text: unknown, suggestion?: unknown): Promise<string | undefined> {
    return prompt(this, messageText(text), isNull(suggestion) ? undefined : messageText(suggestion))
  }

  /** A popup of the widget set; resolves with the value that the user has chosen. */
  popup<const O extends PopupOptions>(options: O): Promise<PopupAnswer<O>> {
    return this.questions.ask('popup', { options })
  }

  /** Runs a script in the page and gives its value. */
  eval(jscode: string): Promise<unknown> {
    return this.questions.ask('eval', { jscode })
  }

  /** False when one of the files could not be loaded. */
  loadResources(resList: RequirementList): Promise<boolean> {
    return this.questions.ask('loadResources', { resList })
  }

  /**
   * Opens an address or a file. `options`: "close", "save", "print", or the features of a new window. `target`: the name of
   * the window or the saved file; for "print", a title and a heading as JSON, `{ documentTitle, header }`. Browsers print PDF files,
   * pictures, texts, and pages of the cloud. Of other pages its `HTMLConverter` makes a PDF.
   */
  async open(address: string | File, target?: string, options?: string): Promise<unknown> {
    const href = typeof address === 'string' ? address : await addressOf(address)
    return this.questions.ask('open', { href, target, options })
  }

  /**
   * The first screen stands, and takes the place of what the page has shown so far. What the user has
   * tapped there has been handled then. Gives whether he has begun anything.
   */
  async endFirstLook(): Promise<boolean> {
    if (!this.device.showsFirstLook) return false
    const isUsed = await this.questions.ask<boolean>('endFirstLook', {})
    this.device.showsFirstLook = false
    return isUsed
  }

  popupBoxReturn(answer: CallbackAnswer): void {
    this.questions.answer(answer)
  }

  setCookie(name: string, value: unknown, options: CookieOptions = {}): void {
    if (options.exdays !== undefined && options.exdays <= 0) delete this.cookies[name]
    else this.cookies[name] = value
    const cookie = { name, value, options }
    if (this.servesPhone && options.isSent) this.sync?.sendToProxy('cookie', cookie)
    else this.sendToOwner([{ id: 'setCookie', cnt: cookie }])
  }

  /** Must be called when the network is back. */
  loadBrokenPictures(): void {
    this.sendCommands([{ id: 'loadBrokenPictures' }])
  }

  /** Loads the page again. What the session has not stored is lost. */
  reloadPage(): void {
    this.sendCommands([{ id: 'reload' }])
  }

  /** Sends a message to another window. Without a name it goes to the window that opened or contains the page. */
  postMessage(msg: unknown, targetWindow?: string, targetOrigin?: string): void {
    this.sendCommands([{ id: 'postMessage', cnt: { msg, targetWindow, targetOrigin } }])
  }

  /** The browser's back button brings the state back to `onHistoryPop`. */
  historyPush(state: { title?: string; url?: string; replace?: boolean; [field: string]: unknown }): void {
    this.sendCommands([{ id: 'historyPush', cnt: { ...state } }])
  }

  /** Hands a value to the test that tries the session. Without a test it goes to the trace. */
  consoleTest(name: string, value: unknown): void {
    if (this.testAuto) this.sendCommands([{ id: 'consoleTest', cnt: { name, value } }])
    else this.dttobj.log({ name, value })
  }

  /** Shows a message of the trace in the development preview around the page. */
  notifyClientError(text: string, isWarning = false): void {
    const type = isWarning ? 'warning' : 'exception'
    this.sendCommands([{ obj: 'preview', id: 'notifyClientError', type, cnt: { txt: text } }])
  }

  // --- Look ---

  /** Sends the app's look unless the renderer has it. */
  defineStyle(): void {
    sendStyle(this)
  }

  updateTheme(entries?: Readonly<Record<string, unknown>>): void {
    updateTheme(this, entries)
  }

  customizeStyle(css: string): string {
    return customizeStyle(this, css)
  }

  findStylePropValue(property: string, shortNames = false): string | undefined {
    return findStylePropValue(this, property, shortNames)
  }

  // --- Several renderers on one session ---

  setClientProperties(settings: ClientSettings, client: 'owner' | 'guest'): void {
    this.sendCommands([{ id: 'setClientProperties', cnt: { settings, client } }])
  }

  get webRTCsettings(): unknown {
    return this.callSettings
  }

  set webRTCsettings(settings: unknown) {
    this.callSettings = settings
    this.sendCommands([{ id: 'setWebRTCProperties', cnt: settings }])
  }

  requestConnectionUrl(): string {
    return connectionUrl(this)
  }

  // --- The session itself ---

  /** Whether the developer sees at his own page what each event causes. On the cloud nobody does. */
  get debugEnabled(): boolean {
    return this.dttobj.enabled
  }

  set debugEnabled(isEnabled: boolean) {
    inBackground(this, () => showLive(this, isEnabled))
  }

  /** Code of the user's language, two letters. */
  get langCode(): string | undefined {
    return this.language
  }

  set langCode(code: string | undefined) {
    this.language = code
    translateScreens(this)
    nextTurn(() => inBackground(this, () => this.acs?.getRules()))
  }

  /** Files, with temporary ones that go when the session ends. */
  get fs(): FS {
    const { fileDriver, resourceOrigin } = this.application
    if (!fileDriver) throw new Error('The application has no file system')
    // A launcher brings the phone's files after the session has begun.
    if (this.fileSystem?.driver !== fileDriver) this.fileSystem = new FS(fileDriver, resourceOrigin)
    return this.fileSystem
  }

  /**
   * The session ends after this time without a message of a renderer, in milliseconds. Without a set value it doesn't.
   */
  get sessionTimeout(): number {
    return this.timeout.duration
  }

  set sessionTimeout(duration: number) {
    this.timeout.duration = duration
  }

  activateSessionTimeout(): void {
    this.timeout.restart()
  }

  /** On the cloud: who its visitor is, for the trace. One without a name is only listed there when something has failed. */
  get sessionName(): string {
    return this.displayName
  }

  set sessionName(name: string) {
    if (name === this.displayName) return
    this.displayName = name
    this.tellHost({ sessionName: name })
  }

  /** A phone, or somebody who is shown the app in a browser, leaves what he records with the session that serves him. */
  get traceStore(): TraceStore | null {
    if (this.runsLocally() || (this.runningSession && !this.isSS)) return this.sync?.trace ?? null
    const { params, traceStore } = this.application
    return params.enableDttTrace === 'true' ? traceStore : null
  }

  /** A child can have the name "value", too, and leads to the whole session. */
  typedTexts(): string[] {
    return [...this.eleMap.values()]
      .map((element) => (element as { value?: unknown }).value)
      .filter((value) => typeof value === 'string')
  }

  /** The part of the id that logs may show. With the whole id anybody could use the session. */
  get logId(): string {
    return this.id.slice(0, 8)
  }

  /** False for a server session and for the cloud's end of a phone's channel. */
  get hasInterface(): boolean {
    return !this.isSS && !this.servesPhone
  }

  /**
   * The session is the cloud's end of a phone's channel. What arrives there is only the phone's claim, and not
   * everything may be answered.
   */
  get servesPhone(): boolean {
    return this.sync?.isServer === true
  }

  /**
   * The session runs on the cloud for somebody who has its screens open in a browser, or who has sent an HTTP request. It
   * has no more rights than his phone would have.
   */
  get servesVisitor(): boolean {
    return (this.runningSession || this.answersRequests) && !this.isSS && !this.runsLocally()
  }

  isServerSession(): boolean {
    return this.isSS
  }

  /** Whether a program asks for documents over the web API, and nobody sees a screen. */
  isWebApiRequest(): boolean {
    return this.isWebApi
  }

  /** Whether the app runs on the phone itself. */
  runsLocally(): boolean {
    return this.application.isOffline()
  }

  getParameter(name: string): string | undefined {
    return this.application.params[name]
  }

  setParameter(name: string, value: string): void {
    setParameter(this, name, value)
  }

  /** Answers the HTTP request that the session is handling. */
  sendResponse(code: number, body: ResponseBody, headers?: Record<string, string>): void {
    sendResponse(this, code, body, headers)
  }

  sleep(milliseconds: number): Promise<void> {
    return new Promise((resolve) => {
      setTimeout(() => {
        this.application.observer.markObservers()
        resolve()
      }, milliseconds)
    })
  }

  /** Ends the app for this user. False when it goes on: `onTerminate` has refused, or the session is ending already. */
  terminate(options?: TerminateOptions): Promise<boolean> {
    return terminate(this, options)
  }

  /** Closes everything that only this session uses. */
  release(): void {
    this.timeout.stop()
    this.questions.dropAll()
    this.application.hostQuestions.sessionEnded(this)
    this.device.release()
    this.dttobj.ended()
    const files = this.fileSystem
    if (files) inBackground(this, () => files.deleteTempFiles())
  }

  /** Tells the host of installed apps about the session. */
  tellHost(cnt: { sessionTimeout?: number; sessionName?: string }): void {
    const { application, id: sid } = this
    if (application.parentType === 'master')
      application.sendToHost({ type: msgTypeMap.sessionParams, sid, cnt })
  }

  getDebugInfo(): object {
    return { _class: 'Session', id: this.logId }
  }
}

async function addressOf(file: File): Promise<string | null> {
  return (await file.fs.driver.addressToOpen?.(file)) ?? file.getPublicUrl()
}
