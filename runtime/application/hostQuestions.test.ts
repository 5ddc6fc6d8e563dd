/*
 * Asks questions on behalf of an app and plays the hosting process that answers them. What the app
 * sends out collects in `toHost`; a test takes the question's id from there and hands a reply to
 * `handleMessage`, which settles the promise waiting under that id. An id exists only once its
 * question has been sent, so asking comes before answering.
 */
import { expect, test } from 'vitest'
import type { MessageToApp } from '../../common/hostProtocol'
import { openSession } from '../../test/support/session'
import type { TestSession } from '../../test/support/session'
import { handleMessage } from '../entry/hostLink'

function openHosted(): TestSession & { answer: (message: MessageToApp) => void } {
  const opened = openSession({ offline: false })
  const platform = { createFileDriver: () => opened.application.fileDriver! }
  return { ...opened, answer: (message) => handleMessage(opened.application, message, platform) }
}

/** The last command to a connector. */
function commandIn({ toHost }: TestSession): { conn?: string; data: Record<string, unknown> } {
  // Messages of other types are passed over. With two commands out this finds the second, so the
  // first one's id must be read before the next command is sent.
  const message = toHost.findLast(({ type }) => type === 'ccm') as unknown
  return (message as { cnt: ReturnType<typeof commandIn> }).cnt
}

test('a connector answers who has asked, in whatever order', async () => {
  const hosted = openHosted()
  const { application, session, answer } = hosted
  const listed = application.hostQuestions.listCloudConnectors(session)
  const { cbid } = commandIn(hosted).data
  const code = new Uint8Array([1, 2])
  // Bytes need no reading first, so the command is already out when this call returns its promise.
  const changed = application.hostQuestions.changeCloudConnectorSourceCode(session, 'cassa', code, {
    key: 'K',
  })
  // The bytes 1 and 2 are AQI= in base64, because a message carries JSON. `restart: true` comes
  // from the method; the caller gave only the key.
  expect(commandIn(hosted)).toMatchObject({
    conn: 'cassa',
    type: 'remoteCmd',
    data: {
      cmd: 'changeCode',
      sid: session.id,
      args: [
        { _t: 'buffer', data: 'AQI=' },
        { restart: true, key: 'K' },
      ],
    },
  })
  const second = commandIn(hosted).data.cbid
  // The later question is answered first, and with an error. Each reply settles the promise of its
  // own id, so the list still waits.
  answer({ type: 'ccm', cnt: { type: 'response', cbid: second, data: { error: 'wrong key' } } })
  answer({ type: 'ccm', cnt: { type: 'response', cbid, data: { result: ['cassa'] } } })
  await expect(changed).rejects.toThrow('wrong key')
  expect(await listed).toEqual(['cassa'])
})

test('nothing is sent without a key, nor a configuration that is none', async () => {
  const hosted = openHosted()
  const { hostQuestions } = hosted.application
  const { session, toHost } = hosted
  await expect(hostQuestions.restartCloudConnector(session, 'cassa', {})).rejects.toThrow(
    'The key is required in order to restart',
  )
  // The text doesn't begin with "http", so it is taken as the configuration itself and not as an
  // address.
  const changed = hostQuestions.changeCloudConnectorConfig(session, 'cassa', 'x', { key: 'K' })
  await expect(changed).rejects.toThrow("config isn't a valid JSON")
  expect(toHost).toEqual([])
})

test('a connector that goes, and a session that ends, leave nobody waiting', async () => {
  const { application, session, answer } = openHosted()
  const gone = application.hostQuestions.pingCloudConnector(session, 'cassa')
  const other = application.hostQuestions.pingCloudConnector(session, 'magazzino')
  // No `questions` are named here, so everything asked of this connector is dropped. The question
  // to the other one stays until the session ends.
  answer({ type: 'ccm', cnt: { type: 'disconnect', data: { name: 'cassa' } } })
  await expect(gone).rejects.toThrow('Connection closed unexpectedly')
  await session.terminate({ force: true })
  await expect(other).rejects.toThrow('ended')
})

test('only an installed app hears of its server', async () => {
  const { application, session, toHost, answer } = openHosted()
  // Without an installed app this gives a warning and sends nothing.
  expect(await application.hostQuestions.getServerStatus(session)).toBeUndefined()
  application.parentType = 'master'
  const status = application.hostQuestions.getServerStatus(session)
  // The id is spelled `cbId` here, unlike the `cbid` of connector commands. Handing the whole
  // content back keeps it.
  const { cnt } = toHost.at(-1) as { cnt: { cbId: string; sid: string } }
  answer({ type: 'serverStatusResult', cnt: { ...cnt, status: { uptime: 5 } } })
  expect(await status).toEqual({ uptime: 5 })
})
