// What a plain browser does for an app in place of a phone. The browser's camera shows a QR code, and its microphone beeps.

import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Browser, Page } from 'playwright-core'
import { encode } from 'uqr'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { launchBrowser } from '../../../../test/support/browser'
import { startTestServer } from '../../../../test/support/httpServer'
import type { TestServer } from '../../../../test/support/httpServer'
import { addModule } from '../../../../test/support/page'
import type * as DeviceFixture from '../device.fixture'

/**
 * Exists only in the browser's page, where openDevice adds it. Functions given to evaluate run
 * there, so they can use kit but get values of this test only as arguments.
 */
declare const kit: typeof DeviceFixture

const WIDTH = 640
const HEIGHT = 480

let folder: string
let browser: Browser
let server: TestServer

// The film has to be written before the browser starts, because its path is one of the browser's
// arguments. The fake devices answer the question for permission without a user, and sounds may
// play without a click.
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'camera-'))
  const film = join(folder, 'film.y4m')
  await writeFile(film, filmOf('town://VYK'))
  server = await startTestServer()
  browser = await launchBrowser(
    '--use-fake-device-for-media-stream',
    '--use-fake-ui-for-media-stream',
    `--use-file-for-fake-video-capture=${film}`,
    '--autoplay-policy=no-user-gesture-required',
  )
})
// The folder goes last, since the browser reads its film from there.
afterAll(async () => {
  await browser.close()
  await server.close()
  await rm(folder, { recursive: true })
})

/** One picture with the code in its middle, in the form in which Chromium's camera reads films. */
function filmOf(text: string): Buffer {
  // The border keeps light modules around the code, which a reader needs to find it.
  const { data, size } = encode(text, { border: 2 })
  // Whole pixels for each module, so that all are equally large. A code of 25 modules gets
  // floor(288 / 25) = 11 pixels for each, 275 in all, and begins at 182 from the left and 102 from
  // the top.
  const module = Math.floor((HEIGHT * 0.6) / size)
  const [left, top] = [WIDTH, HEIGHT].map((length) => Math.floor((length - size * module) / 2)) as [
    number,
    number,
  ]
  // One byte for each pixel, row by row. It starts out light, and only the dark modules are
  // written over it.
  const brightness = Buffer.alloc(WIDTH * HEIGHT, 235)
  for (let y = 0; y < size * module; y++)
    for (let x = 0; x < size * module; x++)
      if (data[Math.floor(y / module)]![Math.floor(x / module)]) brightness[(top + y) * WIDTH + left + x] = 16
  // Two colour planes with a quarter of the pixels each, so half as many bytes as the brightness.
  // The middle value 128 means no colour.
  const colours = Buffer.alloc((WIDTH * HEIGHT) / 2, 128)
  // The sizes given here must agree with the lengths of the planes, or the frame would be read
  // wrongly. One frame is enough for a picture that stands still.
  const head = `YUV4MPEG2 W${WIDTH} H${HEIGHT} F10:1 Ip A1:1 C420jpeg\nFRAME\n`
  return Buffer.concat([Buffer.from(head), brightness, colours])
}

async function openDevice(theme: Record<string, string> = {}): Promise<Page> {
  // A context of its own for each call, so that nothing stored by one test is found by another.
  const context = await browser.newContext({
    permissions: ['camera', 'microphone', 'accelerometer', 'gyroscope', 'magnetometer'],
  })
  // Registered before the page is opened, so the context is closed even when one of the next steps
  // fails.
  onTestFinished(() => context.close())
  const page = await context.newPage()
  await page.goto(server.origin)
  // Comes after the navigation, which would throw the module away with the old page.
  await addModule(page, 'client/widgets/base/device.fixture.ts', 'kit')
  await page.evaluate((values) => kit.start({ theme: values }), theme)
  return page
}

/** The answer of the plugin. */
function ask(page: Page, plugin: string, id: string, cnt: object = {}): Promise<unknown> {
  return page.evaluate(
    async ([obj, method, parameters]) => {
      // All calls have the same cbId, so an answer is recognised by its plugin and method. Of two
      // equal calls at the same time, each gets one answer, but not necessarily its own.
      kit.device.processRequest({ obj, id: method, cnt: parameters, cbId: 'c' })
      const isAnswer = (event: { obj?: string; id: string }): boolean =>
        event.obj === obj && event.id === `${method}CB`
      // Without an answer this goes on until the test runs out of time.
      while (!kit.sent.some(isAnswer)) await new Promise((resolve) => setTimeout(resolve, 5))
      // Takes the answer out of the list. Otherwise the next call of the same method would find
      // this old one.
      const [answer] = kit.sent.splice(kit.sent.findIndex(isAnswer), 1)
      // The tests compare only the outcome. An answer without a result equals {} there, because
      // toEqual ignores undefined properties.
      const { cbId: _cbId, ...content } = answer!.content as Record<string, unknown>
      return content
    },
    [`device-${plugin}`, id, cnt] as const,
  )
}

test('the camera takes a picture, and reads the code that it sees', async () => {
  const page = await openDevice()
  // The text is the one that filmOf has drawn into the camera's film.
  expect(await ask(page, 'barcodeScanner', 'scan')).toEqual({ result: 'town://VYK' })
  expect(await page.locator('dialog').count()).toBe(0)

  // Sent without waiting for an answer, since the picture is only taken after the button has been
  // pressed below.
  await page.evaluate(() =>
    kit.device.processRequest({
      obj: 'device-camera',
      id: 'getPicture',
      cnt: { options: { targetWidth: 320 } },
    }),
  )
  await page.getByRole('button', { name: 'Snap' }).click()
  await expect.poll(() => page.evaluate(() => kit.uploaded)).toHaveLength(1)
  const [picture] = await page.evaluate(() => kit.uploaded)
  expect(picture).toMatchObject({
    query: { msgType: 'device-camera' },
    name: expect.stringMatching(/\.jpg$/) as string,
  })
  // A file with hardly any content would pass the checks of its name, so its size is checked as
  // well.
  expect(picture!.size).toBeGreaterThan(1000)
})

test('a picture is still taken after a text was dropped in its place', async () => {
  const page = await openDevice()
  await page.evaluate(() => {
    const cnt = { options: { sourceType: 'photolibrary' } }
    kit.device.processRequest({ obj: 'device-camera', id: 'getPicture', cnt })
  })
  const zone = page.locator('#getPicture-dropzone')
  // The empty name stands for a drop that carries a text and no file. It comes first, and the zone
  // must still take the file afterwards. In the end exactly one upload is expected.
  for (const name of ['', 'pizza.png']) {
    // A DataTransfer can't be copied out of the page, so only a handle to it is passed on to the
    // event.
    const dataTransfer = await page.evaluateHandle((picture) => {
      const dropped = new DataTransfer()
      if (picture) dropped.items.add(new File(['x'], picture))
      else dropped.setData('text/plain', 'pizza')
      return dropped
    }, name)
    await zone.dispatchEvent('drop', { dataTransfer })
  }
  await expect.poll(() => page.evaluate(() => kit.uploaded)).toMatchObject([{ name: 'pizza.png' }])
})

test('the first calls of a plugin are done in their order, whatever the network does with its script', async () => {
  const page = await openDevice()
  await page.evaluate(() => {
    const plugins = kit.LATER_PLUGINS as Map<string, () => Promise<never>>
    // Kept before the entry is replaced, because the new function would otherwise call itself.
    const load = plugins.get('preferences')!
    let delay = 100
    plugins.set('preferences', async () => {
      // The first load waits 50 milliseconds and a second one 0. If each call loaded the plugin
      // for itself, "fetch" would overtake "store" and find no colour.
      await new Promise((resolve) => setTimeout(resolve, (delay -= 50)))
      return load()
    })
    const cnt = { key: 'colour', value: 'red' }
    kit.device.processRequest({ obj: 'device-preferences', id: 'store', cnt })
  })
  expect(await ask(page, 'preferences', 'fetch', { key: 'colour' })).toEqual({ result: 'red' })
})

test('a sound is recorded and played', async () => {
  const page = await openDevice()
  const name = { src: 'note' }
  // A busy browser may not come to hear anything in that time.
  await expect
    .poll(async () => {
      // Each round records anew for 700 milliseconds, until a recording has a duration.
      await page.evaluate(async (cnt) => {
        kit.device.processRequest({ obj: 'device-media', id: 'startRecord', cnt })
        await new Promise((resolve) => setTimeout(resolve, 700))
        kit.device.processRequest({ obj: 'device-media', id: 'stopRecord', cnt })
      }, name)
      return ((await ask(page, 'media', 'getDuration', name)) as { result: number }).result
    })
    .toBeGreaterThan(0)
  expect(((await ask(page, 'media', 'size', name)) as { result: number }).result).toBeGreaterThan(0)
  // Empties the list, so that the checks below see only what playing reports. With void, the
  // removed messages aren't sent back to the test.
  await page.evaluate(() => void kit.sent.splice(0))
  await page.evaluate((cnt) => kit.device.processRequest({ obj: 'device-media', id: 'play', cnt }), name)
  await expect
    .poll(() => page.evaluate(() => kit.sent.map(({ content }) => content)))
    .toContainEqual({ src: 'note', status: 4 })
  // Nobody has looked for a file of that name.
  expect(await page.evaluate(() => kit.sent.filter(({ id }) => id === 'onError'))).toEqual([])
})

test('a recording has its address as soon as somebody has ended it', async () => {
  const page = await openDevice()
  // The three calls follow each other without a pause. The address is therefore asked for before
  // the recorder can have delivered its data, and the answer has to wait for it.
  const address = await page.evaluate(async () => {
    const call = { obj: 'device-media', cnt: { src: 'note' }, cbId: 'c' }
    kit.device.processRequest({ ...call, id: 'startRecord' })
    kit.device.processRequest({ ...call, id: 'stopRecord' })
    kit.device.processRequest({ ...call, id: 'url' })
    for (;;) {
      const answer = kit.sent.find(({ id }) => id === 'urlCB')
      if (answer) return (answer.content as { result: string }).result
      await new Promise((resolve) => setTimeout(resolve, 5))
    }
  })
  expect(address).toMatch(/^blob:/)
})

test('who changes his mind while he is asked for the microphone is not heard afterwards', async () => {
  const page = await openDevice()
  await page.evaluate(async () => {
    const { mediaDevices } = navigator
    // Bound to its object, because the browser refuses this method when it is called without it.
    const ask = mediaDevices.getUserMedia.bind(mediaDevices)
    // Hands the stream to the test as soon as the plugin gets it. The replacement must be in place
    // before the first call.
    const opened = new Promise<MediaStream>((resolve) => {
      mediaDevices.getUserMedia = async (wish) => {
        const stream = await ask(wish)
        resolve(stream)
        return stream
      }
    })
    // The recording is stopped in the same turn in which it starts, while the microphone is still
    // being opened.
    for (const id of ['startRecord', 'stopRecord'])
      kit.device.processRequest({ obj: 'device-media', id, cnt: { src: 'note' } })
    const stream = await opened
    // A stream stays active as long as one of its tracks runs. If the plugin forgot to stop the
    // late stream, this would wait until the test fails.
    while (stream.active) await new Promise((resolve) => setTimeout(resolve, 5))
  })
})

test('the heading is counted as on a compass', async () => {
  const page = await openDevice()
  // The browser itself soon says that it has no compass, so this one turns as soon as somebody listens.
  await page.evaluate(() => {
    // The browser's own function, which the replacement still calls so that listeners are really
    // added.
    const listen = addEventListener
    window.addEventListener = (...listener: Parameters<typeof listen>) => {
      listen(...listener)
      if (listener[0] !== 'deviceorientationabsolute') return
      // Alpha grows anticlockwise and a compass counts clockwise, so 270 becomes 360 - 270 = 90.
      // The second event would give 89.
      for (const alpha of [270, 271]) dispatchEvent(new DeviceOrientationEvent(listener[0], { alpha }))
    }
  })
  expect(await ask(page, 'compass', 'getCurrentHeading')).toMatchObject({ result: { magneticHeading: 90 } })

  await page.evaluate(() => kit.device.processRequest({ obj: 'device-compass', id: 'watchHeading' }))
  // Exactly one message is expected, although two events have been fired: the second, a degree
  // further, isn't reported here.
  await expect
    .poll(() => page.evaluate(() => kit.sent.filter(({ id }) => id === 'onHeading')))
    .toMatchObject([{ obj: 'device-compass', content: { magneticHeading: 90 } }])

  await page.evaluate(() => {
    // Removes the heading reported above, which would otherwise be taken for one that came after
    // the watch was cleared.
    kit.sent.splice(0)
    for (const id of ['watchHeading', 'clearWatch']) kit.device.processRequest({ obj: 'device-compass', id })
  })
  // Waiting for this answer gives a watch that hasn't really ended the time to report something.
  await ask(page, 'compass', 'getCurrentHeading')
  expect(await page.evaluate(() => kit.sent.map(({ id }) => id))).not.toContain('onHeading')
})

test('whoever is followed is found again behind a tunnel', async () => {
  const page = await openDevice()
  const context = page.context()
  // The permission isn't among those that openDevice gives, so it is added before the plugin first
  // asks for a position.
  await context.grantPermissions(['geolocation'])
  const follow = (id: string): Promise<void> =>
    page.evaluate((method) => kit.device.processRequest({ obj: 'device-backgroundLocation', id: method }), id)
  // Looks only at the newest report, because earlier ones stay in the list.
  const last = (): Promise<unknown> =>
    page.evaluate(() => kit.sent.filter(({ id }) => id === 'onLocation').at(-1)?.content)
  await context.setGeolocation({ latitude: 45, longitude: 9 })
  await follow('start')
  await expect.poll(last).toMatchObject({ latitude: 45 })
  // Without a position the browser reports an error to those who watch. The plugin is started only
  // once, so the later position shows that its watch has outlived the error.
  await context.setGeolocation(null)
  await expect.poll(last).toEqual({ error: 'Location information is unavailable.' })
  expect(await ask(page, 'backgroundLocation', 'isLocationEnabled')).toEqual({ result: false })
  await context.setGeolocation({ latitude: 46, longitude: 9 })
  await expect.poll(last).toMatchObject({ latitude: 46 })
})

test('what somebody says is told as it is understood, and answered when he is silent', async () => {
  const page = await openDevice()
  await page.evaluate(() => {
    // Stands in for the browser's recognition, with only the events and methods that this test
    // needs.
    class Recognition extends EventTarget {
      start(): void {
        // Meanwhile its user decides about the microphone.
        setTimeout(() => {
          this.dispatchEvent(new Event('start'))
          // Has the shape of a browser's result: the alternatives by number, and whether the text
          // is final. The second text is still being understood.
          const result = (transcript: string, isFinal: boolean): object => ({ 0: { transcript }, isFinal })
          const results = [result('una pizza', true), result('e una', false)]
          this.dispatchEvent(Object.assign(new Event('result'), { results }))
        }, 200)
      }
      stop(): void {
        this.dispatchEvent(new Event('end'))
      }
    }
    // Set under both names, since browsers differ in which of them they offer.
    Object.assign(window, { SpeechRecognition: Recognition, webkitSpeechRecognition: Recognition })
  })
  // Answered without a result. What is heard comes as events instead.
  const endless = { options: { continuos: true } }
  expect(await ask(page, 'speech', 'startListening', endless)).toEqual({})
  // The 100 milliseconds are shorter than the 200 until recognition starts. An answer with the
  // text shows that the silence isn't counted from the call, and "e una" is missing because it
  // never became final.
  const patient = { options: { timeOut: 100 } }
  expect(await ask(page, 'speech', 'startListening', patient)).toEqual({ result: ['una pizza'] })
  const told = await page.evaluate(() => kit.sent.filter(({ id }) => id === 'onSpeechRecognized'))
  expect(told.at(-1)!.content).toEqual([{ transcript: 'una pizza', isFinal: true }])
})

test('the first text has the wanted voice, too, though the browser still loads its voices', async () => {
  const page = await openDevice()
  await page.evaluate(() => {
    // The same array is filled later, so the list of voices is empty for the first 100
    // milliseconds.
    const voices: object[] = []
    const synthesis = Object.assign(new EventTarget(), {
      getVoices: () => voices,
      cancel: () => undefined,
      speak: (spoken: EventTarget) => {
        // Keeps what was spoken last, for the checks below. The end follows immediately, so that
        // no call has to wait for a voice.
        Object.assign(window, { spoken })
        spoken.dispatchEvent(new Event('end'))
      },
    })
    // The property can't simply be assigned, because browsers give it only a getter.
    Object.defineProperty(window, 'speechSynthesis', { value: synthesis })
    class Utterance extends EventTarget {
      constructor(readonly text: string) {
        super()
      }
    }
    Object.assign(window, { SpeechSynthesisUtterance: Utterance })
    setTimeout(() => {
      voices.push({ name: 'Alice', lang: 'it-IT' })
      synthesis.dispatchEvent(new Event('voiceschanged'))
    }, 100)
  })
  // Both are sent before there are any voices. The second takes the place of the first, yet both
  // have to be answered.
  const [stopped, spoken] = ['Ciao', 'Buonasera'].map((text) =>
    ask(page, 'speech', 'speak', { msg: { text, voice: 'Alice' } }),
  )
  expect([await stopped, await spoken]).toEqual([{}, {}])
  const last = (): Promise<object> => page.evaluate(() => Reflect.get(window, 'spoken') as object)
  expect(await last()).toMatchObject({ text: 'Buonasera', voice: { name: 'Alice' } })
  // The message may also be a plain text, or null, which is spoken as an empty text.
  await ask(page, 'speech', 'speak', { msg: 'Buonanotte' })
  expect(await last()).toMatchObject({ text: 'Buonanotte' })
  await ask(page, 'speech', 'speak', { msg: null })
  expect(await last()).toMatchObject({ text: '' })
})

test('the professional network signs somebody in, also after its script has failed', async () => {
  const page = await openDevice({ linkedInScriptUrl: 'https://network.test/in.js' })
  // Counts the requests for the script. Only the first one gets a script that breaks, so a later
  // init succeeds only if the plugin fetches it again.
  let answers = 0
  // In this script, authorize never calls anybody back. It adds a dialog at once and removes it
  // after 50 milliseconds, so the login can only be answered by noticing that the dialog has gone.
  await page.route('https://network.test/**', (route) =>
    route.fulfill({
      contentType: 'text/javascript',
      body: `IN = {
        init: ({ scope }) => {
          IN.ENV = { auth: { scope } }
          ${answers++ === 0 ? "setTimeout(() => { throw new Error('broken') })" : 'initEnd()'}
        },
        User: { authorize: () => setTimeout(() => document.querySelector('dialog').remove(), 50, document.body.append(document.createElement('dialog'))) },
      }`,
    }),
  )
  // Asked before init, so there is no network yet that could answer.
  expect(await ask(page, 'linkedin', 'get', { path: 'me' })).toHaveProperty('error')
  expect(await ask(page, 'linkedin', 'init', { appId: '1' })).toEqual({
    error: 'Plugin error: see detail in browser log',
  })
  // The second call arrives while the script for the first is still on its way. Both must be
  // answered.
  const twice = [1, 2].map(() => ask(page, 'linkedin', 'init', { appId: '1' }))
  expect(await Promise.all(twice)).toEqual([{}, {}])
  expect(await ask(page, 'linkedin', 'getActiveSession')).toEqual({
    result: { scope: 'r_basicprofile,r_emailaddress' },
  })
  // The user closes the network's window.
  expect(await ask(page, 'linkedin', 'login')).toEqual({})
})

test('whoever asks for the social network again while its script comes is answered, too', async () => {
  // The script is in the address itself and reports after 50 milliseconds that it is ready, which
  // leaves time for the second call.
  const page = await openDevice({ facebookScriptUrl: 'data:text/javascript,setTimeout(fbAsyncInit, 50)' })
  const twice = [1, 2].map(() => ask(page, 'facebook', 'init', { timeOut: 60_000 }))
  expect(await Promise.all(twice)).toEqual([{}, {}])
})

test.each([
  ['barcodeScanner', 'scan'],
  ['media', 'startRecord'],
])('whoever opens an app without https reads why it can’t %s.%s', async (plugin, method) => {
  const page = await openDevice()
  // Browsers leave mediaDevices undefined on pages that aren't secure. It is a getter, so it has
  // to be redefined, and this must happen before the plugin is called.
  await page.evaluate(() => Object.defineProperty(navigator, 'mediaDevices', { value: undefined }))
  expect(await ask(page, plugin, method, { src: 'a' })).toEqual({
    error: expect.stringContaining('https') as string,
  })
})

test('a phone’s own sheet shares no address of the page beside a text', async () => {
  const page = await openDevice()
  await page.evaluate(() => {
    // Makes the device pass for a phone.
    Object.assign(kit.device, { operatingSystem: 'android' })
    // Keeps the shared content instead of opening a sheet. The comparison below would fail if an
    // address were among it.
    navigator.share = async (content) => void Object.assign(window, { shared: content })
  })
  await ask(page, 'socialSharing', 'shareWithOptions', { options: { message: 'Ciao' } })
  expect(await page.evaluate(() => Reflect.get(window, 'shared') as unknown)).toEqual({
    title: '',
    text: 'Ciao',
  })
})

test.each([
  ['preferences', 'fetch', { key: 'none' }, { result: null }],
  ['touchid', 'has', { key: 'none' }, { result: false }],
  ['ble', 'isEnabled', {}, { result: true }],
  ['calendar', 'listCalendars', {}, { result: [] }],
  ['sms', 'send', { number: '1' }, { result: 'OK' }],
  ['signInWithApple', 'isAvailable', {}, { result: false }],
  ['signInWithApple', 'request', {}, { error: 'Plugin not available' }],
  ['accelerometer', 'getCurrentAcceleration', {}, { error: 'Accelerometer not supported' }],
  ['nfc', 'isAvailable', {}, { result: false }],
] as const)('%s.%s answers what a browser can tell', async (plugin, method, parameters, answer) => {
  // Each row opens its own device, so a key called "none" can't have been stored by another row.
  expect(await ask(await openDevice(), plugin, method, parameters)).toEqual(answer)
})

test('what is held to the phone comes with its type and its bytes, and not only as a text', async () => {
  const page = await openDevice()
  await page.evaluate(() => {
    class NDEFReader extends EventTarget {
      async scan(): Promise<void> {
        // The view covers only the two middle bytes of four. A plugin that read the whole buffer
        // would also report the zeros around them.
        const data = new DataView(Uint8Array.of(0, 255, 66, 0).buffer, 1, 2)
        const message = { records: [{ recordType: 'mime', mediaType: 'image/x', data }] }
        // The tag is reported before scan has returned, so the plugin must already be listening
        // when it calls scan.
        this.dispatchEvent(Object.assign(new Event('reading'), { serialNumber: '04:a2', message }))
      }
    }
    Object.assign(window, { NDEFReader })
    kit.device.processRequest({ obj: 'device-nfc', id: 'listen', cnt: {} })
  })
  const read = () =>
    page.evaluate(() => kit.sent.flatMap(({ id, content }) => (id === 'onTag' ? content : [])))
  // The colon is dropped from the serial number. As UTF-8, 255 is no valid byte and becomes the
  // replacement character, while 66 is "B".
  await expect.poll(read).toMatchObject([
    {
      id: '04a2',
      ndefMessage: { records: [{ recordType: 'mime', mediaType: 'image/x', data: [255, 66] }] },
      textMessage: ['\u{fffd}B'],
    },
  ])
})

// Buttons are counted from 1, so "No" as the second gives 2. In a prompt, "Cancel" gives null in
// place of the text. "Ada!" differs from the default text, which shows that the answer comes from
// the box.
test.each([
  ['alert', { buttonName: 'Bene' }, 'Bene', undefined],
  ['confirm', { buttonLabels: ['Sì', 'No'] }, 'No', 2],
  ['prompt', { defaultText: 'Ada' }, 'OK', { buttonIndex: 1, input1: 'Ada!' }],
  ['prompt', { defaultText: 'Ada' }, 'Cancel', { buttonIndex: 2, input1: null }],
])(
  'a %s with %j stands in the boxes of a set of widgets, and "%s" answers it',
  async (kind, cnt, presses, result) => {
    const page = await openDevice()
    // Starts the device again, this time with the button to press. It has to happen before the
    // question, since nobody else answers it.
    await page.evaluate((name) => kit.start({ presses: name }), presses)
    expect(await ask(page, 'notification', kind, { message: 'Chi?', ...cnt })).toEqual({ result })
  },
)
