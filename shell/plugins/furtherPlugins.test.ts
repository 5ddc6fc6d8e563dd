// Adapters that the launcher of this app doesn't offer. A phone answers as its plugins do.

import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { afterAll, expect, onTestFinished, test } from 'vitest'
import { launchBrowser } from '../../test/support/browser'
import { callPlugin, heardBy, smallAppIn } from '../../test/support/launcherPages'
import { PATIENCE } from '../../test/support/patience'
import type { PhonePlugin } from '../../test/support/playedPhone'
import { nothing, pluginPhones } from '../../test/support/pluginPhones'
import type { Opened } from '../../test/support/pluginPhones'

/**
 * A phone from start serves many rows of the table below, so this file closes it itself in
 * afterAll.
 */
const { open, pages, start } = pluginPhones()

/** For all calls that only have other words on the phone. */
let shared: Promise<Opened> | undefined
// When no row of the table has run, for instance under a name filter, there is no phone and
// nothing to close.
afterAll(async () => (await shared)?.phone.close())

/**
 * The played answers, by plugin and method. They are in the phone's own form, so that a row can
 * show how an adapter changes them: ScanResult '8001' has to reach the app as plain '8001'.
 */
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
  Browser: { open: nothing },
  CapacitorCalendar: { createCalendar: () => ({ id: 'c' }) },
  CapacitorBarcodeScanner: { scanBarcode: () => ({ ScanResult: '8001' }) },
  BluetoothLe: { read: () => ({ value: 'ff' }) },
  TextToSpeech: { speak: nothing },
  SocialLogin: { initialize: nothing },
}

/**
 * The first three are the call as an app makes it, the next two what the phone must be asked in
 * return, and the last what the app must get back.
 */
type Row = [
  plugin: string,
  method: string,
  parameters: object,
  asked: string,
  options: object,
  result: unknown,
]

// Several rows hold more than a renaming. Battery optimization that is enabled means that the app
// is not ignoring it, so true turns into false. In the sms row "+39 1" becomes "%2B39%201", while
// the browser row encodes the blank and the accent but keeps the "%2B" already there. The acoustic
// feedback makes three calls, of which only the middle one is looked for. In the facebook row the
// app gives appId '1', but the launcher's configuration is spread over it and '123' wins.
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
    'inappbrowser',
    'open',
    { href: 'https://town.test/menù estivo%2B', target: '_blank' },
    'Browser.open',
    { url: 'https://town.test/men%C3%B9%20estivo%2B' },
    undefined,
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
  // The promise is kept rather than the phone, so the first row starts it and later rows wait for
  // the same one.
  const { phone, app } = await (shared ??= start(WORDS))
  // toEqual treats an undefined property like an absent one, so rows with undefined also pass when
  // the answer has no result at all.
  expect(await callPlugin(app, plugin, method, parameters)).toEqual({ result })
  // The shared phone still remembers the calls of earlier rows, so the expected one is searched
  // for among them rather than compared with the whole list.
  expect(phone.asked).toContainEqual({ call: asked, options })
})

test('an Android phone without a push service is never asked for messages', async () => {
  const { phone, app } = await open({ PushNotifications: { requestPermissions: nothing, register: nothing } })
  expect(await callPlugin(app, 'notification', 'register')).toHaveProperty('error')
  // The error alone wouldn't prove this, since a registration that was tried and failed could give
  // one too. Hence the look at what the phone was asked.
  expect(phone.asked.map(({ call }) => call)).not.toContain('PushNotifications.register')
})

test('a phone tells how it moves', async () => {
  const { phone, app } = await open({})
  await phone.page.evaluate(() => {
    const motion = { accelerationIncludingGravity: { x: 1, y: 2, z: 9 } }
    // Fired again and again, because a single event could pass before the adapter has begun to
    // listen.
    setInterval(() => dispatchEvent(new DeviceMotionEvent('devicemotion', motion)), 50)
  })
  const answer = await callPlugin(app, 'accelerometer', 'getCurrentAcceleration')
  expect(answer).toMatchObject({ result: { x: 1, y: 2, z: 9 } })
})

test('an app hears when its user doesn’t let it know how his iPhone moves', async () => {
  const { phone, app } = await open({}, 'ios')
  // The page's own event class gets a permission request that refuses. It must be in place before
  // the app starts to watch.
  await phone.page.evaluate(() =>
    Object.assign(DeviceMotionEvent, { requestPermission: () => Promise.resolve('denied') }),
  )
  await callPlugin(app, 'accelerometer', 'watchAcceleration')
  // The refusal comes as an event of the plugin, where the app listens for its measurements, and
  // not as the answer to the call.
  const refusal = { id: 'onAcceleration', content: { error: 'error' } }
  expect(await heardBy(app, 'device-accelerometer')).toContainEqual(refusal)
})

test('a phone that shows its owner a notice follows him while he does something else', async () => {
  const { phone, app } = await open({ BackgroundGeolocation: { start: nothing, stop: nothing } })
  const options = { distanceFilter: 5 }
  // configure takes the options and start takes none, so the adapter has to remember them in
  // between: the distanceFilter of 5 must turn up in the phone's start call.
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
  // This phone has no plugin for following its owner. The second try must fail like the first; an
  // adapter that took itself for started after a failure would answer it without an error.
  const { app } = await open({})
  const start = (): Promise<unknown> => callPlugin(app, 'backgroundLocation', 'start')
  expect(await start()).toHaveProperty('error')
  expect(await start()).toHaveProperty('error')
})

test('a page becomes a PDF file with the pictures of its site', async () => {
  const { phone, app } = await open({})
  await writeFile(
    join(pages().folder, 'logo.svg'),
    '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><rect width="9" height="9" fill="red"/></svg>',
  )
  await writeFile(
    join(pages().folder, 'bill.html'),
    '<h1>Conto</h1><img src="logo.svg" style="height: 1500px; width: 700px">',
  )
  const url = new URL('/bill.html', pages().address).href
  const { result } = (await callPlugin(app, 'pdf', 'fromURL', { url })) as { result: string }
  // latin1 turns each byte into one character, so positions in this text are byte positions in the
  // file. With utf8 the offsets checked below would drift.
  const file = Buffer.from(result, 'base64').toString('latin1')
  // The slash at the end keeps "/Type/Pages", the node above the pages, out of the count.
  expect(file.match(/\/Type\/Page\//g)).toHaveLength(2)
  const places = Array.from(file.matchAll(/^(\d{10}) 00000 n/gm), ([, place]) => Number(place))
  // The file's table of contents gives a byte offset for each object, and an object begins with
  // its number. Reading from each offset to the next blank must therefore yield 1, 2, 3 and so on;
  // one wrong offset breaks the row.
  expect(places.map((place) => file.slice(place, file.indexOf(' ', place)))).toEqual(
    places.map((_, index) => String(index + 1)),
  )
  // Takes the bytes of the first JPEG picture out of the file. [^] also matches line breaks, which
  // such bytes may contain.
  const [, first] = /DCTDecode\/Length \d+>>stream\n([^]*?)\nendstream/.exec(file)!
  const colour = await phone.page.evaluate(async (jpeg) => {
    const picture = await createImageBitmap(await (await fetch(`data:image/jpeg;base64,${jpeg}`)).blob())
    const canvas = Object.assign(document.createElement('canvas'), { width: 1, height: 1 })
    // Shifts the picture so that the point at half its width and 300 pixels down falls on the
    // canvas's only pixel, which lies well inside the red square.
    canvas.getContext('2d')!.drawImage(picture, -picture.width / 2, -300)
    return [...canvas.getContext('2d')!.getImageData(0, 0, 1, 1).data]
  }, Buffer.from(first!, 'latin1').toString('base64'))
  // Green is near 0 in red and 255 in white, so a page whose picture is missing fails here.
  expect(colour[1]).toBeLessThan(50)
})

test('other apps of the phone get copies of the files that an app shares', async () => {
  // The text decides how the played owner behaves: "Ciao" is shared by mail, anything else is
  // cancelled.
  const share = ({ text }: { text?: string }): object => {
    if (text === 'Ciao') return { activityType: 'mail' }
    throw new Error('Share canceled')
  }
  const { phone, app } = await open({ Share: { share } })
  await writeFile(join(pages().folder, 'menu.pdf'), 'pizza')
  const url = new URL('/menu.pdf?day=1', pages().address).href
  const shared = { options: { message: 'Ciao', files: [url] } }
  expect(await callPlugin(app, 'socialSharing', 'shareWithOptions', shared)).toEqual({
    result: { completed: true, app: 'mail' },
  })
  const { options } = phone.asked.find(({ call }) => call === 'Share.share')!
  const { text, files } = options as { text: string; files: [string] }
  // The phone gets the address of a copy, so the content is read from the disk to show that the
  // download has really arrived there.
  expect([text, await readFile(new URL(files[0]), 'utf8')]).toEqual(['Ciao', 'pizza'])
  expect(files[0]).toContain('/CACHE/')
  const folder = join(phone.files, 'LIBRARY_NO_CLOUD/fs/VYK')
  await mkdir(folder, { recursive: true })
  await writeFile(join(folder, 'Ordine #12.pdf'), 'bread')
  // A file of the app is named by its bare name, with a blank and a "#" that would end the path if
  // it weren't encoded in the address. The two others carry their content with them.
  const own = ['Ordine #12.pdf', ...['Y2FrZQ==', 'd2luZQ=='].map((data) => `data:image/png;base64,${data}`)]
  await callPlugin(app, 'socialSharing', 'shareWithOptions', { options: { message: 'Ciao', files: own } })
  const lent = (phone.asked.at(-1)!.options as { files: string[] }).files.map((uri) => fileURLToPath(uri))
  // Two copies are both called file.png and yet differ in content, so they must lie in separate
  // folders; in one folder the second would overwrite the first.
  expect(lent.map((path) => basename(path))).toEqual(['Ordine #12.pdf', 'file.png', 'file.png'])
  expect(await Promise.all(lent.map((path) => readFile(path, 'utf8')))).toEqual(['bread', 'cake', 'wine'])
  const closed = await callPlugin(app, 'socialSharing', 'shareWithOptions', { options: { message: 'Addio' } })
  // A cancelled share is an ordinary result for the app, not an error. Through shareViaEmail the
  // same comes back as plain false.
  expect(closed).toEqual({ result: { completed: false, app: '' } })
  const mail = { options: { message: 'Addio', fileList: [url] } }
  expect(await callPlugin(app, 'socialSharing', 'shareViaEmail', mail)).toEqual({ result: false })

  // An address may name any file of the phone.
  for (const path of [
    `${folder}/../shop/diary`,
    `${folder}/..%2Fshop/diary`,
    `${phone.files}/diary?/fs/VYK/`,
  ]) {
    const named = { options: { files: [new URL(`/_capacitor_file_${path}`, pages().address).href] } }
    expect(await callPlugin(app, 'socialSharing', 'shareWithOptions', named)).toEqual({
      error: 'Invalid path',
    })
  }
})

test('a recording is among the files of the app, and can be played', async () => {
  const listening = await launchBrowser(
    '--use-fake-device-for-media-stream',
    '--use-fake-ui-for-media-stream',
    '--autoplay-policy=no-user-gesture-required',
  )
  // Registered right after the launch, so that the browser also closes when an expectation below
  // fails.
  onTestFinished(() => listening.close())
  const page = await (await listening.newContext({ permissions: ['microphone'] })).newPage()
  await page.goto(pages().address)
  const app = await smallAppIn(page)
  const ask = (method: string, parameters = {}): Promise<unknown> =>
    callPlugin(app, 'media', method, { src: 'note.webm', ...parameters })
  expect(await ask('exists')).toEqual({ result: false })
  // Not awaited here: the promise resolves only once a recorder is built, which startRecord brings
  // about further down. Waiting at this point would block the test.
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
  // 8000 samples a second are expected to become 16 000 bits a second, two for each sample.
  expect(await rate).toBe(16_000)
  await page.waitForTimeout(500)
  // The played microphone hears a sound now and then.
  const level = async (): Promise<number> => ((await ask('getRecordLevels')) as { result: number }).result
  // Asked every 10 ms, as a slower poll could miss the short sounds.
  await expect.poll(level, { interval: 10, timeout: PATIENCE }).toBeGreaterThan(0)
  // Apps don't wait for its end.
  const [, isThere] = await Promise.all([ask('stopRecord'), ask('exists')])
  expect(isThere).toEqual({ result: true })
  const { result: size } = (await ask('size')) as { result: number }
  expect(size).toBeGreaterThan(100)
  await ask('release')
  await ask('getDuration')
  await ask('seekTo', { milliseconds: 200 })
  // Seeking takes milliseconds and the position comes in seconds: 200 becomes 0.2. It is asked
  // before play, while the position stands still.
  expect(await ask('getCurrentPosition')).toEqual({ result: 0.2 })
  await ask('play')
  const states = async (): Promise<unknown[]> =>
    (await heardBy(app, 'device-media')).map(({ content }) => content)
  // The states of playing arrive as events some time after play has answered, hence the poll.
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
        // The app must find this idToken under the name identityToken, and the user of the profile
        // at the top level.
        login: () => ({ result: { idToken: 'signed', profile: { user: '7' } } }),
      },
    },
    'ios',
  )
  await callPlugin(app, 'notification', 'setBadge', { count: 0 })
  // Permission still stands at "prompt" here, and a count of 0 shows nothing, so it is no occasion
  // to reach for the badge.
  expect(phone.asked.map(({ call }) => call)).not.toContain('Badge.set')
  const options = { clientId: 'town', redirectURI: 'https://town.test/signed' }
  const { result } = (await callPlugin(app, 'signInWithApple', 'request', { options })) as { result: object }
  expect(result).toMatchObject({ user: '7', identityToken: 'signed' })
  // The options are compared as a whole, so the redirectURI of the app must not be passed on to
  // the phone.
  expect(phone.asked).toContainEqual({
    call: 'SocialLogin.initialize',
    options: { apple: { clientId: 'town' } },
  })
})

test('an iPhone writes down what was said until it was told to stop', async () => {
  const { phone, app } = await open({ SpeechRecognition: { start: nothing } }, 'ios')
  // Not awaited yet, as the answer comes only after the phone has reported "stopped". The poll
  // below makes sure that listening has begun before events are fired.
  const answer = callPlugin(app, 'speech', 'startListening', { options: { language: 'it-IT' } })
  await expect.poll(() => phone.asked.map(({ call }) => call)).toContain('SpeechRecognition.start')
  // Every partial result repeats the text so far. The last one replaces the others, so the answer
  // is "due pizze" alone and not both.
  for (const matches of [['due'], ['due pizze']])
    await phone.fire('SpeechRecognition', 'partialResults', { matches })
  await phone.fire('SpeechRecognition', 'listeningState', { state: 'stopped' })
  expect(await answer).toEqual({ result: ['due pizze'] })
})
