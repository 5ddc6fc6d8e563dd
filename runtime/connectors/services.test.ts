// Requests as the services describe them, and what callers get when a service lets them down.

import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { testCloud } from '../../test/support/services'
import type { TestCloud } from '../../test/support/services'
import { DISPATCH_KEY, SMS_ACCOUNT, SMS_SENDER } from '../../tools/standIns/accounts'
import { dispatchService } from '../../tools/standIns/dispatch'
import { mailService } from '../../tools/standIns/mail'
import { smsService } from '../../tools/standIns/sms'
import type { Failure, StandIn } from '../../tools/standIns/standIn'
import { translationService } from '../../tools/standIns/translation'
import { createTask } from './dispatch'
import { Mailer } from './mailer'
import { sendSms } from './sms'
import { translate } from './translation'

const OTHER_ACCOUNT = { id: 'AC2', token: 'other-token' }
const TASK = {
  '@s.type': 'ZOVIR.Tookan',
  api_key: DISPATCH_KEY,
  order_id: '1042',
  customer_address: 'Via Roma 12',
  customer_phone: '-',
  job_delivery_datetime: '12/24/2026 20:00:00',
  timezone: '-60',
  has_pickup: '0',
  has_delivery: '1',
  layout_type: '0',
  fleet_id: '',
}

let services: Record<'sms' | 'dispatch' | 'translation' | 'mail', StandIn>
let cloud: TestCloud
const sent: { account: string; to: string }[] = []

beforeAll(async () => {
  const accounts = [SMS_ACCOUNT, OTHER_ACCOUNT].map(({ id, token }) => [id, token] as const)
  services = {
    sms: await smsService(new Map(accounts), (sms) => sent.push(sms)).start(),
    dispatch: await dispatchService([DISPATCH_KEY], () => {}).start(),
    translation: await translationService(['translation-key']).start(),
    mail: await mailService(['SG.key'], () => {}).start(),
  }
})
afterAll(() => Promise.all(Object.values(services).map((service) => service.stop())))

// One test overwrites `translateKey` and others count the logged lines, so a cloud kept from the
// test before would spoil them.
beforeEach(() => {
  sent.length = 0
  cloud = testCloud({
    twilioUrl: services.sms.origin,
    tookanUrl: services.dispatch.origin,
    translateUrl: services.translation.origin,
    translateKey: 'translation-key',
    sendGridUrl: services.mail.origin,
    sendGridKey: 'SG.key',
  })
})
afterEach(() => {
  vi.restoreAllMocks()
  for (const service of Object.values(services)) {
    service.work()
    service.closeKept = false
  }
})

/**
 * The default text holds a euro sign, a comma and a line break, which a form can't carry
 * unencoded.
 */
const smsTo = (to: string, account = SMS_ACCOUNT, text = 'Totale: €7,50\nCiao'): Promise<string> =>
  sendSms(cloud, account, { to, from: SMS_SENDER, text })

test('an SMS is a form, encoded as the service has it', async () => {
  expect(await smsTo('+393331234567')).toBe('201')
  const { path, headers, body } = services.sms.requests.at(-1)!
  expect(path).toBe(`/2010-04-01/Accounts/${SMS_ACCOUNT.id}/Messages.json`)
  expect(headers).toMatchObject({
    authorization: `Basic ${btoa(`${SMS_ACCOUNT.id}:${SMS_ACCOUNT.token}`)}`,
    'content-type': 'application/x-www-form-urlencoded',
  })
  // The plus of the number must be %2B, since a bare plus in a form is read as a space. Spaces are
  // %20, and the euro sign is its three UTF-8 bytes, E2 82 AC.
  expect(String(body)).toBe('To=%2B393331234567&From=%2B390000000001&Body=Totale%3A%20%E2%82%AC7%2C50%0ACiao')
})

test('a text that an app has cut in the middle of an emoji leaves all the same', async () => {
  // The emoji takes two UTF-16 units after the five of "Ciao ", so a cut at 6 leaves half of it.
  // `encodeURIComponent` alone throws on such a half; `encodeText` first turns it into U+FFFD.
  const text = 'Ciao 🍕'.slice(0, 6)
  expect(await smsTo('+393331234567', SMS_ACCOUNT, text)).toBe('201')
  expect(await translate(cloud, text, 'en')).toBe('[en] Ciao \uFFFD')
})

test('an SMS that is refused says why', async () => {
  expect(await smsTo('12')).toBe("400 - The 'To' number 12 is not a valid phone number.")
  expect(await smsTo('+393331234567', { ...SMS_ACCOUNT, token: 'wrong' })).toBe('401 - Authenticate')
  // An empty token ends the call before a request is made, so this case leaves nothing in the log.
  expect(await smsTo('+393331234567', { ...SMS_ACCOUNT, token: '' })).toBe('Account SMS mancante')
  expect(cloud.logged.join()).toMatch(/SMS failed: 400.*RQ/)
  expect(cloud.logged.join()).not.toMatch(/wrong|\+39|Totale/)
})

test('towns that write at the same time keep their accounts apart', async () => {
  const accounts = [SMS_ACCOUNT, OTHER_ACCOUNT]
  // Even calls use the first account and a number ending in 0, odd ones the second and a 1. The
  // last digit of each delivered number thus tells which account it must have come from.
  await Promise.all(Array.from({ length: 40 }, (_, i) => smsTo(`+39000000000${i % 2}`, accounts[i % 2])))
  expect(sent).toHaveLength(40)
  for (const { account, to } of sent) expect(account).toBe(accounts[Number(to.at(-1))]!.id)
})

test('a courier task leaves as it stands, and each answer counts', async () => {
  expect(await createTask(cloud, TASK)).toMatchObject({ status: 200, message: 'The task has been created.' })
  const { path, headers, body } = services.dispatch.requests.at(-1)!
  // The body is compared as text, so the order of the fields and the empty `fleet_id` count, too.
  expect([path, headers['content-type'], String(body)]).toEqual([
    '/v2/create_task',
    'application/json',
    JSON.stringify(TASK),
  ])
  expect(await createTask(cloud, { ...TASK, api_key: 'secret' })).toMatchObject({
    status: 101,
    message: 'Invalid API key',
  })
  expect(cloud.logged).toEqual([expect.stringContaining('Dispatch failed: 101')])
})

test('a text is translated, or empty', async () => {
  expect(await translate(cloud, 'l’acqua & il vino', 'en')).toBe('[en] l’acqua & il vino')
  cloud.services.translateKey = 'wrong'
  expect(await translate(cloud, 'acqua', 'en')).toBe('')
  expect(cloud.logged.join()).not.toContain('wrong')
})

/**
 * Each function reads `cloud` when it runs, so it gets the one of the current test. The order of
 * the keys matters: the limits are checked in this order below.
 */
const ask = {
  sms: () => smsTo('+393331234567'),
  dispatch: async () => {
    const { status, message } = await createTask(cloud, TASK)
    return `${status} ${message}`
  },
  translation: () => translate(cloud, 'acqua', 'en'),
  async mail() {
    const mailer = new Mailer({ application: cloud })
    Object.assign(mailer, { from: 'a@example.org', subject: 'Ciao', body: 'Ciao' })
    mailer.addTO('b@example.org')
    // A rejection becomes a value here, and the `message` tells it from an answer with a status
    // code.
    const failure = await mailer.send().catch((error: unknown) => error as Error)
    return 'message' in failure ? failure.message : String(failure.statusCode)
  },
}
const NO_ANSWER = {
  sms: 'Nessuna risposta',
  dispatch: '404 Nessuna risposta',
  translation: '',
  mail: 'The mail service does not answer',
}

test('a service may close a connection that was kept, and still gets everything once', async () => {
  for (const service of Object.values(services)) service.closeKept = true
  // The two calls of one service run one after the other, so the second can meet the connection
  // that the first has left open. An SMS has a new connection each time.
  const answers = Object.entries(ask).map(async ([name, run]) => [name, [await run(), await run()]] as const)
  expect(Object.fromEntries(await Promise.all(answers))).toEqual({
    sms: ['201', '201'],
    dispatch: Array(2).fill('200 The task has been created.'),
    translation: ['[en] acqua', '[en] acqua'],
    mail: ['202', '202'],
  })
  expect(sent).toHaveLength(2)
})

test.each<[Failure, Record<keyof typeof ask, string>]>([
  ['silent', NO_ANSWER],
  ['cutBefore', NO_ANSWER],
  ['cutAfter', NO_ANSWER],
  [
    'page',
    {
      sms: '502',
      dispatch: '404 Risposta non valida (502)',
      translation: '',
      mail: 'The mail service answers 502',
    },
  ],
])('who waits for a service that fails (%s) gets an answer in time', async (failure, expected) => {
  // Taken before the spy replaces it, otherwise the mock would call itself without end.
  const timeout = AbortSignal.timeout.bind(AbortSignal)
  // Silence lasts until the limit, so limits shrink to a twentieth: 10 seconds become 500 ms. The
  // other failures keep the full limit and must end by themselves.
  const limits = vi
    .spyOn(AbortSignal, 'timeout')
    .mockImplementation((limit) => timeout(failure === 'silent' ? limit / 20 : limit))
  for (const service of Object.values(services)) service.fail(failure)
  const answers = Object.entries(ask).map(async ([name, run]) => [name, await run()] as const)
  expect(Object.fromEntries(await Promise.all(answers))).toEqual(expected)
  // The spy records the limits as asked for, before they are shortened. One entry for each service
  // also means that a repeated request has no fresh limit.
  expect(limits.mock.calls).toEqual([[10_000], [30_000], [10_000], [30_000]])
  expect(cloud.logged).toHaveLength(4)
})
