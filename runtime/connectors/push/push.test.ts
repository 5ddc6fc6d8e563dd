/*
 * Runs `push` against local services for Android, Apple and browsers, and compares what they
 * received with what was reported to the caller. The services start once and are shared by all
 * tests. The lists of received messages are emptied and the cloud's settings made anew before each
 * test, while the services' own request records are not reset here. Tests therefore count requests
 * from a starting number or look at the last ones.
 */
import { generateVAPIDKeys } from 'web-push'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { testCloud } from '../../../test/support/services'
import type { TestCloud } from '../../../test/support/services'
import { AndroidPushService } from '../../../tools/standIns/push/android'
import type { AndroidMessage } from '../../../tools/standIns/push/android'
import { ApplePushService } from '../../../tools/standIns/push/apple'
import type { AppleMessage } from '../../../tools/standIns/push/apple'
import { BrowserPushService } from '../../../tools/standIns/push/browsers'
import type { PushMessage } from './message'
import { push } from './push'
import type { PushCredentials, PushOutcome } from './push'

/**
 * Sixty-four hexadecimal digits.
 */
const IPHONE = 'ab'.repeat(32)
const MESSAGE: PushMessage = {
  topic: 'app.town',
  title: 'Nuovo ordine',
  badge: 1,
  sound: 'true',
  body: 'Hai un nuovo ordine',
  payload: { id: 7 },
}

let android: AndroidPushService
let apple: ApplePushService
let browsers: BrowserPushService
let cloud: TestCloud
/**
 * The callbacks that fill these lists are handed over once, so the lists are emptied in place and
 * never replaced.
 */
const toAndroid: AndroidMessage[] = []
const toApple: AppleMessage[] = []
const toBrowsers: unknown[] = []

beforeAll(async () => {
  android = await new AndroidPushService((message) => toAndroid.push(message)).start()
  apple = await new ApplePushService({ keyId: 'KEY', teamId: 'TEAM' }, (message) =>
    toApple.push(message),
  ).start()
  browsers = await new BrowserPushService((message) => toBrowsers.push(message)).start()
})
afterAll(() => Promise.all([android.stop(), apple.stop(), browsers.stop()]))
beforeEach(() => {
  for (const list of [toAndroid, toApple, toBrowsers]) list.length = 0
  // The origin of the local browser service must be listed in `webPushOrigins`, since otherwise
  // only https addresses of known hosts are accepted.
  cloud = testCloud({
    fcmUrl: android.origin,
    fcmKey: android.serviceAccount('town'),
    apnUrl: apple.origin,
    apnKey: apple.signingKey,
    apnKeyId: 'KEY',
    apnTeamId: 'TEAM',
    webPushOrigins: browsers.origin,
  })
})
// The last test shortens the time limits and silences the services. Neither may reach another
// test.
afterEach(() => {
  vi.restoreAllMocks()
  for (const service of [android, apple, browsers]) service.work()
})

/**
 * Gathers the reports in the order they come in, which varies when several services are involved.
 * The cast lets tests pass tokens of a wrong form, such as null.
 */
async function outcomes(
  token: unknown,
  credentials: PushCredentials = {},
  message = MESSAGE,
): Promise<PushOutcome[]> {
  const reported: PushOutcome[] = []
  await push(cloud, credentials, message, token as string, (outcome) => reported.push(outcome))
  return reported
}

function browserToken() {
  const keys = generateVAPIDKeys()
  return { token: browsers.subscribe(keys.publicKey), keys: { ...keys, mailTo: 'mailto:info@example.org' } }
}

test('each service gets the message in its own words', async () => {
  // 'unknown' and null fit no service and are dropped without a report. The other three tokens
  // give one report each, and `undefined` is the one for browsers that have their message.
  const reported = await outcomes(['gcm-a:1', 'unknown', null, `apn-${IPHONE}`, browserToken()])
  expect(reported).toHaveLength(3)
  expect(reported).toEqual(
    expect.arrayContaining([
      { sent: [{ device: 'a:1' }], failed: [] },
      { sent: [{ device: IPHONE }], failed: [] },
      undefined,
    ]),
  )
  // Android data holds only texts, so the badge 1 arrives as '1' and the payload as JSON. The body
  // travels as `message`.
  expect(toAndroid).toEqual([
    {
      project: 'town',
      token: 'a:1',
      data: {
        topic: 'app.town',
        title: 'Nuovo ordine',
        badge: '1',
        sound: 'true',
        message: 'Hai un nuovo ordine',
        payload: '{"id":7}',
      },
      notification: { title: 'Nuovo ordine', body: 'Hai un nuovo ordine' },
    },
  ])
  // The topic is missing from `aps` because it travels as a header.
  expect(toApple).toEqual([
    {
      device: IPHONE,
      topic: 'app.town',
      aps: { alert: { title: 'Nuovo ordine', body: 'Hai un nuovo ordine' }, badge: 1, sound: 'true' },
      payload: { id: 7 },
    },
  ])
  expect(toBrowsers).toEqual([MESSAGE])
  // A 0 says that no token was usable. A single token is treated as a list of one.
  expect(await outcomes([])).toEqual([0])
  expect(await outcomes('abc')).toEqual([0])
})

test.each(['high', 10])(
  'a priority is a matter between services, and a title alone shows nothing on Apple: %s',
  async (priority) => {
    // Android looks up 10 and finds 'HIGH', while 'high' isn't in its table and is put in
    // capitals. For Apple, 'high' is looked up and becomes 10, and 10 stays as it is.
    const message = { topic: 'app.town', title: 'T', priority }
    await outcomes(['gcm-a:1', `apn-${IPHONE}`], {}, message)
    expect(toAndroid[0]).toMatchObject({
      data: { topic: 'app.town', title: 'T' },
      android: { priority: 'HIGH' },
    })
    expect(apple.requests.at(-1)!.headers['apns-priority']).toBe('10')
    // Apple's title is only added to an existing text, so without one `aps` stays empty.
    expect(toApple[0]!.aps).toEqual({})
  },
)

test('a browser that is off still gets what has not expired', async () => {
  const now = Math.round(Date.now() / 1000)
  // The messages go out one after the other, so the last three requests are in the order of this
  // list.
  for (const expiry of [undefined, now + 600, now - 5])
    await outcomes(browserToken(), {}, { title: 'T', ...(expiry && { expiry }) })
  const times = browsers.requests.slice(-3).map(({ headers }) => Number(headers.ttl))
  // Without an expiry the default of 60 seconds holds, and a time in the past is raised to 0. The
  // precision of -2 allows a difference of less than 50 seconds.
  expect(times).toEqual([60, expect.closeTo(600, -2), 0])
})

test.each(['body', 'alert', 'message'])('phones show the text, which may be called "%s"', async (name) => {
  // Android renames 'body' and 'alert' to 'message', and Apple renames 'body' and 'message' to
  // 'alert'. Each leaves its own name alone, so all three end up the same.
  await outcomes(['gcm-a:1', `apn-${IPHONE}`], {}, { topic: 'app.town', [name]: 'Hai un ordine' })
  expect(toAndroid[0]!.notification).toEqual({ title: '', body: 'Hai un ordine' })
  expect(toApple[0]!.aps).toEqual({ alert: 'Hai un ordine' })
})

test('devices that are gone are told apart from those that have the message', async () => {
  android.gone.add('gone:1')
  apple.gone.add(IPHONE)
  // Sixty different tokens of full length: index 10 becomes 'a' with 63 zeros before it. The first
  // goes alone, and the rest share the streams that the service allows.
  const devices = Array.from({ length: 60 }, (_, index) => `apn-${index.toString(16).padStart(64, '0')}`)
  const [first, second] = await outcomes(['gcm-a:1', 'gcm-gone:1', 'gcm-bad']).then(async (reported) => [
    reported[0],
    (await outcomes([...devices, `apn-${IPHONE}`, 'apn-bad']))[0],
  ])
  // The set belongs to the shared service, and other tests send to the same iPhone. It is cleared
  // before the checks, so a failing one can't leave it filled.
  apple.gone.clear()
  expect(first).toEqual({
    sent: [{ device: 'a:1' }],
    failed: expect.arrayContaining([
      { device: 'gone:1', status: 404, response: { reason: 'UNREGISTERED' } },
      { device: 'bad', status: 400, response: { reason: 'INVALID_ARGUMENT' } },
    ]) as unknown,
  })
  expect(second).toMatchObject({
    failed: expect.arrayContaining([
      { device: IPHONE, status: 410, response: { reason: 'Unregistered' } },
      { device: 'bad', status: 400, response: { reason: 'BadDeviceToken' } },
    ]) as unknown,
  })
  expect((second as { sent: unknown[] }).sent).toHaveLength(60)
  const browser = browserToken()
  browsers.unsubscribe(browser.token)
  // Browsers report a failure as text, without a list of devices.
  expect(await outcomes(browser)).toEqual([
    'Error: status code:410 body: "push subscription has unsubscribed or expired."',
  ])
})

// Each row overrides one setting or token. The empty Apple key isn't replaced by the cloud's,
// because defaults only stand in for `undefined`. 'PRIVATE KEY' is taken for a key because it
// contains these words, whereas '/none.p8' is taken for a path.
test.each<[string, unknown, PushCredentials, outcome: string]>([
  [
    'no service account',
    'gcm-a:1',
    { androidKey: 'AAAA:server-key' },
    'The key for Android push is no service account',
  ],
  [
    'no signing key',
    `apn-${IPHONE}`,
    { appleKey: '' },
    'Apple push needs a signing key, its id and the id of its team',
  ],
  [
    'a broken signing key',
    `apn-${IPHONE}`,
    { appleKey: 'PRIVATE KEY' },
    'The signing key for push messages is not usable',
  ],
  [
    'a missing key file',
    `apn-${IPHONE}`,
    { appleKey: '/none.p8' },
    "The signing key for Apple push can't be read",
  ],
  [
    'an address that is no push service',
    { token: { endpoint: 'https://10.0.0.1/', keys: {} }, keys: {} },
    {},
    'Error: unknown push service',
  ],
])('with %s nothing leaves', async (_name, token, credentials, outcome) => {
  const before = android.requests.length + apple.requests.length
  expect(await outcomes(token, credentials)).toEqual([outcome])
  expect(android.requests.length + apple.requests.length).toBe(before)
})

test('a wrong key is refused, and no log entry tells it', async () => {
  const account = JSON.parse(cloud.services.fcmKey) as Record<string, string>
  // The key still signs, but under another sender's name, so the refusal comes from the service.
  const androidKey = JSON.stringify({ ...account, client_email: 'push@other.iam.example' })
  expect(await outcomes('gcm-a:1', { androidKey })).toEqual(['Invalid JWT Signature.'])
  const reason = { reason: 'InvalidProviderToken' }
  // Apple refuses each request by itself, so this failure is listed under the device, whereas
  // Android's concerns the whole call.
  expect(await outcomes(`apn-${IPHONE}`, { appleTeamId: 'OTHER' })).toMatchObject([
    { failed: [{ response: reason }] },
  ])
  expect(cloud.logged).toHaveLength(2)
  expect(cloud.logged.join()).not.toMatch(/PRIVATE|bearer|other|a:1|abab/)
})

test('towns that push at the same time keep their keys apart', async () => {
  const accounts = ['town-0', 'town-1'].map((project) => android.serviceAccount(project))
  // Calls with even numbers use 'town-0' and the device 'a:0', odd ones 'town-1' and 'a:1'. A
  // project and a token with different last digits would show that one call used another's key.
  await Promise.all(
    Array.from({ length: 20 }, (_, i) => outcomes(`gcm-a:${i % 2}`, { androidKey: accounts[i % 2] })),
  )
  expect(toAndroid).toHaveLength(20)
  for (const { project, token } of toAndroid) expect(project.at(-1)).toBe(token.at(-1))
})

test('services that never answer end within their limits', async () => {
  // The real function is kept before it is replaced, or the replacement would call itself. A limit
  // of 10,000 milliseconds shrinks to 500.
  const timeout = AbortSignal.timeout.bind(AbortSignal)
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((limit) => timeout(limit / 20))
  for (const service of [android, apple, browsers]) service.fail('silent')
  const reported = await outcomes(['gcm-a:1', `apn-${IPHONE}`, browserToken()])
  // Android already fails when asking for its access token, so it reports a text. Apple needs no
  // such request and lists the device with status 0.
  expect(reported).toEqual(
    expect.arrayContaining([
      'The Android push service does not answer',
      { sent: [], failed: [{ device: IPHONE, status: 0, response: { reason: 'no answer' } }] },
      'Error: no answer',
    ]),
  )
})
