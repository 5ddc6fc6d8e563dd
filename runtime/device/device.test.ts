/*
 * Plays both sides of the talk between a session's device and the native shell. The tests call
 * plugin methods and look at the commands that leave, then hand answers and events to
 * `handleEvent` and reports to `setProp`. An answer bears the method's name with `CB` added, and
 * its `cbId` ties it to the call. Every test starts with a new offline session; those that need
 * the cloud open another one in its place.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import type { ClientCommand } from '../../common/protocol'
import { openSession } from '../../test/support/session'
import type { TestSession } from '../../test/support/session'
import { LocalDriver } from '../fs/browser/localDriver'
import type { File } from '../fs/file'
import { NodeDriver } from '../fs/node/nodeDriver'
import { SessionEndedError } from '../errors/exceptions'
import type { Session } from '../session/session'
import { Device } from './device'
import type { DevicePlugin } from './plugin'
import { APP_MANAGER, PLUGINS } from '../../common/devicePlugins'
import type { PluginOperations } from '../../common/devicePlugins'

let session: Session
let device: Device
let opened: TestSession
/**
 * Gives the commands that have left since it was last asked, so a test can check one step at a
 * time. It reads `opened` only when called and so follows a second `open`.
 */
const sent = (): Promise<ClientCommand[]> => opened.sent()

beforeEach(() => open())

/**
 * Replaces session and device together. Handlers set on the earlier device are lost, so a test
 * that calls this itself must do so first.
 */
function open(offline = true): void {
  opened = openSession({ offline })
  ;({ session } = opened)
  ;({ device } = session)
  session.application.fileDriver = new LocalDriver()
}

describe('plugin calls', () => {
  test('carry named parameters and are answered by their callback ids, in any order, once', async () => {
    device.vibration.vibrate(300)
    // Two calls of the same operation are under way at once, so only the callback id can tell
    // their answers apart.
    const first = device.geolocation.getCurrentPosition({ timeout: 1 })
    const second = device.geolocation.getCurrentPosition()
    const calls = await sent()
    expect(calls).toEqual([
      { obj: 'device-vibration', id: 'vibrate', cnt: { time: 300 } },
      {
        obj: 'device-geolocation',
        id: 'getCurrentPosition',
        cbId: expect.stringMatching(/^.{24}$/) as unknown,
        cnt: { options: { timeout: 1 } },
      },
      expect.objectContaining({ cnt: { options: undefined } }),
    ])
    const answer = (call: ClientCommand | undefined, content: object): unknown =>
      device.geolocation.handleEvent({
        id: 'getCurrentPositionCB',
        content: { ...content, cbId: call?.cbId },
      })
    // The later call is answered first, and with an error, which must reject that call and leave
    // the other waiting.
    answer(calls[2], { error: { message: 'denied', code: 1 } })
    answer(calls[1], { result: 'here' })
    // A second answer to a settled call must change nothing: `first` stays at 'here'.
    answer(calls[1], { result: 'there' })
    expect(await first).toBe('here')
    await expect(second).rejects.toThrow('denied')
  })

  test('leave for every operation of every plugin', async () => {
    // The app manager isn't in the table of plugins, so it is added by hand to be checked in the
    // same way.
    const rows: [string, PluginOperations][] = [...Object.entries(PLUGINS), ['appManager', APP_MANAGER]]
    const operations = rows.flatMap(([name, { answered, sent: unanswered }]) =>
      Object.entries({ ...answered, ...unanswered }).map(([method, parameters]) => ({
        name,
        method,
        parameters,
      })),
    )
    for (const { name, method, parameters } of operations) {
      const plugin = Reflect.get(device, name) as Record<string, (...args: unknown[]) => unknown>
      // Each parameter gets its own name as its value. `vibrate` called with 'time' must therefore
      // send `{ time: 'time' }`, and swapped parameters would show at once.
      const answer = plugin[method]!(...parameters)
      const call = (await sent()).find(({ id }) => id === method)
      expect(call?.obj?.toLowerCase()).toBe(`device-${name}`.toLowerCase())
      expect(call?.cnt).toEqual(Object.fromEntries(parameters.map((parameter) => [parameter, parameter])))
      // Only a method that returns a promise needs a callback id; for the others nobody waits.
      expect(typeof call?.cbId).toBe(answer instanceof Promise ? 'string' : 'undefined')
      ;(plugin as unknown as DevicePlugin).handleEvent({ id: `${method}CB`, content: { cbId: call?.cbId } })
      await answer
    }
    // The total is fixed, so an operation added to the tables or lost from them fails here until
    // the number is changed too.
    expect(operations).toHaveLength(208 + 8)
  })

  // The launcher's answer must become a file even when the caller gives null as its name.
  test.each(['conto.pdf', null])(
    'a PDF file from the launcher is a file of the app: %s',
    async (filename) => {
      const rootPath = await mkdtemp(join(tmpdir(), 'device-'))
      onTestFinished(() => rm(rootPath, { recursive: true }))
      session.application.fileDriver = new NodeDriver({ rootPath, publicUrl: '' })
      const made = device.pdf.fromData('<p>Conto', { filename })
      const [call] = await sent()
      // The content arrives as base64, and the file has to hold the decoded text.
      device.pdf.handleEvent({ id: 'fromDataCB', content: { result: btoa('%PDF'), cbId: call?.cbId } })
      expect(await ((await made) as File).readAll()).toBe('%PDF')
    },
  )

  // The content has no `cbId`, so the operation's name alone has to lead to the waiting call.
  test('an answer without an id settles the latest call', async () => {
    const scan = device.barcodeScanner.scan()
    device.barcodeScanner.handleEvent({ id: 'scanCB', content: { result: 'code' } })
    expect(await scan).toBe('code')
  })

  test('one at a time where the plugin can take only one', async () => {
    session.cookies = { a: '0', b: '2' }
    const cookies = device.lscookies.getCookies()
    // The second call is refused on the spot and sends no command, which is why `others` is empty
    // below.
    await expect(device.lscookies.getCookies()).rejects.toThrow('error: you are already reading the cookies')
    const [call, ...others] = await sent()
    expect(others).toEqual([])
    const content = { result: { a: '1' }, cbId: call?.cbId }
    device.lscookies.handleEvent({ id: 'getCookiesCB', content })
    // The answer is merged into the cookies of the session: a changes from 0 to 1, and b stays
    // although the shell didn't mention it.
    expect(await cookies).toEqual({ a: '1', b: '2' })

    // The answer has freed the plugin for another call. An error doesn't reject this one; it gives
    // the cookies that the session already has.
    const again = device.lscookies.getCookies()
    device.lscookies.handleEvent({ id: 'getCookiesCB', content: { error: 'Plugin not found' } })
    expect(await again).toEqual({ a: '1', b: '2' })
  })

  test('the trace tells of a refusal that nobody waits for', () => {
    const warnings = vi.spyOn(session.dttobj, 'addWarning')
    // The result isn't awaited, so without the warning in the trace the refusal would go
    // unnoticed.
    device.notification.schedule({ title: 'Pizza' })
    device.notification.handleEvent({ id: 'scheduleCB', content: { error: 'Denied' } })
    expect(warnings).toHaveBeenCalledWith('device-notification', 'schedule: Denied')
  })

  test('end with the session', async () => {
    const scan = device.barcodeScanner.scan()
    // Ending the session must reject the waiting call as well as later ones, or their callers
    // would hang for good.
    await session.terminate()
    await expect(scan).rejects.toThrow(SessionEndedError)
    await expect(device.barcodeScanner.scan()).rejects.toThrow(SessionEndedError)
  })
})

test('keys for web push are a pair in the form that browsers take', async () => {
  const { mailTo, publicKey, privateKey } = await device.notification.generateKeys('mailto:a@example.org')
  // In base64 without padding, 87 characters hold 65 bytes and 43 hold 32: the sizes of an
  // uncompressed P-256 public key and of its private key.
  expect([mailTo, publicKey, privateKey]).toEqual([
    'mailto:a@example.org',
    expect.stringMatching(/^[\w-]{87}$/),
    expect.stringMatching(/^[\w-]{43}$/),
  ])
  session.application.params.pushContact = 'mailto:info@example.org'
  expect((await device.notification.generateKeys()).mailTo).toBe('mailto:info@example.org')
  // The keys are made without the shell, so no command may have left.
  expect(await sent()).toEqual([])
})

test('a question stands in each page of a session on the cloud until it is answered in one', async () => {
  open(false)
  const seen = device.notification.alert('Salvato')
  const [call] = await sent()
  // The page is loaded again.
  device.askAgain()
  // The repeated question is the same command with the same `cbId`, so an answer from either page
  // settles the one call.
  expect(await sent()).toEqual([call])
  device.notification.handleEvent({ id: 'alertCB', content: { cbId: call?.cbId } })
  await seen
  // Once one page has answered, the popup is to close in the others; the callback id says which
  // one.
  expect(await sent()).toEqual([{ id: 'closePopup', cnt: call?.cbId }])
})

test('events reach the handlers that the app has set, and nothing else', async () => {
  const clicks: unknown[] = []
  device.notification.onClick = (notification) => clicks.push(notification)
  device.notification.handleEvent({ id: 'onClick', content: { id: 7 } })
  // Only the first event has a handler set by the app. `beep` isn't one, `constructor` exists on
  // every object but must not be called, and `onTrigger` was never set.
  device.notification.handleEvent({ id: 'beep', content: 3 })
  device.notification.handleEvent({ id: 'constructor', content: 3 })
  device.notification.handleEvent({ id: 'onTrigger' })
  expect(clicks).toEqual([{ id: 7 }])
  expect(await sent()).toEqual([])
})

test.each([true, false])('a saved picture is opened where the device is: on a phone %s', (offline) => {
  open(offline)
  const files: unknown[] = []
  device.camera.onUpload = (file) => files.push(file)
  const content = { file: [{ path: 'uploaded/a.jpg', type: 'permanent', publicUrl: 'file:///a.jpg' }] }
  device.camera.handleEvent({ id: 'onPreUpload', content })
  // The same event gives one file offline and none on the cloud, where the handler isn't called at
  // all.
  expect(files).toEqual(offline ? [expect.objectContaining({ path: 'uploaded/a.jpg' })] : [])
})

describe('reports', () => {
  test('set time zone and platform, and once the language', () => {
    session.application.i18m.languages.set('it', new Map())
    // The user agent names two systems, and 'Android' has to win over both the iPhone and the
    // reported platform.
    device.setProp({ timeZone: 'Europe/Rome', language: 'it-IT', userAgent: 'Android iPhone', platform: 'x' })
    expect(device.platform).toBe('Android')
    // Without a user agent the reported platform counts. The new language is noted on the device,
    // but the session keeps the one it got first.
    device.setProp({ language: 'en-US', platform: 'Linux', networkState: 'none' })
    expect(session.locale).toMatchObject({ timeZone: 'Europe/Rome', language: 'it' })
    expect(session.langCode).toBe('it')
    expect(device).toMatchObject({ platform: 'Linux', language: 'en-US', networkState: 'none' })
    // The time zone belongs to the locale of the session and must not be left on the device as
    // well.
    expect(device).not.toHaveProperty('timeZone')
  })

  test('of a phone choose the look of its system, except in the preview', () => {
    device.setProp({ _isMobile: true, operatingSystem: 'ios' })
    expect(session.theme.ionPlatform).toBe('ios')
    device.setProp({ operatingSystem: 'android' })
    expect(session.theme.ionPlatform).toBe('md')
    // The look stands at `md` from the step before, so a preview that wrongly applied `ios` would
    // show.
    device.setProp({ operatingSystem: 'ios', isPreview: true })
    expect(session.theme.ionPlatform).toBe('md')
  })

  test('on a plugin stay there', () => {
    const changes: unknown[] = []
    device.onChange = (report) => changes.push(report)
    device.setProp({ plugin: 'camera', quality: 50 })
    // No plugin has this name, so the report is dropped. It must not fall through to the device
    // itself, nor call `onChange`.
    device.setProp({ plugin: 'none', quality: 50 })
    expect(device.camera).toHaveProperty('quality', 50)
    expect(device).not.toHaveProperty('quality')
    expect(changes).toEqual([])
  })

  test('change nothing that the device is made of', () => {
    const warnings: string[] = []
    session.application.logWriter = ({ message }) => warnings.push(message)
    // Parsing makes `__proto__` an ordinary key of the report. In an object literal it would set
    // the prototype instead, and the case wouldn't be tested.
    const report = JSON.parse(
      '{"session": 1, "setProp": 1, "__proto__": {"x": 1}, "constructor": 1, "onChange": 1, "camera": 1, "isMobile": true}',
    ) as Record<string, unknown>
    device.setProp(report)
    expect(device.session).toBe(session)
    expect(device.isMobile).toBe(false)
    expect(device).toBeInstanceOf(Device)
    // The id is the address that a plugin's commands carry, and `getPicture` is a method, so
    // neither may be overwritten by a report.
    device.setProp({ plugin: 'camera', onUpload: 1, getPicture: 1, id: 'x' })
    expect(device.camera.id).toBe('device-camera')
    expect(warnings).toEqual([
      'Reported fields not allowed: session, setProp, __proto__, constructor, onChange, camera, isMobile',
      'Reported fields not allowed: onUpload, getPicture, id',
    ])
  })

  test('give a new user segment back to the shell once', async () => {
    device.setProp({ userSegment: 'beta' })
    // The segment is already known, so the repeated report sends nothing.
    device.setProp({ userSegment: 'beta' })
    expect(await sent()).toEqual([
      { obj: 'device-device', id: 'setUserSegment', cnt: { userSegment: 'beta' } },
    ])
  })
})

test('a viewport is kept and passed on, unless a physical device decides', async () => {
  const viewport = (...params: unknown[]): object => ({
    obj: 'device-ui',
    id: 'setViewport',
    cnt: { params },
  })
  // Nothing has been set yet, so this sends the viewport 'none'.
  device.sendViewport()
  device.setViewport('tablet', 'horizontal', 'C2', false)
  session.application.phDeviceConnected = 'phone'
  // With a physical device connected, this call neither sends a command nor replaces the kept
  // viewport: the last command still tells of the tablet.
  device.setViewport('desktop', 'vertical', 'C3', false)
  device.sendViewport()
  expect(await sent()).toEqual([
    viewport('none', undefined, 'server', false),
    viewport('tablet', 'horizontal', 'C2', false),
    viewport('tablet', 'horizontal', 'server', true),
  ])
})
