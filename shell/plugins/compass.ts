// Tells where the phone points.

import { registerPlugin } from '@capacitor/core'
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
  addListener(
    event: 'headingChange',
    listener: (heading: Heading) => void,
  ): Promise<{ remove(): Promise<void> }>
}

/** Its package belongs to shell/package.json. */
const Compass = registerPlugin<CompassPlugin>('CapgoCompass')

export function compass(): AdapterOf<'compass'> {
  const watches = new Watches()
  let watching = 0
  return {
    operations: {
      getCurrentHeading: async () => recordOf(await Compass.getCurrentHeading()),

      /** A failure is an event with an `error`. */
      watchHeading: (options, call) =>
        watches.begin(call.app, async () => {
          const { frequency } = isRecord(options.frequency) ? options.frequency : options
          try {
            const listener = await Compass.addListener('headingChange', (heading) =>
              call.event('Heading', recordOf(heading)),
            )
            if (watching++ === 0)
              await Compass.startListening({ minInterval: Number(frequency) || undefined })
            return async () => {
              await listener.remove()
              if (--watching === 0) await Compass.stopListening()
            }
          } catch {
            call.event('Heading', { error: 'compass not supported' })
            return () => undefined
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
