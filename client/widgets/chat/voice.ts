// The voice of a conversation: answers are read aloud one after the other, and what the user says is written down.

import { plainText } from '../../../common/texts'
import { asRecord, isRecord } from '../../../common/values'
import type { Element } from '../../widget'

/**
 * The names under which the phone's answers and recognised words come back. The element is
 * registered for these, so an answer that `hear` is to handle has to stand here.
 */
const ANSWERS = [
  'hasPermissionCB',
  'requestPermissionCB',
  'startListeningCB',
  'stopListeningCB',
  'speakCB',
  'onSpeechRecognized',
]
/** iPhones don't say when somebody has finished. */
const SILENCE = 1000

type Tell = (command: string, parameters?: object) => void

/**
 * Keeps two things going that don't depend on each other: a queue of texts to read, moved on by
 * each `speakCB`, and a chain of questions from permission to listening, which goes on only while
 * `isListening` holds. `ask` gives each question an id, and `hear` drops answers to any but the
 * latest of its kind.
 */
export class Voice {
  language = 'it-IT'
  /**
   * Only the texts that still wait; the one being read has been taken out.
   */
  private readonly texts: string[] = []
  private isSpeaking = false
  private isListening = false
  private silence: ReturnType<typeof setTimeout> | undefined
  private count = 0
  /** The id of the last question, by the name of its answer. Whoever else speaks or listens has others. */
  private readonly asked = new Map<string, string>()

  /** `element`: passes on to `hear` what it gets of the phone. */
  constructor(
    private readonly element: Element,
    private readonly tell: Tell,
  ) {
    // Optional, because not every device offers registration.
    this.device.registerElement?.(element, ANSWERS)
  }

  close(): void {
    // Otherwise a silence still running would report a result after the end.
    clearTimeout(this.silence)
    this.device.unregisterElement?.(this.element)
  }

  /** Without a text, whatever is said ends. */
  say(text: string | undefined): void {
    if (text === undefined) {
      this.texts.length = 0
      // The queue is already empty here, so `next` asks for an empty text to break off the
      // reading, and the flag keeps it from inviting the user to speak.
      if (this.isSpeaking) this.next(true)
    } else {
      this.texts.push(text)
      if (!this.isSpeaking) this.next()
    }
  }

  listen(): void {
    this.isListening = true
    this.ask('hasPermission', {})
  }

  stop(): void {
    // Cleared before the phone answers, so that late answers and words are ignored.
    this.isListening = false
    this.ask('stopListening', {})
  }

  hear({ id, content }: { id: string; content?: unknown }): void {
    const { cbId, result } = asRecord(content)
    // Recognised words come as a bare list without an id, so the flag alone decides whether they
    // count.
    if (Array.isArray(content)) {
      if (this.isListening) this.follow(content)
    } else if (cbId === undefined || cbId !== this.asked.get(id)) return
    else if (id === 'speakCB') this.next()
    else if (!this.isListening) return
    else if (id === 'hasPermissionCB')
      this.ask(result ? 'startListening' : 'requestPermission', this.wanted())
    else if (id === 'requestPermissionCB' && result) this.ask('startListening', this.wanted())
    else if (id === 'startListeningCB' && !this.isIos && result !== undefined) {
      const isSaid = Array.isArray(result)
      // Otherwise it tells why the phone has understood nothing.
      this.finish(plainText((isSaid ? result[0] : result) ?? ''), !isSaid)
    }
  }

  private get device(): Element['client']['mainFrame']['device'] {
    return this.element.client.mainFrame.device
  }

  private get isIos(): boolean {
    return this.device.operatingSystem === 'ios'
  }

  private ask(id: string, cnt: object): void {
    const cbId = `${this.element.id}-${++this.count}`
    // Noted before the request goes out, since a device may answer before `processRequest`
    // returns.
    this.asked.set(`${id}CB`, cbId)
    this.device.processRequest({ obj: 'device-speech', id, cbId, cnt: { options: {}, ...cnt } })
  }

  /**
   * Reads the next text. With only 'Ciao' in the queue, its `speakCB` finds nothing left: an empty
   * text is sent, the page is told to listen, and the answer to the empty text changes nothing.
   */
  private next(isSilenced = false): void {
    const text = this.texts.shift()
    const rate = this.isIos ? 1.5 : 1
    if (text !== undefined || this.isSpeaking)
      this.ask('speak', { msg: { text: text ?? '', rate, locale: this.language } })
    if (text === undefined && this.isSpeaking && !isSilenced) this.tell('startlistening')
    // Set last, because the lines above need to know whether something was being read until now.
    this.isSpeaking = text !== undefined
  }

  private wanted(): object {
    return { options: { showPartial: this.isIos, interimResults: true, language: this.language } }
  }

  private follow(items: readonly unknown[]): void {
    // Items are either plain texts or records with a `transcript`.
    const texts = items.map((item) => plainText((isRecord(item) ? item.transcript : item) ?? ''))
    const last = items.at(-1)
    if (!isRecord(last) || !last.isFinal) this.tell('partiallisteningresult', { text: texts.join(' ') })
    if (!this.isIos) return
    clearTimeout(this.silence)
    // Each new list of words starts the wait again, so the result comes only after a full second
    // without any.
    this.silence = setTimeout(() => this.finish(texts[0] ?? ''), SILENCE)
  }

  private finish(text: string, cancel = false): void {
    // Read before `stop` clears it. A second call finds it false and tells nothing, so a result is
    // reported once.
    const isWanted = this.isListening
    this.stop()
    if (isWanted) this.tell('listeningresult', { text, cancel })
  }
}
