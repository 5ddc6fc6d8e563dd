// The voice of a conversation: answers are read aloud one after the other, and what the user says is written down.

import { plainText } from '../../../common/texts'
import { asRecord, isRecord } from '../../../common/values'
import type { Client } from '../../widget'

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

export class Voice {
  language = 'it-IT'
  private readonly texts: string[] = []
  private isSpeaking = false
  private isListening = false
  private silence: ReturnType<typeof setTimeout> | undefined
  private readonly hearer

  constructor(
    private readonly client: Client,
    id: string,
    private readonly tell: Tell,
  ) {
    this.hearer = {
      id,
      handleRegisteredEvent: (message: { id: string; content?: unknown }) => this.hear(message),
    }
    client.mainFrame.device.registerElement?.(this.hearer, ANSWERS)
  }

  close(): void {
    clearTimeout(this.silence)
    this.client.mainFrame.device.unregisterElement?.(this.hearer)
  }

  /** Without a text, whatever is said ends. */
  say(text: string | undefined): void {
    if (text === undefined) {
      this.texts.length = 0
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
    this.isListening = false
    this.ask('stopListening', {})
  }

  private get isIos(): boolean {
    return this.client.mainFrame.device.operatingSystem === 'ios'
  }

  private ask(id: string, cnt: object): void {
    this.client.mainFrame.device.processRequest({
      obj: 'device-speech',
      id,
      cnt: { options: {}, ...cnt, cbId: `chat-${id}` },
    })
  }

  private next(isSilenced = false): void {
    const text = this.texts.shift()
    const rate = this.isIos ? 1.5 : 1
    if (text !== undefined || this.isSpeaking)
      this.ask('speak', { msg: { text: text ?? '', rate, locale: this.language } })
    if (text === undefined && this.isSpeaking && !isSilenced) this.tell('startlistening')
    this.isSpeaking = text !== undefined
  }

  private hear({ id, content }: { id: string; content?: unknown }): void {
    const { result } = asRecord(content)
    if (id === 'speakCB') this.next()
    else if (id === 'hasPermissionCB')
      this.ask(result ? 'startListening' : 'requestPermission', this.wanted())
    else if (id === 'requestPermissionCB' && result) this.ask('startListening', this.wanted())
    else if (id === 'startListeningCB' && !this.isIos && result !== undefined)
      this.finish(plainText((Array.isArray(result) ? result[0] : result) ?? ''))
    else if (id === 'onSpeechRecognized' && Array.isArray(content)) this.follow(content)
  }

  private wanted(): object {
    return { options: { showPartial: this.isIos, interimResults: true, language: this.language } }
  }

  private follow(items: readonly unknown[]): void {
    const texts = items.map((item) => plainText((isRecord(item) ? item.transcript : item) ?? ''))
    const last = items.at(-1)
    if (!isRecord(last) || !last.isFinal) this.tell('partiallisteningresult', { text: texts.join(' ') })
    if (!this.isIos) return
    clearTimeout(this.silence)
    this.silence = setTimeout(() => this.finish(texts[0] ?? ''), SILENCE)
  }

  private finish(text: string): void {
    const isWanted = this.isListening
    this.stop()
    // Phones answer so when nothing was said or the user has stopped.
    if (isWanted) this.tell('listeningresult', { text, cancel: text === '0' })
  }
}
