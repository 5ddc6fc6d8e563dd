// Adapters that the launcher of this app doesn't offer. A phone answers as its plugins do.

import { copyFile, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Browser, Frame } from 'playwright-core'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { launchBrowser } from '../../test/support/browser'
import { startTestServer } from '../../test/support/httpServer'
import { callPlugin, heardBy, serveLauncher, smallAppIn } from '../../test/support/launcherPages'
import type { LauncherPages } from '../../test/support/launcherPages'
import { PATIENCE } from '../../test/support/patience'
import { playPhone } from '../../test/support/playedPhone'
import type { PhonePlugin, PlayedPhone } from '../../test/support/playedPhone'
import { ADAPTERS } from './adapters'
import { momentOf } from './calendar'

let browser: Browser
let pages: LauncherPages
beforeAll(async () => {
  const plugins = {
    ...Object.fromEntries([...ADAPTERS.keys()].map((name) => [name, {}])),
    Facebook: { appId: '123', clientToken: 'public' },
    Notification: { androidPush: false },
  }
  ;[browser, pages] = await Promise.all([launchBrowser(), serveLauncher({ plugins })])
})
afterAll(async () => {
  await browser.close()
  await pages.close()
})

const nothing = (): undefined => undefined

interface Opened {
  phone: PlayedPhone
  app: Frame
}

async function start(plugins: Record<string, PhonePlugin>, system?: 'ios'): Promise<Opened> {
  const phone = await playPhone(browser, pages.address, plugins, system)
  const app = await smallAppIn(phone.page)
  return { phone, app }
}

async function open(plugins: Record<string, PhonePlugin>, system?: 'ios'): Promise<Opened> {
  const opened = await start(plugins, system)
  onTestFinished(() => opened.phone.close())
  return opened
}

/** For all calls that only have other words on the phone. */
let shared: Promise<Opened> | undefined
afterAll(async () => (await shared)?.phone.close())

const WORDS: Record<string, PhonePlugin> = {
  Haptics: {
    vibrate: nothing,
    impact: nothing,
    selectionStart: nothing,
    selectionChanged: nothing,
    selectionEnd: nothing,
  },
  BatteryOptimization: { isBatteryOptimizationEnabled: () => ({ enabled: true }) },
  NativeBiometric: { getSecureData: () => ({ value: 'secret' }) },
  Preferences: { get: () => ({ value: 'dark' }) },
  AppLauncher: { openUrl: () => ({ completed: true }) },
  CapacitorCalendar: { createCalendar: () => ({ id: 'c' }) },
  CapacitorBarcodeScanner: { scanBarcode: () => ({ ScanResult: '8001' }) },
  BluetoothLe: { read: () => ({ value: 'ff' }) },
  TextToSpeech: { speak: nothing },
  SocialLogin: { initialize: nothing },
}

type Row = [
  plugin: string,
  method: string,
  parameters: object,
  asked: string,
  options: object,
  result: unknown,
]

test.each<Row>([
  ['vibration', 'vibrate', { time: 50 }, 'Haptics.vibrate', { duration: 50 }, undefined],
  ['haptic', 'feedback', { type: 'impact', style: 'heavy' }, 'Haptics.impact', { style: 'HEAVY' }, undefined],
  ['haptic', 'feedback', { type: 'acoustic' }, 'Haptics.selectionChanged', {}, undefined],
  [
    'preferences',
    'isIgnoringBatteryOptimizations',
    {},
    'BatteryOptimization.isBatteryOptimizationEnabled',
    {},
    false,
  ],
  [
    'touchid',
    'verify',
    { key: 'a', message: 'Why' },
    'NativeBiometric.getSecureData',
    { key: 'a', reason: 'Why', title: 'Why' },
    'secret',
  ],
  ['preferences', 'fetch', { key: 'a' }, 'Preferences.get', { key: 'a' }, 'dark'],
  [
    'sms',
    'send',
    { number: '+39 1', message: 'è' },
    'AppLauncher.openUrl',
    { url: 'sms:%2B39%201?body=%C3%A8' },
    'ok',
  ],
  [
    'calendar',
    'createCalendar',
    { calendarName: 'Turni' },
    'CapacitorCalendar.createCalendar',
    { title: 'Turni', accountName: 'Brisella', ownerAccount: 'Brisella' },
    'c',
  ],
  [
    'barcodeScanner',
    'scan',
    {},
    'CapacitorBarcodeScanner.scanBarcode',
    {
      hint: 17,
      cameraDirection: 1,
      scanOrientation: 3,
      scanInstructions: ' ',
      scanButton: false,
      scanText: ' ',
    },
    '8001',
  ],
  [
    'ble',
    'read',
    { params: { address: 'A', service: 's' } },
    'BluetoothLe.read',
    { deviceId: 'A', service: 's' },
    'ff',
  ],
  [
    'speech',
    'speak',
    { msg: { text: 'Ciao', locale: 'it-IT' } },
    'TextToSpeech.speak',
    { text: 'Ciao', lang: 'it-IT' },
    true,
  ],
  [
    'facebook',
    'init',
    { appId: '1' },
    'SocialLogin.initialize',
    { facebook: { appId: '123', clientToken: 'public' } },
    'OK',
  ],
])('%s.%s asks the phone in its words', async (plugin, method, parameters, asked, options, result) => {
  const { phone, app } = await (shared ??= start(WORDS))
  expect(await callPlugin(app, plugin, method, parameters)).toEqual({ result })
  expect(phone.asked).toContainEqual({ call: asked, options })
})

test('an Android phone without a push service is never asked for messages', async () => {
  const { phone, app } = await open({ PushNotifications: { requestPermissions: nothing, register: nothing } })
  expect(await callPlugin(app, 'notification', 'register')).toHaveProperty('error')
  expect(phone.asked.map(({ call }) => call)).not.toContain('PushNotifications.register')
})

test('a phone tells how it moves', async () => {
  const { phone, app } = await open({})
  const asked = callPlugin(app, 'accelerometer', 'getCurrentAcceleration')
  await phone.page.evaluate(() => {
    const motion = { accelerationIncludingGravity: { x: 1, y: 2, z: 9 } }
    setInterval(() => dispatchEvent(new DeviceMotionEvent('devicemotion', motion)), 50)
  })
  expect(await asked).toMatchObject({ result: { x: 1, y: 2, z: 9 } })
})

test('a phone that shows its owner a notice follows him while he does something else', async () => {
  const { phone, app } = await open({ BackgroundGeolocation: { start: nothing, stop: nothing } })
  const options = { distanceFilter: 5 }
  await callPlugin(app, 'backgroundLocation', 'configure', { options })
  await callPlugin(app, 'backgroundLocation', 'start')
  expect(phone.asked).toContainEqual({
    call: 'BackgroundGeolocation.start',
    options: expect.objectContaining({
      ...options,
      backgroundMessage: expect.any(String) as string,
    }) as object,
  })
})

test('an app that could not be followed hears so at each try', async () => {
  const { app } = await open({})
  const start = (): Promise<unknown> => callPlugin(app, 'backgroundLocation', 'start')
  expect(await start()).toHaveProperty('error')
  expect(await start()).toHaveProperty('error')
})

test('a page becomes a PDF file with the pictures of its site', async () => {
  const { phone, app } = await open({})
  await copyFile('resources/app-icon.png', join(pages.folder, 'logo.png'))
  await writeFile(
    join(pages.folder, 'bill.html'),
    '<h1>Conto</h1><img src="logo.png" style="height: 1500px; width: 700px">',
  )
  const url = new URL('/bill.html', pages.address).href
  const { result } = (await callPlugin(app, 'pdf', 'fromURL', { url })) as { result: string }
  const file = Buffer.from(result, 'base64').toString('latin1')
  expect(file.match(/\/Type\/Page\//g)).toHaveLength(2)
  const places = Array.from(file.matchAll(/^(\d{10}) 00000 n/gm), ([, place]) => Number(place))
  expect(places.map((place) => file.slice(place, file.indexOf(' ', place)))).toEqual(
    places.map((_, index) => String(index + 1)),
  )
  const [, first] = /DCTDecode\/Length \d+>>stream\n([^]*?)\nendstream/.exec(file)!
  const colour = await phone.page.evaluate(async (jpeg) => {
    const picture = await createImageBitmap(await (await fetch(`data:image/jpeg;base64,${jpeg}`)).blob())
    const canvas = Object.assign(document.createElement('canvas'), { width: 1, height: 1 })
    canvas.getContext('2d')!.drawImage(picture, -picture.width / 2, -300)
    return [...canvas.getContext('2d')!.getImageData(0, 0, 1, 1).data]
  }, Buffer.from(first!, 'latin1').toString('base64'))
  // The ground of the icon is yellow.
  expect(colour[2]).toBeLessThan(50)
})

test('other apps of the phone get copies of the files that an app shares', async () => {
  const { phone, app } = await open({ Share: { share: () => ({ activityType: 'mail' }) } })
  await writeFile(join(pages.folder, 'menu.pdf'), 'pizza')
  const url = new URL('/menu.pdf?day=1', pages.address).href
  const shared = { options: { message: 'Ciao', files: [url] } }
  expect(await callPlugin(app, 'socialSharing', 'shareWithOptions', shared)).toEqual({
    result: { completed: true, app: 'mail' },
  })
  const { options } = phone.asked.find(({ call }) => call === 'Share.share')!
  const { text, files } = options as { text: string; files: [string] }
  expect([text, await readFile(new URL(files[0]), 'utf8')]).toEqual(['Ciao', 'pizza'])
  expect(files[0]).toContain('/CACHE/')

  // An address may name any file of the phone.
  const own = join(phone.files, 'LIBRARY_NO_CLOUD/fs/VYK')
  for (const path of [`${own}/../shop/diary`, `${own}/..%2Fshop/diary`, `${phone.files}/diary?/fs/VYK/`]) {
    const named = { options: { files: [new URL(`/_capacitor_file_${path}`, pages.address).href] } }
    expect(await callPlugin(app, 'socialSharing', 'shareWithOptions', named)).toEqual({
      error: 'Invalid path',
    })
  }
})

test('a picture is taken on the phone, and saved to its gallery', async () => {
  const { phone, app } = await open({
    Camera: {
      takePhoto: () => ({ uri: `file://${taken}`, webPath: `/_capacitor_file_${taken}`, saved: false }),
    },
    Media: {
      getAlbumsPath: () => ({ path: '/media' }),
      createAlbum: () => {
        throw new Error('Album already exists')
      },
      savePhoto: nothing,
    },
  })
  const taken = join(phone.files, 'taken.png')
  await copyFile('resources/app-icon.png', taken)
  await callPlugin(app, 'camera', 'getPicture', { options: { targetWidth: 800 } })
  const { options } = phone.asked.find(({ call }) => call === 'Camera.takePhoto')!
  expect(options).toMatchObject({ targetWidth: 800, targetHeight: 800, correctOrientation: true })
  const path = 'uploaded/taken.png'
  const [notice] = await heardBy(app, 'device-camera')
  expect(notice).toMatchObject({ id: 'onPreUpload', content: { file: [{ path }] } })

  expect(await callPlugin(app, 'camera', 'saveImageToGallery', { path })).toEqual({ result: true })
  const picture = await readFile(taken, 'base64')
  expect(phone.asked).toContainEqual({
    call: 'Media.savePhoto',
    options: { path: `data:image/png;base64,${picture}`, albumIdentifier: '/media/Brisella' },
  })
})

test('a picture from the gallery has the size that the app wants, whatever its owner calls it', async () => {
  const { phone, app } = await open({
    Camera: {
      // Android gives the path as it is, also within the address.
      chooseFromGallery: () => ({ results: [{ uri: chosen, webPath: `/_capacitor_file_${chosen}` }] }),
    },
  })
  const name = 'Sconto 50% #1.png'
  const chosen = join(phone.files, name)
  await copyFile('resources/app-icon.png', chosen)
  const options = { sourceType: 'photolibrary', targetWidth: 100 }
  await callPlugin(app, 'camera', 'getPicture', { options })
  const picture = await readFile(join(phone.files, 'LIBRARY_NO_CLOUD/fs/VYK/uploaded', name))
  const [width, height] = [16, 20].map((place) => picture.readUInt32BE(place))
  expect([width, height]).toEqual([100, 100])
})

test('a screenshot has the format and the size that the app wants', async () => {
  const { phone, app } = await open({ Screenshot: { take: () => ({ uri: `file://${taken}` }) } })
  const taken = join(phone.files, 'screen.png')
  await copyFile('resources/app-icon.png', taken)
  const sizeWith = async (options: object): Promise<[path: string, size: number]> => {
    await callPlugin(app, 'camera', 'getScreenshot', { options })
    const { content } = (await heardBy(app, 'device-camera')).findLast(({ id }) => id === 'onPreUpload')!
    const [{ path }] = (content as { file: [{ path: string }] }).file
    return [path, (await readFile(join(phone.files, 'LIBRARY_NO_CLOUD/fs/VYK', path))).length]
  }
  const [path, usual] = await sizeWith({})
  const [, small] = await sizeWith({ quality: 10 })
  expect(path).toBe('uploaded/screen.jpg')
  expect(small).toBeLessThan(usual)
  expect(await sizeWith({ format: 'png' })).toEqual(['uploaded/screen.png', expect.any(Number)])
})

interface SentFile {
  url: string
  path: string
  mimeType: string
  fileKey: string
}

/** As the phone does it, which tells how far it has got. */
async function sendFile(phone: PlayedPhone, { url, path, mimeType, fileKey }: SentFile): Promise<object> {
  await phone.fire('FileTransfer', 'progress', { url, bytes: 1, contentLength: 2, lengthComputable: true })
  const form = new FormData()
  const content = await readFile(path.replace('file://', ''))
  form.append(fileKey, new Blob([content], { type: mimeType }), path.replace(/^.*\//, ''))
  const answer = await fetch(url, { method: 'POST', body: form })
  return { responseCode: String(answer.status), response: await answer.text() }
}

test('pictures and sounds are sent where the app wants them', async () => {
  const server = await startTestServer()
  onTestFinished(() => server.close())
  const { phone, app } = await open({
    Camera: { takePhoto: () => ({ uri: `file://${taken}`, webPath: `/_capacitor_file_${taken}` }) },
    FileTransfer: { uploadFile: (options: SentFile) => sendFile(phone, options) },
  })
  const taken = join(phone.files, 'la foto.png')
  await copyFile('resources/app-icon.png', taken)
  const url = `${server.origin}/echo?old=1`

  await callPlugin(app, 'camera', 'getPicture', { options: { id: '7', upload: { url, cmd: 'shop=1' } } })
  const sent = (await heardBy(app, 'device-camera')).find(({ id }) => id === 'onTransfer')!
  expect(sent.content).toMatchObject({ id: '7', fileName: 'la foto.png', responseCode: 200 })
  const halfway = { loaded: 1, total: 2, lengthComputable: true }
  expect(await heardBy(app, 'device-camera')).toContainEqual({ id: 'onProgress', content: halfway })
  const { responseText } = sent.content as { responseText: string }
  expect(JSON.parse(responseText)).toMatchObject({
    url: '/echo?mode=rest&shop=1',
    body: expect.stringMatching(/filename="la foto.png"\s+content-type: image\/png/i) as string,
  })

  const sound = { src: 'uploaded/la foto.png', options: { url, fileName: 'note.m4a' } }
  const { result } = (await callPlugin(app, 'media', 'upload', sound)) as { result: { response: string } }
  expect(JSON.parse(result.response)).toMatchObject({
    url: '/echo?mode=rest&audio',
    body: expect.stringMatching(/filename="note.m4a"\s+content-type: audio\/m4a/i) as string,
  })
})

test('the first tag that comes is written, and the next one read', async () => {
  const { phone, app } = await open({
    CapacitorNfc: { startScanning: nothing, stopScanning: nothing, write: nothing, makeReadOnly: nothing },
  })
  await callPlugin(app, 'nfc', 'listen', { type: 'tag', options: { write: 'Ciao', makeReadOnly: true } })
  const known = { tnf: 1, type: [84], id: [], payload: [2, 105, 116, 83, 236] }
  const event = { type: 'tag', tag: { id: [1, 255], ndefMessage: [known] } }
  await phone.fire('CapacitorNfc', 'nfcEvent', event)
  await expect.poll(() => heardBy(app, 'device-nfc')).toContainEqual({ id: 'onTag', content: 'ok-readonly' })
  const { options } = phone.asked.find(({ call }) => call === 'CapacitorNfc.write')!
  expect(options).toMatchObject({ records: [known, { payload: [2, 101, 110, 67, 105, 97, 111] }] })
  const text = { ...known, payload: [2, 105, 116, 67, 105, 97, 111] }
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
  await callPlugin(app, 'nfc', 'listen', { type: 'tag' })
  const searches = (): number => phone.asked.filter(({ call }) => call === 'NextTag.find').length
  for (const [index, id] of [1, 1, 2].entries()) {
    await phone.fire('CapacitorNfc', 'nfcEvent', { type: 'tag', tag: { id: [id] } })
    await expect.poll(searches).toBe(index + 1)
  }
  const told = (await heardBy(app, 'device-nfc')).filter(({ id }) => id === 'onTag')
  expect(told.map(({ content }) => content)).toMatchObject([{ id: '01' }, { id: '02' }])
})

test('a contact is changed where it is, so that it keeps what the app doesn’t know', async () => {
  let known: Record<string, unknown>[] = [
    {
      contactId: '7',
      name: { given: 'Ada', family: 'Neri' },
      phones: [{ type: 'custom', label: 'Casa al mare', number: '1' }],
      emails: [{ type: 'home', address: 'ada@town.test' }],
    },
  ]
  const { phone, app } = await open({
    Contacts: {
      requestPermissions: () => ({ contacts: 'granted' }),
      getContacts: () => ({ contacts: known }),
      deleteContact({ contactId }: { contactId: string }) {
        known = known.filter((each) => each.contactId !== contactId)
      },
    },
    ContactRows: { replace: nothing, texts: () => ({ 7: 'Adina' }), pick: nothing },
  })
  const ask = (method: string, parameters: object): Promise<unknown> =>
    callPlugin(app, 'contacts', method, parameters)
  for (const filter of ['neri', 'adina'])
    expect(await ask('find', { filter, fieldsToReturn: ['id'] })).toEqual({ result: [{ id: '7' }] })
  expect(await ask('pick', {})).toEqual({ result: {} })
  const info = {
    name: { givenName: 'Ada' },
    nickname: 'Ad',
    phoneNumbers: [
      { id: '0', value: '2' },
      { type: 'work', value: '3' },
    ],
    birthday: { day: 1, month: 2 },
    photos: [{ value: 'data:image/png;base64,AAAA' }],
  }
  expect(await ask('update', { id: '7', info })).toEqual({ result: 'success' })
  const kind = (name: string): string => `vnd.android.cursor.item/${name}`
  expect(phone.asked.at(-1)).toEqual({
    call: 'ContactRows.replace',
    options: {
      contactId: '7',
      changes: [
        { kind: kind('name'), rows: [{ data2: 'Ada' }] },
        {
          kind: kind('phone_v2'),
          rows: [
            { data1: '2', data2: '0', data3: 'Casa al mare' },
            { data1: '3', data2: '3' },
          ],
        },
        { kind: kind('nickname'), rows: [{ data1: 'Ad' }] },
        { kind: kind('contact_event'), type: '3', rows: [{ data1: '--02-01', data2: '3' }] },
        { kind: kind('photo'), rows: [{ data15: 'AAAA' }] },
      ],
    },
  })
  expect(await ask('delete', { id: 'nobody' })).toEqual({ result: 'not found' })
  expect(await ask('delete', { id: '7' })).toEqual({ result: 'success' })
  expect(known).toEqual([])
})

test('an iPhone says that it keeps no nicknames', async () => {
  const contacts = { requestPermissions: nothing, getContacts: () => ({ contacts: [{ contactId: '7' }] }) }
  const { phone, app } = await open({ Contacts: { ...contacts, createContact: nothing } }, 'ios')
  for (const method of ['create', 'update'])
    expect(await callPlugin(app, 'contacts', method, { id: '7', info: { nickname: 'Ad' } })).toEqual({
      error: 'not supported: nickname',
    })
  expect(phone.asked.map(({ call }) => call)).not.toContain('Contacts.createContact')
})

test('events of the calendar are found by their texts, and dates may be written with a blank', async () => {
  const events = [
    { id: '1', title: 'Cena', location: 'Da Gino', description: null, calendarId: 'c' },
    { id: '2', title: 'Cena', location: 'A casa', description: null, calendarId: 'c' },
    ...[1, 8].map((day) => ({
      id: '4',
      title: 'Corso',
      startDate: Date.UTC(2026, 0, day),
      isPartOfSeries: true,
    })),
  ]
  const { phone, app } = await open({
    CapacitorCalendar: {
      listEventsInRange: () => ({ result: events }),
      deleteEventsById: () => ({ result: 'done' }),
      createEvent({ duration, endDate, isAllDay }: Record<string, unknown>) {
        // The plugin gives whole days an end.
        if (duration && (endDate || isAllDay)) throw new Error('Cannot have both DTEND and DURATION')
        return { id: '3' }
      },
      modifyEvent: nothing,
    },
  })
  const weekly = {
    recurrence: { frequency: 'weekly' },
    recurrenceEndDate: '2026-12-24',
    startDate: '2026-01-02 20:00',
    endDate: '2026-01-02 21:00',
  }
  await callPlugin(app, 'calendar', 'createEvent', { options: weekly })
  const written = phone.asked.at(-1)?.options
  expect(written).toMatchObject({
    recurrence: { frequency: 'weekly', end: Date.UTC(2026, 11, 24) },
    duration: 'P3600S',
  })
  const holidays = { ...weekly, startDate: '2026-08-01 00:00', endDate: '2026-08-02 00:00', isAllDay: true }
  expect(await callPlugin(app, 'calendar', 'createEvent', { options: holidays })).toEqual({ result: '3' })
  expect(phone.asked.slice(-2)).toMatchObject([
    { options: { startDate: Date.UTC(2026, 7, 1), duration: 'P2D' } },
    { call: 'CapacitorCalendar.modifyEvent', options: { id: '3', isAllDay: true } },
  ])
  await callPlugin(app, 'calendar', 'deleteEvent', { options: { title: 'Cena', location: 'Gino' } })
  expect(phone.asked.at(-1)?.options).toEqual({ ids: ['1'], span: 1 })
  const longer = { oldEvent: { title: 'Corso' }, newEvent: { endDate: '2026-01-01T02:00Z' } }
  await callPlugin(app, 'calendar', 'modifyEvent', longer)
  const changes = phone.asked.filter(({ call }) => call === 'CapacitorCalendar.modifyEvent').slice(1)
  expect(changes.map(({ options }) => options)).toEqual([{ id: '4', duration: 'P7200S' }])
  expect(await callPlugin(app, 'calendar', 'deleteEvent', { options: {} })).toHaveProperty('error')
  expect(momentOf('2026-12-24 20:00')).toBe(new Date(2026, 11, 24, 20).getTime())
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  expect(momentOf('one day')).toBe(Date.now())
})

/** Phones say nothing of their Bluetooth before an app has asked for it. */
function bluetooth(): PhonePlugin {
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
  const { phone, app } = await open({
    BluetoothLe: { ...bluetooth(), requestLEScan: nothing, connect: nothing },
  })
  const ask = (method: string, params = {}): Promise<unknown> => callPlugin(app, 'ble', method, { params })
  expect(await ask('isEnabled')).toEqual({ result: false })
  await ask('requestPermission')
  expect([await ask('hasPermission'), await ask('isEnabled')]).toEqual([{ result: true }, { result: true }])
  await ask('startScan')
  expect(await ask('startScan')).toEqual({ result: { status: 'scanStarted' } })
  await phone.fire('BluetoothLe', 'onScanResult', { device: { deviceId: 'A' } })
  await ask('connect', { address: 'A' })
  await phone.fire('BluetoothLe', 'disconnected|A')
  expect(await ask('isConnected', { address: 'A' })).toEqual({ result: false })
  const told = (await heardBy(app, 'device-ble')).filter(({ id }) => id.startsWith('on'))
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
    const frame = `0215${uuid.replaceAll('-', '')}0001${minor}c5`
    await phone.fire('BluetoothLe', 'onScanResult', { rssi: -60, manufacturerData: { 76: frame } })
  }
  const heard = async (id: string): Promise<unknown> =>
    (await heardBy(app, 'device-beacon')).findLast((message) => message.id === id)?.content
  await expect.poll(() => heard('onEnterRegion')).toMatchObject({ region: { identifier: 'door' } })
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
  await expect.poll(() => phone.asked.map(({ call }) => call)).toContain('BluetoothLe.stopLEScan')
})

test('a recording is among the files of the app, and can be played', async () => {
  const listening = await launchBrowser(
    '--use-fake-device-for-media-stream',
    '--use-fake-ui-for-media-stream',
    '--autoplay-policy=no-user-gesture-required',
  )
  onTestFinished(() => listening.close())
  const page = await (await listening.newContext({ permissions: ['microphone'] })).newPage()
  await page.goto(pages.address)
  const app = await smallAppIn(page)
  const ask = (method: string, parameters = {}): Promise<unknown> =>
    callPlugin(app, 'media', method, { src: 'note.webm', ...parameters })
  expect(await ask('exists')).toEqual({ result: false })
  const rate = page.evaluate(
    () =>
      new Promise((resolve) => {
        window.MediaRecorder = class extends MediaRecorder {
          constructor(stream: MediaStream, options?: MediaRecorderOptions) {
            super(stream, options)
            resolve(this.audioBitsPerSecond)
          }
        }
      }),
  )
  await ask('startRecord', { sampleRate: 8000 })
  expect(await rate).toBe(16_000)
  await page.waitForTimeout(500)
  // The played microphone hears a sound now and then.
  const level = async (): Promise<number> => ((await ask('getRecordLevels')) as { result: number }).result
  await expect.poll(level, { interval: 10, timeout: PATIENCE }).toBeGreaterThan(0)
  await ask('stopRecord')
  expect(await ask('exists')).toEqual({ result: true })
  const { result: size } = (await ask('size')) as { result: number }
  expect(size).toBeGreaterThan(100)
  await ask('release')
  await ask('getDuration')
  await ask('seekTo', { milliseconds: 200 })
  expect(await ask('getCurrentPosition')).toEqual({ result: 0.2 })
  await ask('play')
  const states = async (): Promise<unknown[]> =>
    (await heardBy(app, 'device-media')).map(({ content }) => content)
  await expect.poll(states).toContainEqual({ src: 'note.webm', status: 4 })
  expect(await ask('remove')).toEqual({ result: true })
  expect(await ask('size')).toEqual({ error: 'FILE_NOT_FOUND' })
})

test('an iPhone asks its owner for messages only when one is due, and signs him in without any server', async () => {
  const { phone, app } = await open(
    {
      LocalNotifications: { checkPermissions: () => ({ display: 'prompt' }) },
      Badge: { set: nothing },
      SocialLogin: {
        initialize: nothing,
        login: () => ({ result: { idToken: 'signed', profile: { user: '7' } } }),
      },
    },
    'ios',
  )
  await callPlugin(app, 'notification', 'setBadge', { count: 0 })
  expect(phone.asked.map(({ call }) => call)).not.toContain('Badge.set')
  const options = { clientId: 'town', redirectURI: 'https://town.test/signed' }
  const { result } = (await callPlugin(app, 'signInWithApple', 'request', { options })) as { result: object }
  expect(result).toMatchObject({ user: '7', identityToken: 'signed' })
  expect(phone.asked).toContainEqual({
    call: 'SocialLogin.initialize',
    options: { apple: { clientId: 'town' } },
  })
})

test('an iPhone writes down what was said until it was told to stop', async () => {
  const { phone, app } = await open({ SpeechRecognition: { start: nothing } }, 'ios')
  const answer = callPlugin(app, 'speech', 'startListening', { options: { language: 'it-IT' } })
  await expect.poll(() => phone.asked.map(({ call }) => call)).toContain('SpeechRecognition.start')
  for (const matches of [['due'], ['due pizze']])
    await phone.fire('SpeechRecognition', 'partialResults', { matches })
  await phone.fire('SpeechRecognition', 'listeningState', { state: 'stopped' })
  expect(await answer).toEqual({ result: ['due pizze'] })
})
