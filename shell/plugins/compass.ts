// Tells where the phone points.

import { registerPlugin } from '@capacitor/core'
import type { PluginListenerHandle } from '@capacitor/core'
import { isRecord } from '../../common/values'
import type { AdapterOf } from './adapter'
import { Watches } from './watches'

interface Heading {
  /** In degrees, from north over east. */
  value: number
}

interface CompassPlugin {
  getCurrentHeading(): Promise<Heading>
  startListening(options: { minInterval?: number }): Promise<void>
  stopListening(): Promise<void>
  addListener(event: 'headingChange', listener: (heading: Heading) => void): Promise<PluginListenerHandle>
}

/** Its package belongs to shell/package.json. */
const Compass = registerPlugin<CompassPlugin>('CapgoCompass')

/** Milliseconds after which a phone that has just begun to listen knows where it points. */
const SETTLING = 500

export function compass(): AdapterOf<'compass'> {
  const watches = new Watches()
  let listening = 0
  const begin = async (options: { minInterval?: number } = {}): Promise<void> => {
    if (listening === 0) await Compass.startListening(options)
    listening++
  }
  const end = async (): Promise<void> => {
    if (--listening === 0) await Compass.stopListening()
  }

  return {
    operations: {
      /** A phone that doesn't listen would tell the heading of an earlier time, or a wrong one. */
      async getCurrentHeading() {
        await begin()
        try {
          await new Promise((resolve) => setTimeout(resolve, SETTLING))
          return recordOf(await Compass.getCurrentHeading())
        } finally {
          await end()
        }
      },

      /** A failure is an event with an `error`. */
      watchHeading: (options, call) =>
        watches.begin(call.app, async () => {
          const { frequency } = isRecord(options.frequency) ? options.frequency : options
          const listener = await Compass.addListener('headingChange', (heading) =>
            call.event('Heading', recordOf(heading)),
          )
          try {
            await begin({ minInterval: Number(frequency) || undefined })
          } catch {
            await listener.remove()
            call.event('Heading', { error: 'compass not supported' })
            return () => undefined
          }
          return async () => {
            await listener.remove()
            await end()
          }
        }),

      clearWatch: (_parameters, { app }) => watches.end(app),
    },
    stopApp: (app) => watches.end(app),
  }
}

function recordOf({ value }: Heading): object {
  return { magneticHeading: value, trueHeading: value, headingAccuracy: 0, timestamp: Date.now() }
}
