// Talks to small devices near the phone. Apps name a device by its `address`; the phone calls that its id.

import { registerPlugin } from '@capacitor/core'
import { isRecord } from '../../common/values'
import type { AdapterOf, Operation, Parameters } from './adapter'
import type { DeviceCall } from './deviceCall'

type Result = Readonly<Record<string, unknown>> | undefined
type Plugin = Readonly<Record<string, (options?: object) => Promise<Result>>>

interface Listening {
  addListener(event: string, listener: (result: object) => void): Promise<{ remove(): Promise<void> }>
}

/** Its package belongs to shell/package.json. */
const BluetoothLe = registerPlugin<Plugin & Listening>('BluetoothLe')

/** These only have another name on the phone. */
const PASSED = {
  isEnabled: 'isEnabled',
  enable: 'enable',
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

export function ble(): AdapterOf<'ble'> {
  const connected = new Set<unknown>()
  let [isInitialized, isScanning] = [false, false]
  const passed = Object.entries(PASSED).map(([name, to]): [string, Operation] => [
    name,
    async (parameters) => {
      const options = optionsOf(parameters)
      if (to === 'disconnect') connected.delete(options.deviceId)
      return valueOf(await BluetoothLe[to]!(options))
    },
  ])
  const hasDevice = (parameters: Parameters): boolean => connected.has(optionsOf(parameters).deviceId)

  /** Answers once it has begun, and tells by events how it goes on. */
  const follow = async (
    call: DeviceCall,
    event: string,
    source: string,
    begin: Promise<Result>,
  ): Promise<object> => {
    await BluetoothLe.addListener(source, (result) => call.event(event, result))
    await begin
    return { status: event.toLowerCase() }
  }

  return {
    operations: {
      ...(Object.fromEntries(passed) as Record<keyof typeof PASSED, Operation>),
      async initialize(_parameters, call) {
        await BluetoothLe.initialize!()
        isInitialized = true
        return follow(call, 'Change', 'onEnabledChanged', BluetoothLe.startEnabledNotifications!())
      },
      isInitialized: () => isInitialized,
      isScanning: () => isScanning,
      hasPermission: () => isInitialized,
      /** The phone asks when it begins to look for devices. */
      requestPermission: () => BluetoothLe.initialize!().then(() => true),
      getAdapterInfo: async () => ({
        isInitialized,
        isScanning,
        isEnabled: valueOf(await BluetoothLe.isEnabled!()),
      }),
      startScan(parameters, call) {
        isScanning = true
        return follow(call, 'Scan', 'onScanResult', BluetoothLe.requestLEScan!(optionsOf(parameters)))
      },
      async stopScan() {
        isScanning = false
        await BluetoothLe.stopLEScan!()
        return { status: 'scanStopped' }
      },
      async connect(parameters, call) {
        const options = optionsOf(parameters)
        const begin = BluetoothLe.connect!(options)
        const result = await follow(call, 'Connect', `disconnected|${String(options.deviceId)}`, begin)
        connected.add(options.deviceId)
        return result
      },
      reconnect: async (parameters) => {
        await BluetoothLe.connect!(optionsOf(parameters))
        connected.add(optionsOf(parameters).deviceId)
        return { status: 'connect' }
      },
      subscribe(parameters, call) {
        const options = optionsOf(parameters)
        const source = ['notification', options.deviceId, options.service, options.characteristic].join('|')
        return follow(call, 'Subscribe', source, BluetoothLe.startNotifications!(options))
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
  }
}

function optionsOf({ params }: Parameters): Readonly<Record<string, unknown>> {
  const { address, ...others } = isRecord(params) ? params : {}
  return address === undefined ? others : { ...others, deviceId: address }
}

/** The phone wraps single values. */
function valueOf(result: Result): unknown {
  return result && 'value' in result && Object.keys(result).length === 1 ? result.value : result
}
