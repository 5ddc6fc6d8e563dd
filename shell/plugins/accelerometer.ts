// Tells how the phone moves. Its pages know that by themselves.

import type { AdapterOf } from './adapter'
import { Watches } from './watches'

/** iPhones ask their user first. The standard's type library doesn't know that. */
type AskingEvents = typeof DeviceMotionEvent & { requestPermission?(): Promise<string> }

/** Milliseconds in which a phone must have said how it moves. */
const PATIENCE = 5000
const INTERVAL = 200

export function accelerometer(): AdapterOf<'accelerometer'> {
  const watches = new Watches()
  return {
    operations: {
      async getCurrentAcceleration() {
        let tell: (acceleration: object) => void = () => undefined
        const stop = await listen((acceleration) => tell(acceleration))
        const first = new Promise<object>((resolve, reject) => {
          tell = resolve
          setTimeout(() => reject(new Error('No acceleration')), PATIENCE)
        })
        return first.finally(stop)
      },

      /** A failure is an event with an `error`. */
      watchAcceleration: ({ frequency }, call) =>
        watches.begin(call.app, async () => {
          let last = 0
          const interval = Number(frequency) || INTERVAL
          const watching = listen((acceleration) => {
            if (Date.now() - last < interval) return
            last = Date.now()
            call.event('Acceleration', acceleration)
          })
          return watching.catch(() => {
            call.event('Acceleration', { error: 'error' })
            return () => undefined
          })
        }),

      clearWatch: (_parameters, { app }) => watches.end(app),
    },
    stopApp: (app) => watches.end(app),
  }
}

/** Gives what ends it. */
async function listen(tell: (acceleration: object) => void): Promise<() => void> {
  if ((await (DeviceMotionEvent as AskingEvents).requestPermission?.()) === 'denied')
    throw new Error('permission denied')
  const hear = ({ accelerationIncludingGravity }: DeviceMotionEvent): void => {
    const { x, y, z } = accelerationIncludingGravity ?? {}
    // Whatever has no sensor says that once, with a motion without values.
    if (typeof x === 'number') tell({ x, y, z, timestamp: Date.now() })
  }
  addEventListener('devicemotion', hear)
  return () => removeEventListener('devicemotion', hear)
}
