// Speaks texts, and writes down what somebody says.

import { registerPlugin } from '@capacitor/core'
import type { PluginListenerHandle } from '@capacitor/core'
import { asRecord } from '../../common/values'
import type { Launcher } from '../launcher/launcher'
import type { AdapterOf } from './adapter'
import { errorText } from './errors'

interface Recognition {
  available(): Promise<{ available: boolean }>
  start(options: object): Promise<{ matches?: string[] }>
  stop(): Promise<void>
  getSupportedLanguages(): Promise<{ languages: string[] }>
  checkPermissions(): Promise<{ speechRecognition: string }>
  requestPermissions(): Promise<{ speechRecognition: string }>
  addListener(
    event: 'partialResults' | 'listeningState',
    listener: (news: { matches?: string[]; state?: string }) => void,
  ): Promise<PluginListenerHandle>
}

/** Their packages belong to shell/package.json. */
const SpeechRecognition = registerPlugin<Recognition>('SpeechRecognition')
const TextToSpeech = registerPlugin<{ speak(options: object): Promise<void>; stop(): Promise<void> }>(
  'TextToSpeech',
)

export function speech({ system }: Launcher): AdapterOf<'speech'> {
  let partial: PluginListenerHandle | undefined
  return {
    operations: {
      async speak({ msg }) {
        const { text = msg, locale, ...others } = asRecord(msg)
        await TextToSpeech.speak({ text, ...(locale !== undefined && { lang: locale }), ...others })
        return true
      },
      stopSpeak: () => TextToSpeech.stop(),
      isRecognitionAvailable: async () => (await SpeechRecognition.available()).available,
      hasPermission: async () => (await SpeechRecognition.checkPermissions()).speechRecognition === 'granted',
      requestPermission: () =>
        SpeechRecognition.requestPermissions().then(
          ({ speechRecognition }) => speechRecognition === 'granted',
          () => false,
        ),
      /** A failure is the result, too. With `showPartial` events tell what has been understood so far. */
      async startListening({ options }, call) {
        const { showPartial, ...wanted } = asRecord(options)
        await partial?.remove()
        partial = undefined
        if (showPartial) {
          partial = await SpeechRecognition.addListener('partialResults', ({ matches = [] }) =>
            call.event('SpeechRecognized', matches),
          )
          call.answer({ result: [] })
        }
        try {
          if (system === 'ios' && !showPartial) return await listenToTheEnd(wanted)
          const { matches = [] } = await SpeechRecognition.start({
            ...wanted,
            partialResults: Boolean(showPartial),
          })
          return matches
        } catch (error) {
          if (showPartial) call.answer({ result: errorText(error) })
          return errorText(error)
        }
      },
      stopListening: () =>
        SpeechRecognition.stop().then(
          () => true,
          (error: unknown) => errorText(error),
        ),
      getSupportedLanguages: () =>
        SpeechRecognition.getSupportedLanguages().then(
          ({ languages }) => languages,
          (error: unknown) => errorText(error),
        ),
    },
  }
}

/** An iPhone listens until it shall stop, and then forgets what it hasn't told by events. */
async function listenToTheEnd(wanted: object): Promise<string[]> {
  let heard: string[] = []
  let stopped = (): void => undefined
  const end = new Promise<void>((resolve) => {
    stopped = resolve
  })
  const listeners = await Promise.all([
    SpeechRecognition.addListener('partialResults', ({ matches = [] }) => {
      heard = matches
    }),
    SpeechRecognition.addListener('listeningState', ({ state }) => {
      if (state === 'stopped') stopped()
    }),
  ])
  try {
    await SpeechRecognition.start({ ...wanted, partialResults: true })
    await end
    return heard
  } finally {
    await Promise.all(listeners.map((listener) => listener.remove()))
  }
}
