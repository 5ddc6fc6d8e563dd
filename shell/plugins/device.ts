// What the phone is and how it does: its name, battery and network. Also its screen, and the looking for new versions.

import { registerPlugin } from '@capacitor/core'
import { Device } from '@capacitor/device'
import { asRecord } from '../../common/values'
import type { LauncherApp } from '../apps/app'
import { inBackground } from '../launcher/background'
import type { Launcher } from '../launcher/launcher'
import { store, storedJson } from '../launcher/storage'
import type { Adapter } from './adapter'

/** Their packages belong to shell/package.json. */
const ScreenOrientation = registerPlugin<{
  lock(options: { orientation: unknown }): Promise<void>
  unlock(): Promise<void>
}>('ScreenOrientation')
const KeepAwake = registerPlugin<{ keepAwake(): Promise<void>; allowSleep(): Promise<void> }>('KeepAwake')

/** Milliseconds. Phones tell nobody when their battery has changed. */
const BATTERY_INTERVAL = 60_000
/** A network that is gone for less than this many milliseconds is no news for apps. */
const GAP = 300
/**
 * A system missing here reaches apps under the name the phone's plugin gives it.
 */
const SYSTEMS: Readonly<Record<string, string>> = { ios: 'iOS', android: 'Android' }

interface Connection {
  type?: string
  effectiveType?: string
}

export function device(launcher: Launcher): Adapter {
  const { apps, configuration, system } = launcher
  // What apps were told last. startApp hands all of it to an app that starts later, so a change
  // that bypasses this record would be missing there.
  const known: Record<string, unknown> = {}
  let gap: ReturnType<typeof setTimeout> | undefined

  const tell = (changes: Record<string, unknown>): void => {
    // Compared before the merge below, after which no value would look new. The comparison is by
    // identity, so it suits plain values, not fresh objects.
    const isNew = Object.entries(changes).some(([name, value]) => known[name] !== value)
    Object.assign(known, changes)
    if (isNew) apps.report(changes)
  }
  const watchBattery = async (): Promise<void> => {
    const { batteryLevel, isCharging } = await Device.getBatteryInfo()
    // Apps get whole percents: 0.534 becomes 53. An unknown level counts as 0.
    tell({ batteryLevel: Math.round((batteryLevel ?? 0) * 100), isPlugged: isCharging === true })
  }
  const onNetwork = (): void => {
    const { onLine } = navigator
    // The launcher learns of it at once; only the news for apps waits for the timer.
    launcher.setOffline(!onLine)
    clearTimeout(gap)
    // The state is read when the timer fires. If the network returns after 100 ms, the pending
    // "none" is cancelled, and tell finds the state unchanged and stays silent.
    gap = setTimeout(() => tell({ networkState: networkState() }), onLine ? 0 : GAP)
  }
  const segmentOf = ({ name }: LauncherApp): unknown => {
    const segments = asRecord(storedJson('segments'))
    // Without the check for own names, an app called "constructor" would get an inherited function
    // as its segment.
    return Object.hasOwn(segments, name) ? segments[name] : undefined
  }
  /** Browsers, and some phones, refuse what concerns the screen. The app works all the same. */
  const quietly = async (work: Promise<void>): Promise<void> => work.catch(() => undefined)

  return {
    operations: {
      lockOrientation: ({ value }) => quietly(ScreenOrientation.lock({ orientation: value })),
      unlockOrientation: () => quietly(ScreenOrientation.unlock()),
      keepAwake: ({ value }) => quietly(value ? KeepAwake.keepAwake() : KeepAwake.allowSleep()),
      checkForUpdates: () => launcher.checkForUpdates(),
      setUserSegment({ userSegment }, { app }) {
        // The app's former segment is taken out first, so an empty userSegment deletes it while
        // those of other apps stay.
        const { [app.name]: _former, ...others } = asRecord(storedJson('segments'))
        store('segments', userSegment ? { ...others, [app.name]: userSegment } : others)
        launcher.checkForUpdates()
      },
    },
    async init() {
      const [info, { identifier }] = await Promise.all([Device.getInfo(), Device.getId()])
      Object.assign(known, {
        model: info.model,
        platform: SYSTEMS[info.operatingSystem] ?? info.operatingSystem,
        uuid: identifier,
        version: info.osVersion,
        name: info.name ?? info.model,
        networkState: networkState(),
      })
      // The events below only tell of changes, so the state at the start has to be set here.
      launcher.setOffline(!navigator.onLine)
      for (const event of ['online', 'offline']) addEventListener(event, onNetwork)
      setInterval(() => inBackground(watchBattery()), BATTERY_INTERVAL)
      // The interval first fires after a minute. Waiting here puts the battery into the record
      // before init ends.
      await watchBattery()
    },
    startApp(app) {
      const { autk, username } = launcher.account.profile ?? {}
      const userSegment = segmentOf(app)
      // An absent or empty autk or username adds no key at all. The segment is compared with
      // undefined instead, so a stored value such as 0 still goes out.
      app.report({
        ...known,
        launcherID: configuration.launcherID,
        launcherName: configuration.launcherName,
        ...(autk && { autk }),
        ...(username && { username }),
        ...(userSegment !== undefined && { userSegment }),
      })
      if (app.config.root) app.report({ rootApp: true }, true)
    },
    stopApp() {
      // In a browser neither lock is released here.
      if (system === 'web') return
      inBackground(quietly(KeepAwake.allowSleep()))
      inBackground(quietly(ScreenOrientation.unlock()))
    },
  }
}

/** "none", "wifi", or "cell_4g" with the speed of the phone's network. */
function networkState(): string {
  // The cast adds connection, which not every browser has. Without it, a phone that is online
  // counts as "wifi".
  const { onLine, connection } = navigator as Navigator & { connection?: Connection }
  if (!onLine) return 'none'
  if (connection?.type !== 'cellular') return 'wifi'
  // "slow-2g" becomes "cell_2g", and an unknown speed "cell_4g".
  return `cell_${(connection.effectiveType ?? '4g').replace('slow-', '')}`
}
