import { mkdtemp, rm } from 'node:fs/promises'
import { networkInterfaces, tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { testCloud } from '../../test/support/services'
import type { TestCloud } from '../../test/support/services'
import { PATIENCE } from '../../test/support/patience'
import { mailService } from '../../tools/standIns/mail'
import type { SentMail } from '../../tools/standIns/mail'
import { StandIn } from '../../tools/standIns/standIn'
import { FS } from '../fs/fs'
import { NodeDriver } from '../fs/node/nodeDriver'
import { Mailer } from './mailer'

/**
 * The order counts: the test with two towns finds a mail's address by the place of its key in this
 * list.
 */
const KEYS = ['SG.town-a', 'SG.town-b', 'SG.test']

let service: StandIn
let cloud: TestCloud
const sent: { mail: SentMail; key: string }[] = []

beforeAll(async () => {
  service = await mailService(KEYS, (mail, key) => sent.push({ mail, key })).start()
})
afterAll(() => service.stop())
beforeEach(() => {
  sent.length = 0
  cloud = testCloud({ sendGridUrl: service.origin, sendGridKey: KEYS[0], sendGridTestKey: 'SG.test' })
})

/**
 * `Object.assign` goes through the setters, so `htmlBody` adds a text to the mail. Without
 * addresses the mail has no recipient.
 */
function mailTo(...addresses: string[]): Mailer {
  const mailer = new Mailer({ application: cloud })
  Object.assign(mailer, { from: 'shop@example.org', subject: 'Ciao', htmlBody: '<p>Ciao</p>' })
  for (const address of addresses) mailer.addTO(address)
  return mailer
}

test('a mail leaves as the service describes it', async () => {
  const mailer = new Mailer({ application: cloud })
  mailer.fromName = 'Bottega'
  // No sender is set yet, so this sets no header and stays false. `deliveryReceipt` comes after
  // the sender and takes his address.
  mailer.readReceipt = true
  mailer.from = 'shop@example.org'
  mailer.deliveryReceipt = true
  mailer.replyTo = 'info@example.org'
  mailer.subject = 'Perché no?'
  // The last text of each kind is sent, so this draft must not arrive, and plain text goes before
  // HTML.
  mailer.htmlBody = '<p>draft</p>'
  mailer.body = 'Ciao'
  mailer.htmlBody = '<p>Ciao</p>'
  mailer.priority = 1
  // 1,600,000,000.6 seconds, which are rounded to 1,600,000,001.
  mailer.date = new Date(1_600_000_000_600)
  mailer.addTO('anna@example.org', 'Anna')
  // Recipients are compared in lower case over all three lists, so this one repeats Anna. With the
  // empty one gone too, no `cc` is left to send.
  mailer.addCC('ANNA@example.org')
  mailer.addCC('')
  mailer.addBCC('log@example.org')
  expect(await mailer.send()).toEqual({ statusCode: 202, requestId: expect.any(String) as string })
  const { headers, path } = service.requests.at(-1)!
  expect([path, headers.authorization, headers['content-type']]).toEqual([
    '/v3/mail/send',
    'Bearer SG.town-a',
    'application/json',
  ])
  expect(sent[0]!.mail).toEqual({
    personalizations: [
      { to: [{ email: 'anna@example.org', name: 'Anna' }], bcc: [{ email: 'log@example.org' }] },
    ],
    from: { email: 'shop@example.org', name: 'Bottega' },
    reply_to: { email: 'info@example.org' },
    subject: 'Perché no?',
    content: [
      { type: 'text/plain', value: 'Ciao' },
      { type: 'text/html', value: '<p>Ciao</p>' },
    ],
    headers: { 'Return-Receipt-To': 'shop@example.org', 'X-Priority': '1' },
    send_at: 1_600_000_001,
  })
  // The getters look at the first text alone, which is the draft.
  expect([mailer.htmlBody, mailer.body, mailer.readReceipt]).toEqual(['<p>draft</p>', undefined, false])
  mailer.priority = 0
  expect(mailer.priority).toBeUndefined()
  expect(() => Object.assign(mailer, { priority: true })).toThrow('it must be number or string')
})

test('refusals come with the reason and the status, and no log entry holds a key or an address', async () => {
  await expect(mailTo().send()).rejects.toMatchObject({
    statusCode: 400,
    message: expect.stringContaining('The to array is required') as string,
  })
  const stranger = mailTo('anna@example.org')
  stranger.setKeys('SG.wrong')
  stranger.setKeys('')
  await expect(stranger.send()).rejects.toMatchObject({ statusCode: 401 })
  // A mailer takes its key when it is made, so the settings must change before `mailTo`.
  cloud.services = { ...cloud.services, sendGridKey: '', sendGridTestKey: '' }
  await expect(mailTo('anna@example.org').send()).rejects.toMatchObject({
    statusCode: 401,
    message: 'No key of the mail service is set',
  })
  // The two refusals of the service are logged. The missing key is noticed before anything is
  // asked.
  expect(cloud.logged).toHaveLength(2)
  expect(cloud.logged.join()).not.toMatch(/SG\.|@/)
})

test('towns that mail at the same time keep their keys apart', async () => {
  const mails = Array.from({ length: 40 }, (_, index) => {
    const key = KEYS[index % 2]!
    const mailer = mailTo(`${index % 2}@example.org`)
    mailer.setKeys(key)
    return mailer.send()
  })
  await Promise.all(mails)
  expect(sent).toHaveLength(40)
  for (const { mail, key } of sent)
    expect(mail.personalizations[0]!.to[0]!.email).toBe(`${KEYS.indexOf(key)}@example.org`)
})

test('after a mail with the test key others wait', async () => {
  // Without the normal key a new mailer falls back on the test key.
  cloud.services.sendGridKey = ''
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const first = mailTo('anna@example.org').send()
  // The warning is logged after the pause has been noted, so from here on a second mail must be
  // refused.
  await vi.waitFor(() => expect(cloud.logged.join()).toContain('waiting for 10 seconds'), PATIENCE)
  await expect(mailTo('anna@example.org').send()).rejects.toThrow('ERR: no sendgrid key was provided')
  vi.runAllTimers()
  vi.useRealTimers()
  expect(await first).toMatchObject({ statusCode: 202 })
  expect(sent).toHaveLength(1)
})

test('files are attached from the disk and from public addresses alone', async () => {
  const root = await mkdtemp(join(tmpdir(), 'mail-'))
  const fs = new FS(new NodeDriver({ rootPath: root, publicUrl: '' }))
  const logo = fs.file('pictures/logo.png')
  await fs.directory('pictures').create()
  await logo.create()
  await logo.write(Buffer.from('png'))
  await logo.close()
  const web = await new StandIn(({ path }) =>
    path === '/menu.pdf' ? { status: 200, body: 'pdf' } : { status: 404 },
  ).start()
  const mailer = mailTo('anna@example.org')
  await mailer.addAttachment(logo, true)
  await expect(mailer.addAttachment({ url: `${web.origin}/menu.pdf` })).rejects.toThrow('is not public')
  // The machine's own addresses in its networks are as private as `localhost`.
  const cards = Object.values(networkInterfaces()).flatMap((card) => card ?? [])
  for (const host of [
    'localhost',
    ...cards.filter(({ family }) => family === 'IPv4').map((card) => card.address),
  ])
    await expect(mailer.addAttachment({ url: `http://${host}:1/` })).rejects.toThrow('is not public')
  // The settings are read at each attachment, so the same mailer may now fetch from this host and
  // port.
  cloud.services.privateHosts = `x ${new URL(web.origin).host}`
  await mailer.addAttachment({ url: `${web.origin}/menu.pdf` })
  await expect(mailer.addAttachment({ url: `${web.origin}/none` })).rejects.toThrow(
    'Error during request, status code:404',
  )
  await expect(mailer.addAttachment({ url: '' })).rejects.toThrow('Missing URL Parameter')
  await mailer.send()
  // The refused and failed files have left nothing behind, because an attachment is added after
  // its bytes have come.
  expect(sent[0]!.mail.attachments).toEqual([
    {
      content: 'cG5n',
      filename: 'logo.png',
      type: 'image/png',
      disposition: 'inline',
      content_id: 'logo.png',
    },
    { content: 'cGRm', filename: 'menu.pdf', type: 'application/octet-stream', disposition: 'attachment' },
  ])
  await web.stop()
  await rm(root, { recursive: true })
})
