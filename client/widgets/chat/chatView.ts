// Shows the page of a conversation, and passes on what both sides say. Only that page, from its own server, is heard.

import { plainText } from '../../../common/texts'
import { isRecord } from '../../../common/values'
import { chatWidgets } from '../../../common/widgets/chat'
import { declareCommands, declareProperties, Element, elementCommands } from '../../widget'
import type { PropertySet, PropertyTable } from '../../widget'
import { takenProperties } from '../kit/takenProperties'
import { runOperation } from './elementAccess'
import { Voice } from './voice'

const PAGE = '/chatbotserver?cmd=chatview&addsid'
/**
 * The names come from the shared table, so the commands need no second list here.
 */
const METHODS = Object.keys(chatWidgets.ChatView.methods) as (keyof typeof chatWidgets.ChatView.methods)[]

/** How the page is told of the properties that it shows. */
const LOOKS = {
  title: 'changetitle',
  icon: 'changeicon',
  microphone: 'showmicrophone',
  css: 'changecss',
} as const
/** Events of which only one field matters to the app. */
const FIELDS: ReadonlyMap<string, string> = new Map([
  ['onError', 'error'],
  ['onSessionLoad', 'sessionId'],
  ['onSessionsReceived', 'sessions'],
])

const commands = declareCommands<ChatView>(METHODS, elementCommands)
/**
 * Each property of the table ends in `take`, which keeps the value and, where the page shows it,
 * passes it on.
 */
const properties = declareProperties<ChatView>(
  takenProperties(chatWidgets.ChatView, (chat: ChatView, name, value) => chat.take(name, value)),
)

/**
 * Holds the page in a frame and stands between it and the app. What goes to the page runs through
 * `send`, mostly by way of `command`; what comes from it enters at `receive`, which hands speech
 * to `Voice` and tells the app of the event. `settings` is shared by both directions, and nothing
 * passes in either unless `enabled` is exactly true.
 */
export class ChatView extends Element {
  private readonly frame = document.createElement('iframe')
  /**
   * The microphone is on from the start, so the page is told to show it even if the app says
   * nothing about it.
   */
  private readonly settings: Record<string, unknown> = { microphone: true }
  /**
   * Aborting it takes the listener off the window.
   */
  private readonly leaving = new AbortController()
  private readonly voice = new Voice(this, (command, parameters) => this.command(command, parameters))

  override get commands(): ReadonlySet<string> {
    return commands
  }

  override get properties(): PropertyTable {
    return properties
  }

  protected override get ownEvents(): readonly string[] {
    return Object.keys(chatWidgets.ChatView.events)
  }

  protected override createNode(): HTMLElement {
    Object.assign(this.frame.style, { display: 'block', width: '100%', height: '100%', border: 'none' })
    this.frame.title = 'Chat'
    // On iPhones the page doesn't begin by itself.
    this.frame.addEventListener('load', () => {
      // Has to wait for `load`, since before it the page has no listener for the command.
      if (this.client.mainFrame.device.operatingSystem === 'ios') this.command('forcestart')
    })
    // Messages of a frame arrive at the window around it, together with those of any other sender,
    // so `receive` has to sort them.
    window.addEventListener('message', (event) => this.receive(event), { signal: this.leaving.signal })
    return this.frame
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    // The listener hangs on the window and the voice is registered with the device. Removing the
    // element's node would end neither.
    this.leaving.abort()
    this.voice.close()
    super.close(firstLevel, triggerAnimation)
  }

  override handleRegisteredEvent(message: { id: string; content?: unknown }): void {
    this.voice.hear(message)
  }

  /** The address of the server may stand after `enabled`. */
  override updateElement(props: PropertySet): void {
    // Looks at the change itself and not at the kept settings: only a change that brings `enabled:
    // true` loads the page. A new title alone leaves the running conversation as it is.
    const { enabled } = props
    // Must come before the address is put together, because it is what brings a `serverUrl` of the
    // same change into `settings`.
    super.updateElement(props)
    if (enabled === true) this.frame.src = `${plainText(this.settings.serverUrl ?? '')}${PAGE}`
  }

  take(name: string, value: unknown): void {
    // Kept first, because `showLook` reads the value from there. While the page isn't ready the
    // message may be lost, but `onLoad` sends all looks again.
    this.settings[name] = value
    if (Object.hasOwn(LOOKS, name)) this.showLook(name as keyof typeof LOOKS)
  }

  sendData(data: unknown): void {
    this.command('senddata', data)
  }

  startSession(params?: { language?: string }): void {
    // The language is set for reading aloud and for listening too. Without one, Italian is used,
    // while the page gets `params` just as they came.
    this.voice.language = params?.language ?? 'it-IT'
    this.send('startsession', { params })
  }

  endSession(): void {
    this.send('endsession', {})
  }

  addMessage(text: string): void {
    this.send('chatmessage', { params: { text, show: true } })
  }

  startListening(): void {
    this.command('startlistening')
  }

  stopListening(): void {
    this.command('stoplistening')
  }

  getSessions(filter: unknown): void {
    this.command('getsessions', { filter })
  }

  loadSession(sessionId: string): void {
    this.command('loadsession', { sessionId })
  }

  hideSession(sessionId: string): void {
    this.command('hidesession', { sessionId })
  }

  private get origin(): string {
    // `src` reads back as a full address, so a relative server address works too. Before it is
    // set, the app's own address stands in, as `URL` would throw on an empty text.
    return new URL(this.frame.src || location.href).origin
  }

  private showLook(name: keyof typeof LOOKS): void {
    const value = this.settings[name]
    // A look that was never set is left out. The parameter has the name of the property, as in `{
    // title: 'Aiuto' }`, except for the microphone, which becomes `{ show: true }`.
    if (value !== undefined) this.command(LOOKS[name], { [name === 'microphone' ? 'show' : name]: value })
  }

  private command(id: string, params?: unknown): void {
    this.send('chatviewcommand', { id, params })
  }

  /** The page runs on the same runtime, which takes messages of a shell as commands. */
  private send(cmd: string, args: object): void {
    // Drops the message without a word when the chat isn't enabled, so callers needn't check.
    const { apiKey, botName: bot, enabled } = this.settings
    if (enabled !== true) return
    // `bot` and `apiKey` come after `args` and so win over fields of the same name. An empty key
    // is left out altogether.
    const message = { body: { cmd, args: { ...args, bot, ...(apiKey ? { apiKey } : {}) } }, mode: 'client' }
    const isWrapped = this.client.mainFrame.device.insideShell
    // Naming the origin makes the browser withhold the message, and the key in it, if the frame
    // shows a page from elsewhere. `contentWindow` is null while the frame isn't in the document.
    this.frame.contentWindow?.postMessage(
      isWrapped ? { id: 'onCommand', content: { query: message }, source: 'shell', mode: 'client' } : message,
      this.origin,
    )
  }

  private receive({ data, origin, source }: MessageEvent<unknown>): void {
    // The sender must be this very frame and its page must still come from the expected origin.
    // Another chat on the same screen fails the first test.
    if (source !== this.frame.contentWindow || origin !== this.origin || this.settings.enabled !== true)
      return
    if (!isRecord(data) || !isRecord(data.msg) || !data.msg.chatEventId) return
    const { chatEventId, ...content } = data.msg
    const event = plainText(chatEventId)
    // Must run before `told` is worked out: it takes the operations and `speak` out of `content`,
    // which the app then gets without them.
    if (event === 'onMessage') this.hearMessage(content)
    else if (event === 'onStartListening') this.voice.listen()
    else if (event === 'onStopListening') this.voice.stop()
    else if (event === 'onFocus') {
      this.frame.focus()
      this.command('focusinput')
    } else if (event === 'onLoad')
      for (const name of Object.keys(LOOKS)) this.showLook(name as keyof typeof LOOKS)
    const field = FIELDS.get(event)
    // For `onError` with `{ error: 'x' }` the app gets just 'x'. Other events pass on all their
    // fields, and an event without fields passes undefined rather than an empty record.
    const told = field ? content[field] : Object.keys(content).length > 0 ? content : undefined
    this.sendEvent(event, told)
  }

  /** What the program wants of the app is done before the app hears of the message. */
  private hearMessage(content: Record<string, unknown>): void {
    const { payload, speak } = content
    // Only the exact texts `r` and `rw` give a right. With anything else the operations are left
    // undone.
    const access = plainText(this.settings.DOMAccess ?? '')
    if (isRecord(payload) && Array.isArray(payload.DOMOperations)) {
      if (access === 'r' || access === 'rw')
        for (const operation of payload.DOMOperations.filter(isRecord)) {
          const reading = runOperation(this.client, plainText(operation.description ?? ''), access)
          if (reading) this.command('getproperty', reading)
        }
      // Removed whether they were carried out or not, so the app doesn't see them in the event.
      delete payload.DOMOperations
    }
    delete content.speak
    // Called even without a text, because a message without a voice ends the reading of the one
    // before.
    this.voice.say(speak ? plainText(speak) : undefined)
  }
}
