// Talks to small devices near the phone. Apps name a device by its `address`; the phone calls that its id.

import { registerPlugin } from '@capacitor/core'
import type { PluginListenerHandle } from '@capacitor/core'
import { asRecord } from '../../common/values'
import type { LauncherApp } from '../apps/app'
import { inBackground } from '../launcher/background'
import type { Launcher } from '../launcher/launcher'
import type { AdapterOf, Operation, Parameters } from './adapter'
import type { DeviceCall } from './deviceCall'

type Result = Readonly<Record<string, unknown>> | undefined
/**
 * Any name fits this index signature, so the compiler doesn't notice a misspelt phone method. It
 * fails when it is called.
 */
type Plugin = Readonly<Record<string, (options?: object) => Promise<Result>>>

interface Listening {
  addListener(event: string, listener: (result: object | null) => void): Promise<PluginListenerHandle>
}

/** Its package belongs to shell/package.json. */
const BluetoothLe = registerPlugin<Plugin & Listening>('BluetoothLe')

/** These only have another name on the phone. */
const PASSED = {
  enable: 'requestEnable',
  disable: 'disable',
  isLocationEnabled: 'isLocationEnabled',
  requestLocation: 'openLocationSettings',
  retrieveConnected: 'getConnectedDevices',
  disconnect: 'disconnect',
  close: 'disconnect',
  rssi: 'readRssi',
  mtu: 'getMtu',
  requestConnectionPriority: 'requestConnectionPriority',
  isBonded: 'isBonded',
  discover: 'getServices',
  services: 'getServices',
  characteristics: 'getServices',
  descriptors: 'getServices',
  read: 'read',
  write: 'write',
  readDescriptor: 'readDescriptor',
  writeDescriptor: 'writeDescriptor',
  unsubscribe: 'stopNotifications',
} as const

/**
 * The sets and flags below belong to one call of `ble`, not to an app: when one app connects a
 * device or starts a scan, the others that use this adapter see it too.
 */
export function ble({ system }: Launcher): AdapterOf<'ble'> {
  // Ids are compared exactly as apps write them, so `a1` and `A1` count as two devices here.
  const connected = new Set<unknown>()
  let [isInitialized, isScanning] = [false, false]
  const passed = Object.entries(PASSED).map(([name, to]): [string, Operation] => [
    name,
    async (parameters) => {
      const options = optionsOf(parameters)
      // Both `disconnect` and `close` come here. The device is forgotten before the phone is
      // asked, so it counts as gone even if that call fails.
      if (to === 'disconnect') connected.delete(options.deviceId)
      return valueOf(await BluetoothLe[to]!(options))
    },
  ])
  const initialize = async (): Promise<void> => {
    await BluetoothLe.initialize!()
    // Set after the phone has answered, so a failed start leaves it false and `isEnabled` keeps
    // answering false without asking.
    isInitialized = true
  }
  /** Before that, the phone doesn't say. */
  const isEnabled = async (): Promise<unknown> => isInitialized && valueOf(await BluetoothLe.isEnabled!())
  // Answers from the set, without asking the phone.
  const hasDevice = (parameters: Parameters): boolean => connected.has(optionsOf(parameters).deviceId)

  /** What apps hear of, by the app and the phone's event. */
  const heard = new Map<string, { app: LauncherApp; listener: PluginListenerHandle }>()

  /** Tells the app by events how it goes on. The first one, which is the answer, too, says that it has begun. */
  const follow = async (
    call: DeviceCall,
    { event, status, source }: { event: string; status: string; source: string },
    begin: () => Promise<Result>,
    tell = (result: object | null): unknown => result,
  ): Promise<object> => {
    // One listener is kept for an app and a source, so following the same source again replaces
    // the earlier listener.
    const key = `${call.app.name} ${source}`
    // Without this, an app that scans or connects a second time would hear each event twice.
    await heard.get(key)?.listener.remove()
    // Listening comes before `begin`, so that nothing the phone tells right after the start is
    // lost.
    const listener = await BluetoothLe.addListener(source, (result) => call.event(event, tell(result)))
    // Kept before `begin` runs, so that `stopApp` or a repeated call can still remove the listener
    // if the start fails.
    heard.set(key, { app: call.app, listener })
    await begin()
    call.event(event, { status })
    return { status }
  }
  const connect = async (parameters: Parameters, call: DeviceCall): Promise<object> => {
    const options = optionsOf(parameters)
    const { deviceId } = options
    const source = `disconnected|${String(deviceId)}`
    const begin = async (): Promise<Result> => {
      // An iPhone forgets at its start whom it has met.
      if (system === 'ios') await BluetoothLe.getDevices!({ deviceIds: [deviceId] })
      return BluetoothLe.connect!(options)
    }
    // With the address `A1` the app first hears `{ status: 'connected' }`, and `{ status:
    // 'disconnected', address: 'A1' }` once the phone reports the loss. This callback also takes
    // the device out of the set when the link breaks without the app asking for it.
    const result = await follow(call, { event: 'Connect', status: 'connected', source }, begin, () => {
      connected.delete(deviceId)
      return { status: 'disconnected', address: deviceId }
    })
    // Reached when `follow` has succeeded; a refused connection throws before this and leaves the
    // device out.
    connected.add(deviceId)
    return result
  }

  return {
    operations: {
      ...(Object.fromEntries(passed) as Record<keyof typeof PASSED, Operation>),
      async initialize(_parameters, call) {
        // This is the function above, not this method: a method's short form doesn't bring its
        // name into scope.
        await initialize()
        const news = { event: 'Change', status: 'initialized', source: 'onEnabledChanged' }
        return follow(call, news, () => BluetoothLe.startEnabledNotifications!())
      },
      isInitialized: () => isInitialized,
      isEnabled,
      isScanning: () => isScanning,
      // Doesn't ask the phone: a successful `initialize` counts as the permission.
      hasPermission: () => isInitialized,
      /** The phone asks when it begins to look for devices. */
      requestPermission: () => initialize().then(() => true),
      getAdapterInfo: async () => ({ isInitialized, isScanning, isEnabled: await isEnabled() }),
      async startScan(parameters, call) {
        const news = { event: 'Scan', status: 'scanStarted', source: 'onScanResult' }
        const begin = (): Promise<Result> => BluetoothLe.requestLEScan!(optionsOf(parameters))
        const result = await follow(call, news, begin, withAddress)
        // Set once the scan has begun, so a refused scan doesn't count as running.
        isScanning = true
        return result
      },
      async stopScan() {
        // Cleared before the phone is asked. The listener for results stays until the app scans
        // again or is stopped.
        isScanning = false
        await BluetoothLe.stopLEScan!()
        return { status: 'scanStopped' }
      },
      connect,
      reconnect: connect,
      subscribe(parameters, call) {
        const options = optionsOf(parameters)
        const { deviceId, service, characteristic } = options
        // The phone writes these ids in small letters.
        const source = `notification|${String(deviceId)}|${`${String(service)}|${String(characteristic)}`.toLowerCase()}`
        const news = { event: 'Subscribe', status: 'subscribed', source }
        return follow(call, news, () => BluetoothLe.startNotifications!(options))
      },
      async bond(parameters, call) {
        await BluetoothLe.createBond!(optionsOf(parameters))
        call.event('Bond', { status: 'bonded' })
        return { status: 'bonded' }
      },
      /** Only the phone's own settings can do that. */
      unbond: () => BluetoothLe.openBluetoothSettings!(),
      isConnected: hasDevice,
      wasConnected: hasDevice,
      isDiscovered: hasDevice,
    },
    stopApp(app) {
      // A Map may lose entries while it is walked through. Apps are compared as objects here, not
      // by the name within the key.
      for (const [key, { listener, ...each }] of heard) {
        if (each.app !== app) continue
        heard.delete(key)
        inBackground(listener.remove())
      }
    },
  }
}

function optionsOf({ params }: Parameters): Readonly<Record<string, unknown>> {
  const { address, ...others } = asRecord(params)
  // `{ address: 'A1', value: 'x' }` becomes `{ value: 'x', deviceId: 'A1' }`. Without an address
  // the other options go on unchanged.
  return address === undefined ? others : { ...others, deviceId: address }
}

/** Of a device that has been found. */
function withAddress(result: object | null): object {
  const { device, ...others } = asRecord(result)
  const { deviceId, name } = asRecord(device)
  // `{ device: { deviceId: 'A1', name: 'Lamp' }, rssi: -60 }` keeps its fields and gains `address:
  // 'A1'` and `name: 'Lamp'`. The device's name comes last, so it wins over a `name` in the result
  // itself.
  return { ...others, device, address: deviceId, name }
}

/** The phone wraps single values. */
function valueOf(result: Result): unknown {
  // `{ value: -60 }` becomes -60, while an object with a second key, or no result, is returned as
  // it is.
  return result && 'value' in result && Object.keys(result).length === 1 ? result.value : result
}
