// Finds beacons near the phone by what they send. Only Android lets an app hear that. iPhones keep it for a service of their own,
// to which no plugin leads that is still kept up.

import { Capacitor, registerPlugin } from '@capacitor/core'
import type { PluginListenerHandle } from '@capacitor/core'
import { plainText } from '../../common/texts'
import { asRecord } from '../../common/values'
import { inBackground } from '../launcher/background'
import type { AdapterOf, Parameters } from './adapter'
import type { DeviceCall } from './deviceCall'

interface Region {
  readonly identifier: unknown
  /** As the app writes it. */
  readonly uuid: string
  /** Absent where all beacons with the id belong to the region. */
  readonly major?: number
  readonly minor?: number
}

interface Beacon {
  readonly uuid: string
  readonly major: number
  readonly minor: number
  /** How strong it arrives here, and how strong it is at a distance of one metre. */
  readonly rssi: number
  readonly tx: number
}

interface ScanResult {
  readonly rssi: number
  /** By the numbers of the makers, as hexadecimal digits. */
  readonly manufacturerData?: Readonly<Record<string, string>>
}

interface BluetoothPlugin {
  initialize(): Promise<void>
  isEnabled(): Promise<{ value: boolean }>
  requestEnable(): Promise<void>
  disable(): Promise<void>
  requestLEScan(options: object): Promise<void>
  stopLEScan(): Promise<void>
  addListener(event: 'onScanResult', listener: (result: ScanResult) => void): Promise<PluginListenerHandle>
}

type Kind = 'monitor' | 'range'

interface Watch {
  readonly kind: Kind
  readonly region: Region
  readonly call: DeviceCall
  /**
   * Undefined until the first report after the watch began. `follow` changes it, and only for the
   * kind `monitor`.
   */
  isInside?: boolean
}

/** Its package belongs to shell/package.json. */
const BluetoothLe = registerPlugin<BluetoothPlugin>('BluetoothLe')
const MAKER = 76
/**
 * The first five groups make the uuid, and the last three are major, minor and tx, all in
 * hexadecimal digits. `readFrame` relies on this order.
 */
const FRAME = /^0215(.{8})(.{4})(.{4})(.{4})(.{12})(.{4})(.{4})(.{2})/
/**
 * Repeated results are needed: if a beacon were reported just once, its `heard` would grow old and
 * `tell` would drop it while it is still there. The prefix is the one that `FRAME` expects.
 */
const SCAN = { allowDuplicates: true, manufacturerData: [{ companyIdentifier: MAKER, dataPrefix: '0215' }] }
/** Milliseconds between two reports, and after which a silent beacon has gone. */
const INTERVAL = 1000
const SILENCE = 10_000

export function beacon(): AdapterOf<'beacon'> {
  let watches: Watch[] = []
  // What was heard last of each beacon, by uuid, major and minor. All watches share it.
  const near = new Map<string, { beacon: Beacon; heard: number }>()
  // `stop` is set as soon as a scan begins to start, and resolves to the function that ends it.
  // Undefined means that no scan is wanted.
  let [isAllowed, stop]: [boolean, Promise<() => Promise<void>> | undefined] = [false, undefined]

  const hear = ({ rssi, manufacturerData }: ScanResult): void => {
    const found = readFrame(manufacturerData?.[MAKER] ?? '', rssi)
    if (found) near.set([found.uuid, found.major, found.minor].join(), { beacon: found, heard: Date.now() })
  }
  const tell = (): void => {
    // With reports every 1000 milliseconds, a beacon last heard at 0 still counts at 10,000 and is
    // gone at the next report, at about 11,000.
    for (const [key, { heard }] of near) if (Date.now() - heard > SILENCE) near.delete(key)
    for (const watch of watches) {
      const { kind, region, call } = watch
      const beacons = Array.from(near.values(), (each) => each.beacon).filter((each) => isIn(each, region))
      // Ranging gets a report each time, even with an empty list. Monitoring only hears of
      // changes.
      if (kind === 'range') call.event('BeaconRange', { region, beacons })
      else follow(watch, beacons.length > 0)
    }
  }
  /** The phone refuses all else before. An iPhone would end the app, which can't say what it wants Bluetooth for. */
  const allow = async (): Promise<void> => {
    if (!hearsBeacons()) throw new Error('This phone tells apps of no beacons')
    await BluetoothLe.initialize()
    isAllowed = true
  }
  const listen = async (): Promise<() => Promise<void>> => {
    await allow()
    const listener = await BluetoothLe.addListener('onScanResult', hear)
    await BluetoothLe.requestLEScan(SCAN)
    const timer = setInterval(tell, INTERVAL)
    return async () => {
      clearInterval(timer)
      // Otherwise the next scan would begin with beacons heard during this one.
      near.clear()
      await listener.remove()
      await BluetoothLe.stopLEScan()
    }
  }
  // Drops watches and, with the last one, ends the scan. If the scan is still starting, its end
  // waits until it has started.
  const keep = (isKept: (watch: Watch) => boolean): void => {
    watches = watches.filter(isKept)
    if (watches.length > 0) return
    if (stop) inBackground(stop.then((end) => end()))
    stop = undefined
  }

  const begin =
    (kind: Kind) =>
    async (parameters: Parameters, call: DeviceCall): Promise<void> => {
      const region = regionIn(parameters)
      const watch: Watch = { kind, region, call }
      // A region that is begun again replaces its earlier watch, so its state is unknown once more
      // and gets reported anew.
      watches = [...watches.filter((each) => !isSame(each, watch)), watch]
      try {
        // The promise itself is kept, not its result, so that calls arriving while the scan starts
        // wait for the same one and don't start a second.
        await (stop ??= listen())
        if (kind === 'monitor') call.event('StartMonitor', { region })
      } catch (error) {
        // The next try begins anew.
        stop = undefined
        // `stop` is already undefined here, so `keep` only removes the watch and doesn't wait for
        // a scan that failed to start.
        keep((each) => each !== watch)
        if (kind === 'monitor') call.event('Error', { region, error: String(error) })
        throw error
      }
    }
  const end =
    (kind: Kind) =>
    (parameters: Parameters, call: DeviceCall): void => {
      const ended = { kind, region: regionIn(parameters), call }
      keep((each) => !isSame(each, ended))
    }
  const regionsOf = (kind: Kind) => () =>
    watches.filter((watch) => watch.kind === kind).map(({ region }) => region)
  const refuse = (): never => {
    throw new Error('The phone can’t be a beacon itself')
  }

  return {
    operations: {
      getAuthorizationStatus: () => `AuthorizationStatus${isAllowed ? 'Authorized' : 'NotDetermined'}`,
      requestWhenInUseAuthorization: allow,
      requestAlwaysAuthorization: allow,
      isAdvertisingAvailable: () => false,
      isAdvertising: () => false,
      startAdvertising: refuse,
      stopAdvertising: () => undefined,
      async isBluetoothEnabled() {
        await allow()
        return (await BluetoothLe.isEnabled()).value
      },
      enableBluetooth: () => allow().then(() => BluetoothLe.requestEnable()),
      disableBluetooth: () => allow().then(() => BluetoothLe.disable()),
      startMonitoringForRegion: begin('monitor'),
      stopMonitoringForRegion: end('monitor'),
      // Answers from the watch that is kept, since the one built here knows no state. Before the
      // first report that gives `Unknown`, and a region that isn't monitored gets no event.
      requestStateForRegion(parameters, call) {
        const asked: Watch = { kind: 'monitor', region: regionIn(parameters), call }
        const known = watches.find((watch) => isSame(watch, asked))
        if (known) tellState(known)
      },
      getMonitoredRegions: regionsOf('monitor'),
      startRangingBeaconsInRegion: begin('range'),
      stopRangingBeaconsInRegion: end('range'),
      isRangingAvailable: hearsBeacons,
      getRangedRegions: regionsOf('range'),
    },
    stopApp: (app) => keep(({ call }) => call.app !== app),
  }
}

function hearsBeacons(): boolean {
  return Capacitor.getPlatform() === 'android'
}

function follow(watch: Watch, isInside: boolean): void {
  const { isInside: wasInside, region, call } = watch
  if (isInside === wasInside) return
  // Set before `tellState`, which reads it. If the first report finds no beacon, the app gets the
  // state `Outside` but no `ExitRegion`, because it was never inside.
  watch.isInside = isInside
  tellState(watch)
  if (isInside) call.event('EnterRegion', { region })
  else if (wasInside) call.event('ExitRegion', { region })
}

function tellState({ isInside, region, call }: Watch): void {
  const state = isInside === undefined ? 'Unknown' : isInside ? 'Inside' : 'Outside'
  call.event('RegionState', { region, state: `CLRegionState${state}` })
}

function regionIn({ beacon: given }: Parameters): Region {
  const { identifier, uuid, major, minor } = asRecord(given)
  // A major or minor that isn't a number is left out altogether, and `isIn` then takes any value
  // for it.
  return {
    identifier,
    uuid: plainText(uuid ?? ''),
    ...(typeof major === 'number' && { major }),
    ...(typeof minor === 'number' && { minor }),
  }
}

/** Each app has a region once for each kind of watch. */
function isSame(one: Watch, other: Watch): boolean {
  // Major and minor don't count here: a region with the same uuid and identifier but another major
  // replaces the earlier one.
  const isRegion =
    one.region.uuid.toLowerCase() === other.region.uuid.toLowerCase() &&
    one.region.identifier === other.region.identifier
  return isRegion && one.kind === other.kind && one.call.app === other.call.app
}

function isIn({ uuid, major, minor }: Beacon, region: Region): boolean {
  // Beacons have their uuid in lower case from `readFrame`, while the region keeps the app's
  // spelling for its events. An absent major or minor is replaced by the beacon's own, which
  // always matches.
  return (
    uuid === region.uuid.toLowerCase() &&
    (region.major ?? major) === major &&
    (region.minor ?? minor) === minor
  )
}

function readFrame(digits: string, rssi: number): Beacon | undefined {
  // Without a match the list is empty, so data of any other form gives undefined and `hear`
  // ignores it.
  const [, ...parts] = FRAME.exec(digits.toLowerCase()) ?? []
  if (parts.length === 0) return undefined
  const [major, minor, tx] = parts.slice(5).map((part) => Number.parseInt(part, 16)) as [
    number,
    number,
    number,
  ]
  // The byte is signed: `c5` is read as 197 and becomes 197 - 256 = -59, while values up to 127
  // stay as they are.
  return { uuid: parts.slice(0, 5).join('-'), major, minor, rssi, tx: tx > 127 ? tx - 256 : tx }
}
