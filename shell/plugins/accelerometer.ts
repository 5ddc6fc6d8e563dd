// Tells how the phone moves.

import { registerPlugin } from '@capacitor/core'
import type { PluginListenerHandle } from '@capacitor/core'
import type { AdapterOf } from './adapter'
import { Watches } from './watches'

interface Motion {
  accelerationIncludingGravity: { x: number; y: number; z: number }
}

interface MotionPlugin {
  addListener(event: 'accel', listener: (motion: Motion) => void): Promise<PluginListenerHandle>
}

/** Its package belongs to shell/package.json. */
const Motion = registerPlugin<MotionPlugin>('Motion', { web: () => browserMotion })
/** Milliseconds in which a phone must have said how it moves. */
const PATIENCE = 5000
const INTERVAL = 200

export function accelerometer(): AdapterOf<'accelerometer'> {
  const watches = new Watches()
  return {
    operations: {
      async getCurrentAcceleration() {
        let tell: (motion: Motion) => void = () => undefined
        const first = new Promise<Motion>((resolve, reject) => {
          tell = resolve
          setTimeout(() => reject(new Error('No acceleration')), PATIENCE)
        })
        const listener = await Motion.addListener('accel', (motion) => tell(motion))
        return first.then(recordOf).finally(() => listener.remove())
      },

      watchAcceleration: ({ frequency }, call) =>
        watches.begin(call.app, async () => {
          let last = 0
          const interval = Number(frequency) || INTERVAL
          const listener = await Motion.addListener('accel', (motion) => {
            if (Date.now() - last < interval) return
            last = Date.now()
            call.event('Acceleration', recordOf(motion))
          })
          return () => listener.remove()
        }),

      clearWatch: (_parameters, { app }) => watches.end(app),
    },
    stopApp: (app) => watches.end(app),
  }
}

function recordOf({ accelerationIncludingGravity: { x, y, z } }: Motion): object {
  return { x, y, z, timestamp: Date.now() }
}

const browserMotion: MotionPlugin = {
  async addListener(_event, listener) {
    const hear = (event: DeviceMotionEvent): void => listener(event as unknown as Motion)
    addEventListener('devicemotion', hear)
    return { remove: async () => removeEventListener('devicemotion', hear) }
  },
}
