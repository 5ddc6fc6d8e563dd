// Speaks with the browser's voices, and writes down what somebody says, where the browser can.

import { openMedia } from '../../../../../common/device/openMedia'
import { plainText } from '../../../../../common/texts'
import { asRecord, isRecord } from '../../../../../common/values'
import type { PluginRequest } from '../pluginRequest'

interface Alternative {
  readonly transcript: string
  readonly confidence: number
}

interface RecognitionEvent extends Event {
  readonly results: Iterable<ArrayLike<Alternative> & { readonly isFinal: boolean }>
}

/** The type library doesn't know it. */
interface Recognition extends EventTarget {
  lang: string
  continuous: boolean
  interimResults: boolean
  start(): void
  stop(): void
}

type WithRecognition = Window & {
  SpeechRecognition?: new () => Recognition
  webkitSpeechRecognition?: new () => Recognition
}

const LANGUAGE = 'it-IT'
const UNKNOWN = 'This browser can’t write down what is said'
const DENIED = 'Permission denied'
/** Milliseconds in which a browser has its voices. */
const VOICES_TIME = 2000

export class Speech {
  private recognition: Recognition | undefined
  /** How many texts have been ended, by another one or by the app. */
  private ended = 0

  constructor() {
    addEventListener('beforeunload', () => speechSynthesis.cancel())
  }

  async speak(request: PluginRequest): Promise<void> {
    const { msg } = request.params
    // Phones also take the text alone.
    const { text = isRecord(msg) ? '' : msg, locale, voice, rate } = asRecord(msg)
    this.stopSpeak()
    const { ended } = this
    const chosen = voice ? (await loadVoices()).find(({ name }) => name === voice) : undefined
    if (ended !== this.ended) {
      request.setResult()
      return
    }
    const spoken = new SpeechSynthesisUtterance(plainText(text ?? ''))
    if (chosen) spoken.voice = chosen
    spoken.lang = chosen?.lang ?? plainText(locale || LANGUAGE)
    spoken.rate = Number(rate) || 1
    spoken.addEventListener('end', () => request.setResult())
    spoken.addEventListener('error', ({ error }) =>
      // Another text, or the app itself, has ended it.
      error === 'canceled' || error === 'interrupted' ? request.setResult() : request.setError(error),
    )
    speechSynthesis.speak(spoken)
  }

  stopSpeak(): void {
    this.ended++
    speechSynthesis.cancel()
  }

  isRecognitionAvailable(request: PluginRequest): void {
    request.setResult(recognitionClass() !== undefined)
  }

  async hasPermission(request: PluginRequest): Promise<void> {
    try {
      const { state } = await navigator.permissions.query({ name: 'microphone' })
      request.setResult(state !== 'denied')
    } catch {
      // This browser only tells when it is asked for the microphone.
      await this.requestPermission(request)
    }
  }

  async requestPermission(request: PluginRequest): Promise<void> {
    const asked = openMedia({ audio: true })
    request.setResult(
      await asked.then(
        (stream) => {
          for (const track of stream.getTracks()) track.stop()
          return true
        },
        () => false,
      ),
    )
  }

  /** Events tell what has been understood so far. The answer has all texts, unless the app listens without an end. */
  startListening(request: PluginRequest): void {
    const SpeechRecognition = recognitionClass()
    if (!SpeechRecognition) throw new Error(UNKNOWN)
    const { continuos, interimResults, language, timeOut } = asRecord(request.params.options)
    const isEndless = Boolean(continuos) && !timeOut
    if (isEndless) request.setResult()
    this.recognition?.stop()
    const recognition = new SpeechRecognition()
    this.recognition = recognition
    recognition.lang = plainText(language || LANGUAGE)
    // Whoever waits for silence must hear each word.
    recognition.continuous = Boolean(continuos || timeOut)
    recognition.interimResults = Boolean(interimResults || timeOut)
    let texts: string[] = []
    let hasStarted = false
    let silence: ReturnType<typeof setTimeout> | undefined
    const wait = (): void => {
      clearTimeout(silence)
      if (timeOut) silence = setTimeout(() => recognition.stop(), Number(timeOut))
    }
    // Before that, the user may still be asked for the microphone.
    recognition.addEventListener('start', () => {
      hasStarted = true
      wait()
    })
    recognition.addEventListener('result', (event) => {
      wait()
      const heard = Array.from((event as RecognitionEvent).results, (result) => {
        const { transcript, confidence } = result[0]!
        return { transcript, confidence, isFinal: result.isFinal }
      })
      const final = heard.filter(({ isFinal }) => isFinal)
      texts = final.map(({ transcript }) => transcript)
      request.event('SpeechRecognized', interimResults ? heard : final)
    })
    recognition.addEventListener('error', (event) =>
      request.setError((event as Event & { error?: string }).error),
    )
    recognition.addEventListener('end', () => {
      clearTimeout(silence)
      if (isEndless) return
      if (hasStarted) request.setResult(texts)
      else request.setError(DENIED)
    })
    recognition.start()
  }

  stopListening(request: PluginRequest): void {
    this.recognition?.stop()
    request.setResult()
  }

  async getSupportedLanguages(request: PluginRequest): Promise<void> {
    const voices = await loadVoices()
    request.setResult(
      voices.map(({ voiceURI, name, lang, localService, default: isDefault }) => ({
        voiceURI,
        name,
        lang,
        localService,
        default: isDefault,
      })),
    )
  }
}

/** Browsers load their voices after they have been asked for them. */
async function loadVoices(): Promise<SpeechSynthesisVoice[]> {
  if (speechSynthesis.getVoices().length === 0)
    await new Promise((resolve) => {
      speechSynthesis.addEventListener('voiceschanged', resolve, { once: true })
      setTimeout(resolve, VOICES_TIME)
    })
  return speechSynthesis.getVoices()
}

function recognitionClass(): (new () => Recognition) | undefined {
  const { SpeechRecognition, webkitSpeechRecognition } = window as WithRecognition
  return SpeechRecognition ?? webkitSpeechRecognition
}
