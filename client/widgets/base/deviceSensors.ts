// Battery and network, in browsers that report them. The standard's type library knows neither.

interface Battery extends EventTarget {
  /** From 0 to 1. */
  readonly level: number
  readonly charging: boolean
}

interface NetworkInformation extends EventTarget {
  readonly type?: string
  readonly effectiveType?: string
}

type SensingNavigator = Navigator & {
  getBattery?: () => Promise<Battery>
  connection?: NetworkInformation
}

export interface BatteryState {
  /** In percent. */
  batteryLevel?: number
  isPlugged?: boolean
}

/** Reports the battery's state now and whenever it changes. Browsers that keep it secret report nothing. */
export function watchBattery(report: (state: BatteryState) => void): void {
  const asked = (navigator as SensingNavigator).getBattery?.()
  asked?.then(
    (battery) => follow(battery, report),
    () => {},
  )
}

function follow(battery: Battery, report: (state: BatteryState) => void): void {
  const level = (): BatteryState => ({ batteryLevel: battery.level * 100 })
  const plug = (): BatteryState => ({ isPlugged: battery.charging })
  report({ ...level(), ...plug() })
  battery.addEventListener('levelchange', () => report(level()))
  battery.addEventListener('chargingchange', () => report(plug()))
}

/** Reports the state of the network now and at each change of the connection. */
export function watchNetwork(report: (state: string) => void): void {
  const { connection } = navigator as SensingNavigator
  if (!connection) return
  let last: string | undefined
  const tell = (): void => {
    const state = networkState(navigator.onLine, connection)
    if (state !== last) report(state)
    last = state
  }
  tell()
  // A connection that comes back as it was doesn't count as changed everywhere.
  connection.addEventListener('change', tell)
  window.addEventListener('online', tell)
  window.addEventListener('offline', tell)
}

/** "none", "unknown", "wifi", "cell2g", "cell3g", "cell_4g", or the type of the connection. */
export function networkState(
  isOnline: boolean,
  { type, effectiveType }: Pick<NetworkInformation, 'type' | 'effectiveType'>,
): string {
  if (!isOnline) return 'none'
  if (!effectiveType) return type || 'unknown'
  if (type !== 'cellular') return 'wifi'
  return effectiveType === '4g' ? 'cell_4g' : `cell${effectiveType.replace('slow-', '')}`
}
