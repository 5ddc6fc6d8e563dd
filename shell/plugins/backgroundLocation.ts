// Follows the phone while its owner does something else. All apps share one tracker.

import { registerPlugin } from '@capacitor/core'
import { isRecord } from '../../common/values'
import type { LauncherApp } from '../apps/app'
import { inBackground } from '../launcher/background'
import type { AdapterOf } from './adapter'
import type { DeviceCall } from './deviceCall'

interface Tracker {
  start(options: object, listener: (location?: object, error?: Error) => void): Promise<void>
  stop(): Promise<void>
  openSettings(): Promise<void>
  checkPermissions(): Promise<{ location?: string }>
}

/** Their packages belong to shell/package.json. */
const BackgroundGeolocation = registerPlugin<Tracker>('BackgroundGeolocation')
const NativeSettings = registerPlugin<{ open(options: object): Promise<unknown> }>('NativeSettings')

const DEFAULT = { distanceFilter: 30 }
/** Phones show it to their owner. Without it they follow nobody who does something else. */
const NOTICE = { backgroundTitle: 'Posizione attiva', backgroundMessage: "L'app segue la tua posizione" }
/** Older ones are forgotten. */
const MOST_LOCATIONS = 1000

export function backgroundLocation(): AdapterOf<'backgroundLocation'> {
  const watching = new Map<LauncherApp, DeviceCall>()
  let settings: object = DEFAULT
  let locations: { id: number; location: object }[] = []
  let counted = 0

  const follow = (): Promise<void> =>
    BackgroundGeolocation.start({ ...NOTICE, ...settings }, (location, error) => {
      if (!location) {
        // The phone follows nobody, so that an app can try it again. An iPhone would say that it does already.
        console.error(error)
        watching.clear()
        inBackground(BackgroundGeolocation.stop())
        return
      }
      locations = [...locations, { id: ++counted, location }].slice(-MOST_LOCATIONS)
      for (const call of watching.values()) call.event('Location', location)
    })
  const leave = (app: LauncherApp): void => {
    if (watching.delete(app) && watching.size === 0) inBackground(BackgroundGeolocation.stop())
  }
  const known = (): object[] => locations.map(({ id, location }) => ({ id, ...location }))

  return {
    operations: {
      async start(_parameters, call) {
        if (watching.has(call.app)) return
        watching.set(call.app, call)
        if (watching.size > 1) return
        try {
          await follow()
        } catch (error) {
          // The next try shall not count as one that follows already.
          watching.clear()
          throw error
        }
      },
      stop: (_parameters, { app }) => leave(app),
      async configure({ options }) {
        settings = isRecord(options) ? options : DEFAULT
        if (watching.size === 0) return
        await BackgroundGeolocation.stop()
        await follow()
      },
      isLocationEnabled: async () => (await BackgroundGeolocation.checkPermissions()).location === 'granted',
      showAppSettings: () => BackgroundGeolocation.openSettings(),
      /** An iPhone only opens the page of the app. */
      showLocationSettings: async () => {
        await NativeSettings.open({ optionAndroid: 'location', optionIOS: 'app' })
      },
      getLocations: known,
      getValidLocations: known,
      deleteLocation({ locationId }) {
        locations = locations.filter(({ id }) => id !== Number(locationId))
      },
      deleteAllLocations() {
        locations = []
      },
      /** The phone's plugin keeps none. */
      getLogEntries: () => [],
    },
    stopApp: leave,
  }
}
