import { beforeEach, describe, expect, test } from 'vitest'
import type { ClientCommand } from '../../common/protocol'
import { Application } from '../application'
import { Locale } from '../session/locale'
import { Device } from './device'
import type { DeviceSession } from './session'
import { createTheme } from './theme'

let sent: ClientCommand[]
let warnings: string[]
let session: DeviceSession
let device: Device

function newDevice(offline = true): Device {
  sent = []
  warnings = []
  session = {
    id: 'S1',
    application: new Application({ offline }),
    locale: new Locale(),
    fs: { file: (path: string) => ({ path }) } as unknown as DeviceSession['fs'],
    cookies: { a: '0', b: '2' },
    theme: createTheme(),
    eleMap: new Map(),
    dttobj: { addWarning: (_id, message) => warnings.push(message) },
    sendCommands: (commands) => sent.push(...commands),
  }
  return new Device(session)
}

beforeEach(() => {
  device = newDevice()
})

describe('plugin calls', () => {
  test('carry named parameters and are answered by their callback ids, in any order, once', async () => {
    device.vibration.vibrate(300)
    const first = device.geolocation.getCurrentPosition({ timeout: 1 })
    const second = device.geolocation.getCurrentPosition()
    expect(sent).toEqual([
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
    answer(sent[2], { error: { message: 'denied', code: 1 } })
    answer(sent[1], { result: 'here' })
    answer(sent[1], { result: 'there' })
    expect(await first).toBe('here')
    await expect(second).rejects.toThrow('denied')
  })

  test('an answer without an id settles the latest call', async () => {
    const scan = device.barcodeScanner.scan()
    device.barcodeScanner.handleEvent({ id: 'scanCB', content: { result: 'code' } })
    expect(await scan).toBe('code')
  })

  test('one at a time where the plugin can take only one', async () => {
    const cookies = device.lscookies.getCookies()
    await expect(device.lscookies.getCookies()).rejects.toThrow('error: you are already reading the cookies')
    expect(sent).toHaveLength(1)
    device.lscookies.handleEvent({ id: 'getCookiesCB', content: { result: { a: '1' }, cbId: sent[0]?.cbId } })
    expect(await cookies).toEqual({ a: '1', b: '2' })
  })
})

test('events reach the handlers that the app has set, and nothing else', () => {
  const clicks: unknown[] = []
  device.notification.onClick = (notification) => clicks.push(notification)
  device.notification.handleEvent({ id: 'onClick', content: { id: 7 } })
  device.notification.handleEvent({ id: 'beep', content: 3 })
  device.notification.handleEvent({ id: 'constructor', content: 3 })
  device.notification.handleEvent({ id: 'onTrigger' })
  expect(clicks).toEqual([{ id: 7 }])
  expect(sent).toEqual([])
})

test('a saved picture is opened where the device is, not on the cloud', () => {
  const event = { id: 'onPreUpload', content: { file: [{ path: 'uploaded/a.jpg', type: 'permanent' }] } }
  for (const [offline, expected] of [
    [true, [{ path: 'uploaded/a.jpg' }]],
    [false, []],
  ] as const) {
    const files: unknown[] = []
    const { camera } = newDevice(offline)
    camera.onUpload = (file) => files.push(file)
    camera.handleEvent(event)
    expect(files).toEqual(expected)
  }
})

describe('reports', () => {
  test('set time zone, language and platform, once for the language', () => {
    session.application.i18m.languages.set('it', new Map())
    device.setProp({
      timeZone: 'Europe/Rome',
      language: 'it-IT',
      userAgent: 'Android iPhone',
      platform: 'Linux',
    })
    device.setProp({ language: 'en-US', platform: 'Linux', networkState: 'none' })
    expect(session.locale).toMatchObject({ timeZone: 'Europe/Rome', language: 'it' })
    expect(session.langCode).toBe('it')
    expect(device).toMatchObject({ platform: 'Linux', language: 'en-US', networkState: 'none' })
    expect(device).not.toHaveProperty('timeZone')
  })

  test('of a phone choose the look of its system, except in the preview', () => {
    device.setProp({ _isMobile: true, operatingSystem: 'ios' })
    expect(session.theme.ionPlatform).toBe('ios')
    device.setProp({ operatingSystem: 'android' })
    expect(session.theme.ionPlatform).toBe('md')
    device.setProp({ operatingSystem: 'ios', isPreview: true })
    expect(session.theme.ionPlatform).toBe('md')
  })

  test('on a plugin stay there', () => {
    const changes: unknown[] = []
    device.onChange = (report) => changes.push(report)
    device.setProp({ plugin: 'camera', quality: 50 })
    device.setProp({ plugin: 'none', quality: 50 })
    expect(device.camera).toHaveProperty('quality', 50)
    expect(device).not.toHaveProperty('quality')
    expect(changes).toEqual([])
  })

  test('change nothing that the device is made of', () => {
    const report = JSON.parse(
      '{"session": 1, "setProp": 1, "__proto__": {"x": 1}, "constructor": 1, "onChange": 1, "camera": 1, "isMobile": true}',
    ) as Record<string, unknown>
    device.setProp(report)
    expect(device.session).toBe(session)
    expect(device.isMobile).toBe(false)
    expect(device).toBeInstanceOf(Device)
    device.setProp({ plugin: 'camera', onUpload: 1, getPicture: 1, id: 'x' })
    expect(device.camera.id).toBe('device-camera')
    expect(warnings).toEqual([
      'Reported fields not allowed: session, setProp, __proto__, constructor, onChange, camera, isMobile',
      'Reported fields not allowed: onUpload, getPicture, id',
    ])
  })

  test('give a new user segment back to the shell once', () => {
    device.setProp({ userSegment: 'beta' })
    device.setProp({ userSegment: 'beta' })
    expect(sent).toEqual([{ obj: 'device-device', id: 'setUserSegment', cnt: { userSegment: 'beta' } }])
  })
})

test('a viewport is kept and passed on, unless a physical device decides', () => {
  const viewport = (...params: unknown[]): object => ({
    obj: 'device-ui',
    id: 'setViewport',
    cnt: { params },
  })
  device.sendViewport()
  device.setViewport('tablet', 'horizontal', 'C2', false)
  session.application.phDeviceConnected = 'phone'
  device.setViewport('desktop', 'vertical', 'C3', false)
  device.sendViewport()
  expect(sent).toEqual([
    viewport('none', undefined, 'server', false),
    viewport('tablet', 'horizontal', 'C2', false),
    viewport('tablet', 'horizontal', 'server', true),
  ])
})
