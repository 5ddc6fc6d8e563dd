// Devices that no browser has, and things that it does by itself. Each operation has one answer, whatever it is asked.

import type { PluginClass } from '../shellEmulator'
import type { PluginRequest } from '../pluginRequest'

/** Answers with the value. */
const value =
  (result?: unknown) =>
  (request: PluginRequest): void =>
    request.setResult(result)
/** Nobody waits for these. */
const silence = (): void => undefined

/**
 * Made once, so each `record` or `list` answer hands over the same object or array: a receiver in
 * this page that changed it would change later answers too. `nothing` does answer, with undefined,
 * whereas `silence` never touches the request.
 */
const [yes, record, list, nothing] = [value(true), value({}), value([]), value()]

type Operation = (request: PluginRequest) => void

/**
 * Turns a table of operations into something that `new` accepts; instances find the operations
 * through the prototype. It has to be a plain function: an arrow function can't be constructed,
 * and the prototype of a class can't be replaced. Constructor arguments are ignored, so these
 * plugins keep no state.
 */
function plugin(operations: Readonly<Record<string, Operation>>): PluginClass {
  function FixedPlugin(): void {}
  FixedPlugin.prototype = operations
  return FixedPlugin as unknown as PluginClass
}

export const Beacon = plugin({
  getAuthorizationStatus: value(''),
  requestWhenInUseAuthorization: silence,
  requestAlwaysAuthorization: silence,
  isAdvertisingAvailable: yes,
  isAdvertising: yes,
  startAdvertising: silence,
  stopAdvertising: silence,
  startMonitoringForRegion: silence,
  stopMonitoringForRegion: silence,
  // The one operation here that answers with an event instead of a result. The state is empty, so
  // it names no region.
  requestStateForRegion: (request) => request.event('RegionState', {}),
  getMonitoredRegions: list,
  startRangingBeaconsInRegion: silence,
  stopRangingBeaconsInRegion: silence,
  isRangingAvailable: yes,
  getRangedRegions: list,
  isBluetoothEnabled: yes,
  enableBluetooth: silence,
  disableBluetooth: silence,
})

/**
 * Questions about state or permission get true, and most actions an empty record. A scan is
 * answered at once with undefined and reports no device.
 */
export const Ble = plugin({
  initialize: record,
  enable: silence,
  disable: silence,
  getAdapterInfo: record,
  isInitialized: yes,
  isEnabled: yes,
  hasPermission: yes,
  requestPermission: yes,
  isLocationEnabled: yes,
  requestLocation: record,
  startScan: nothing,
  stopScan: nothing,
  retrieveConnected: record,
  isScanning: record,
  connect: record,
  reconnect: record,
  disconnect: record,
  close: record,
  rssi: record,
  mtu: record,
  requestConnectionPriority: record,
  wasConnected: yes,
  isConnected: yes,
  bond: nothing,
  unbond: nothing,
  isBonded: yes,
  discover: record,
  services: record,
  characteristics: record,
  descriptors: record,
  isDiscovered: record,
  read: record,
  subscribe: record,
  unsubscribe: record,
  write: record,
  readDescriptor: record,
  writeDescriptor: record,
})

/**
 * Permission is granted, but nothing is stored: after `createEvent` has answered, `findEvent`
 * still gives an empty list.
 */
export const Calendar = plugin({
  hasPermission: yes,
  requestPermission: yes,
  listCalendars: list,
  createCalendar: value(''),
  deleteCalendar: value(''),
  openCalendar: value(''),
  listEventsInRange: list,
  findAllEventsInNamedCalendar: list,
  findEvent: list,
  createEvent: value(''),
  deleteEvent: value(''),
  modifyEvent: value(''),
})

/**
 * A search finds nobody. `create` answers undefined, while the operations on an existing contact
 * answer null.
 */
export const Contacts = plugin({
  find: list,
  create: nothing,
  read: value(null),
  update: value(null),
  delete: value(null),
})

/**
 * The request is left without a result, so code that waited for one would wait for good.
 */
export const Haptic = plugin({ feedback: silence })

/**
 * Both answer at once with undefined; no document is made.
 */
export const Pdf = plugin({ fromData: nothing, fromURL: nothing })

/**
 * Reports success although no message leaves the page.
 */
export const Sms = plugin({ send: value('OK'), hasPermission: yes })

/** The page has an engine of its own, and never asks this one. */
export const Sqlite = plugin({
  openDatabase: value('page'),
  closeDatabase: nothing,
  deleteDatabase: nothing,
  query: record,
})

/**
 * Calls are accepted and have no effect on the page.
 */
export const StatusBar = plugin({
  show: silence,
  hide: silence,
  setBackgroundColor: silence,
  overlaysWebView: silence,
})
