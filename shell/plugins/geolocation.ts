// Finds the phone's position.

import { Geolocation } from '@capacitor/geolocation'
import type { Position, PositionOptions } from '@capacitor/geolocation'
import { asRecord } from '../../common/values'
import type { Launcher } from '../launcher/launcher'
import type { AdapterOf } from './adapter'
import { errorText } from './errors'
import { Watches } from './watches'

const FIELDS = [
  'accuracy',
  'altitude',
  'altitudeAccuracy',
  'heading',
  'latitude',
  'longitude',
  'speed',
] as const
const TIMEOUT = 5000
/** An iPhone looks for an exact position for about ten seconds, and tells nothing before. */
const EXACT_TIMEOUT = 15_000

export function geolocation({ system }: Launcher): AdapterOf<'geolocation'> {
  const watches = new Watches()
  const optionsOf = (options: unknown): PositionOptions => {
    const given: PositionOptions = asRecord(options)
    const usual = system === 'ios' && given.enableHighAccuracy ? EXACT_TIMEOUT : TIMEOUT
    return { ...given, timeout: given.timeout || usual }
  }
  return {
    operations: {
      getCurrentPosition: async ({ options }) =>
        recordOf(await Geolocation.getCurrentPosition(optionsOf(options))),

      /** A failure is an event with an `error`. */
      watchPosition: ({ options }, call) =>
        watches.begin(call.app, async () => {
          const id = await Geolocation.watchPosition(optionsOf(options), (position, error) =>
            call.event('Position', position ? recordOf(position) : { error: errorText(error) }),
          )
          return () => Geolocation.clearWatch({ id })
        }),

      clearWatch: (_parameters, { app }) => watches.end(app),
    },
    stopApp: (app) => watches.end(app),
  }
}

/** Only what the phone knows: a speed or heading of 0 is left out, too. */
function recordOf({ coords }: Position): object {
  return Object.fromEntries(FIELDS.flatMap((name) => (coords[name] ? [[name, coords[name]]] : [])))
}
