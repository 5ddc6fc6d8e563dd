// What a phone finds near it: tags, beacons and small devices.

import { expect, test } from 'vitest'
import { callPlugin, heardBy } from '../../test/support/launcherPages'
import type { PhonePlugin } from '../../test/support/playedPhone'
import { nothing, pluginPhones } from '../../test/support/pluginPhones'

const { open } = pluginPhones()

test('the first tag that comes is written, and the next one read', async () => {
  const { phone, app } = await open({
    CapacitorNfc: { startScanning: nothing, stopScanning: nothing, write: nothing, makeReadOnly: nothing },
  })
  // Both wishes are for the same tag: `fulfil` writes first and makes it read-only afterwards,
  // since the other order would lock the tag before the text is on it.
  await callPlugin(app, 'nfc', 'listen', { type: 'tag', options: { write: 'Ciao', makeReadOnly: true } })
  // The last byte, 236, isn't complete UTF-8. A record that was decoded and encoded again would
  // come back changed, so this one shows that old records are handed on byte for byte.
  const known = { tnf: 1, type: [84], id: [], payload: [2, 105, 116, 83, 236] }
  const event = { type: 'tag', tag: { id: [1, 255], ndefMessage: [known] } }
  await phone.fire('CapacitorNfc', 'nfcEvent', event)
  // Only the last thing done is told, so `ok-wrote:Ciao` doesn't appear.
  await expect.poll(() => heardBy(app, 'device-nfc')).toContainEqual({ id: 'onTag', content: 'ok-readonly' })
  const { options } = phone.asked.find(({ call }) => call === 'CapacitorNfc.write')!
  // Without `erase` the old record stays in front. The new payload is 2, the length of "en", then
  // the two letters of "en" and the four of "Ciao".
  expect(options).toMatchObject({ records: [known, { payload: [2, 101, 110, 67, 105, 97, 111] }] })
  const text = { ...known, payload: [2, 105, 116, 67, 105, 97, 111] }
  // The first tag has used up the wishes, so this one is described. Its payload starts with 2, so
  // two bytes of language are skipped and "Ciao" is left. The id 1, 255 becomes `01ff`.
  await phone.fire('CapacitorNfc', 'nfcEvent', { type: 'tag', tag: { id: [1, 255], ndefMessage: [text] } })
  await expect
    .poll(async () => (await heardBy(app, 'device-nfc')).at(-1)?.content)
    .toMatchObject({ eventType: 'tag', id: '01ff', textMessage: ['Ciao'] })
})

test('an iPhone looks for the next tag after each, and tells once of one that stays there', async () => {
  const plugins = {
    CapacitorNfc: { startScanning: nothing, stopScanning: nothing },
    NextTag: { find: nothing },
  }
  const { phone, app } = await open(plugins, 'ios')
  // The clock stands still, because a tag that comes again after two seconds is told again.
  await phone.page.evaluate((now) => void (Date.now = () => now), Date.now())
  await callPlugin(app, 'nfc', 'listen', { type: 'tag' })
  const searches = (): number => phone.asked.filter(({ call }) => call === 'NextTag.find').length
  // The second event repeats the id with no time passed, so it isn't told, yet the search for the
  // next tag goes on.
  for (const [index, id] of [1, 1, 2].entries()) {
    await phone.fire('CapacitorNfc', 'nfcEvent', { type: 'tag', tag: { id: [id] } })
    // Also keeps the events in order: `former` is set before `NextTag.find` is called, so once the
    // search is counted the next event is compared with the right id.
    await expect.poll(searches).toBe(index + 1)
  }
  const told = (await heardBy(app, 'device-nfc')).filter(({ id }) => id === 'onTag')
  expect(told.map(({ content }) => content)).toMatchObject([{ id: '01' }, { id: '02' }])
})

/** Phones say nothing of their Bluetooth before an app has asked for it. */
function bluetooth(): PhonePlugin {
  // Belongs to one call of `bluetooth`, so each test starts with a phone that isn't initialized.
  let isInitialized = false
  return {
    initialize: () => void (isInitialized = true),
    isEnabled() {
      if (!isInitialized) throw new Error('Bluetooth LE not initialized.')
      return { value: true }
    },
  }
}

test('an app that looks for devices twice hears of each once, and of lost connections', async () => {
  let isAllowed = false
  // Reads `isAllowed` at each call, which lets the test grant the permission later on the same
  // phone.
  const requestLEScan = (): void => {
    if (!isAllowed) throw new Error('Permission denied.')
  }
  const { phone, app } = await open({ BluetoothLe: { ...bluetooth(), requestLEScan, connect: nothing } })
  const ask = (method: string, params = {}): Promise<unknown> => callPlugin(app, 'ble', method, { params })
  expect(await ask('startScan')).toHaveProperty('error')
  // The played phone either throws or says true, so the false for `isEnabled` is the adapter's own
  // answer.
  expect([await ask('isScanning'), await ask('isEnabled')]).toEqual([{ result: false }, { result: false }])
  isAllowed = true
  await ask('requestPermission')
  expect([await ask('hasPermission'), await ask('isEnabled')]).toEqual([{ result: true }, { result: true }])
  await ask('startScan')
  expect(await ask('startScan')).toEqual({ result: { status: 'scanStarted' } })
  await phone.fire('BluetoothLe', 'onScanResult', { device: { deviceId: 'A' } })
  await ask('connect', { address: 'A' })
  // The name of this event carries the device's id after the bar, so it concerns device A alone.
  await phone.fire('BluetoothLe', 'disconnected|A')
  expect(await ask('isConnected', { address: 'A' })).toEqual({ result: false })
  const told = (await heardBy(app, 'device-ble')).filter(({ id }) => id.startsWith('on'))
  // The first two messages are left out unchecked. The rest must match exactly, so a second
  // `onScan` for device A, after two calls of `startScan`, would fail here.
  expect(told.slice(2)).toEqual([
    { id: 'onScan', content: { device: { deviceId: 'A' }, address: 'A' } },
    { id: 'onConnect', content: { status: 'connected' } },
    { id: 'onConnect', content: { status: 'disconnected', address: 'A' } },
  ])
})

test('an app hears when the phone comes to a beacon and which ones are near, until it has ended', async () => {
  const { phone, app } = await open({
    BluetoothLe: { ...bluetooth(), requestLEScan: nothing, stopLEScan: nothing },
  })
  expect(await callPlugin(app, 'beacon', 'isBluetoothEnabled')).toEqual({ result: true })
  const uuid = 'F7826DA6-4FA2-4E98-8024-BC5B71E0893E'
  const ask = (method: string, more = {}): Promise<unknown> =>
    callPlugin(app, 'beacon', method, { beacon: { identifier: 'door', uuid, ...more } })
  await ask('startMonitoringForRegion')
  await ask('startRangingBeaconsInRegion', { major: 1 })
  for (const minor of ['0002', '0003']) {
    // The frame holds the uuid without dashes, then major and minor as four hex digits each. The
    // last byte, c5, is 197, or -59 as a signed byte, which is the `tx` expected below.
    const frame = `0215${uuid.replaceAll('-', '')}0001${minor}c5`
    await phone.fire('BluetoothLe', 'onScanResult', { rssi: -60, manufacturerData: { 76: frame } })
  }
  // Takes the latest message of a kind, because an earlier range may list only the first of the
  // two beacons.
  const heard = async (id: string): Promise<unknown> =>
    (await heardBy(app, 'device-beacon')).findLast((message) => message.id === id)?.content
  await expect.poll(() => heard('onEnterRegion')).toMatchObject({ region: { identifier: 'door', uuid } })
  // Beacons are told with the uuid in small letters, while the region above keeps it as the app
  // wrote it.
  const near = { uuid: uuid.toLowerCase(), major: 1, rssi: -60, tx: -59 }
  await expect
    .poll(() => heard('onBeaconRange'))
    .toMatchObject({
      beacons: [
        { ...near, minor: 2 },
        { ...near, minor: 3 },
      ],
    })
  await ask('stopMonitoringForRegion')
  await ask('stopRangingBeaconsInRegion')
  // Looked at only after both stops, so this doesn't tell which of them ends the scan.
  await expect.poll(() => phone.asked.map(({ call }) => call)).toContain('BluetoothLe.stopLEScan')
})
