import { createServer, request } from 'node:http'
import type { IncomingMessage, Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { readServiceSettings } from '../../common/serviceSettings'
import { Mailer } from '../../runtime/connectors/mailer'
import { push } from '../../runtime/connectors/push/push'
import { sendSms } from '../../runtime/connectors/sms'
import { testCloud } from '../../test/support/services'
import { SMS_ACCOUNT, SMS_SENDER } from '../standIns/accounts'
import { startMessageServices } from '../standIns/messages'
import type { MessageServices } from '../standIns/messages'
import { outboxHandler } from './handler'
import { Outbox } from './messages'

const outbox = new Outbox()
let running: MessageServices
let host: Server

// The outbox numbers messages from 1, so the text message gets 1, the push messages 2 and 3, and
// the mail 4.
beforeAll(async () => {
  running = await startMessageServices(outbox)
  const answer = outboxHandler(outbox)
  host = createServer((incoming, response) => {
    // The handler gives false for addresses that aren't its own, and leaves the response open
    // then. An error closes the connection, so that a test fails instead of waiting.
    answer(incoming, response).then(
      (answered) => answered || response.writeHead(404).end(),
      (error: Error) => response.destroy(error),
    )
  })
  // The handler looks at the address of the connection, so the server listens on the loopback
  // address.
  await new Promise<void>((done) => host.listen(0, '127.0.0.1', done))
  const cloud = testCloud(readServiceSettings(running.environment))
  await sendSms(cloud, SMS_ACCOUNT, { to: '+393331234567', from: SMS_SENDER, text: 'Nuovo ordine\n#7' })
  // Two tokens of different services give two messages in the outbox.
  await push(cloud, {}, { topic: 'app', title: 'Ordine', body: 'È arrivato', payload: { id: 7 } }, [
    'gcm-a:1',
    `apn-${'ab'.repeat(32)}`,
  ])
  const mailer = new Mailer({ application: cloud })
  // Each odd piece has its purpose below: markup in the subject must appear escaped, the script
  // must vanish from the preview, and the picture must be found by its cid.
  Object.assign(mailer, {
    from: 'shop@example.org',
    subject: 'Grazie <b>Anna</b>',
    htmlBody: '<p>L&#39;ordine</p><script>parent.document.body.remove()</script><img src="cid:logo.png">',
  })
  mailer.email.attachments.push({
    content: 'cG5n',
    filename: 'logo.png',
    type: 'image/png',
    disposition: 'inline',
    content_id: 'logo.png',
  })
  mailer.addTO('anna@example.org', 'Anna')
  await mailer.send()
})
afterAll(async () => {
  host.close()
  await Promise.all(Object.values(running.services).map((service) => service.stop()))
})

/**
 * Sends what a browser at this machine would send. The headers of a test come last, so they can
 * replace the host. Connection: keep-alive, which the handler insists on, comes from Node's
 * default agent.
 */
async function get(path: string, headers: Record<string, string> = {}) {
  const { port } = host.address() as AddressInfo
  const answer = await new Promise<IncomingMessage>((resolve, reject) => {
    request({ port, host: '127.0.0.1', path, headers: { host: `localhost:${port}`, ...headers } }, resolve)
      .once('error', reject)
      .end()
  })
  return { status: answer.statusCode, headers: answer.headers, body: await text(answer) }
}

test('what the services took is listed, the newest first, and by recipient', async () => {
  expect(outbox.messages.map(({ kind }) => kind)).toEqual(['mail', 'push', 'push', 'sms'])
  const { body } = await get('/outbox')
  // In the page, only the entries of the list use a span, one each for the title.
  const titles = [...body.matchAll(/<span>(.*?)<\/span>/g)].map(([, title]) => title)
  expect(titles).toEqual(['Grazie &lt;b&gt;Anna&lt;/b&gt;', 'Ordine', 'Ordine', 'Nuovo ordine'])
  // The preview has lost the tags and the whole script. The apostrophe was decoded and then
  // escaped again.
  expect(body).toContain('<small>L&#39;ordine</small>')
  const filtered = await get(`/outbox?to=${encodeURIComponent('+393331234567')}`)
  expect([...filtered.body.matchAll(/<li>/g)]).toHaveLength(1)
  // Without an id the newest message of the recipient is opened, so the full text with its line
  // break appears, too.
  expect(filtered.body).toContain('Nuovo ordine\n#7')
})

test('a mail is shown with its pictures, and can do nothing', async () => {
  const { body, headers } = await get(`/outbox/mail/${outbox.messages[0]!.id}`)
  expect(body).toContain('<img src="data:image/png;base64,cG5n">')
  // The policy must begin with sandbox and nowhere allow scripts. It also holds when the mail is
  // opened outside its frame.
  expect(headers['content-security-policy']).toMatch(/^sandbox(?!.*allow-scripts)/)
})

// Each case changes a single header of a request that would otherwise be answered.
test.each([
  ['another name for this machine', { host: 'attacker.example' }],
  ['a proxy', { 'x-forwarded-for': '10.0.0.1' }],
  ['a proxy that says little', { via: '1.1 town' }],
  ['a proxy with a header of its own', { 'x-real-ip': '10.0.0.1' }],
  ['a proxy that says nothing', { connection: 'close' }],
])('nobody reads it through %s', async (_name, headers) => {
  // 4 is the id of the mail, so a missing message can't be the reason for the refusal.
  for (const path of ['/outbox', '/outbox/mail/4']) expect((await get(path, headers)).status).toBe(403)
})
