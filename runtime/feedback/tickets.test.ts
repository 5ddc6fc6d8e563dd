/*
 * Drives tickets from a phone's session through askForTickets to the cloud and its database, and
 * checks what each kind of asker may do. Settings reach the cloud's application through a shared
 * variable that register reads, and a caller's address is put on the cloud session after
 * connecting. Both tables are emptied before each test. Pictures and the owner's commands are
 * tested directly on the cloud's side.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { openAppCloud } from '../../test/support/appCloud'
import type { AppCloud } from '../../test/support/appCloud'
import type { Application } from '../application/application'
import type { File } from '../fs/file'
import type { Session } from '../session/session'
import { askForTickets } from './desk'
import { keepPicture, removeOldPictures } from './pictures'
import { askForOwner, takeTickets } from './tickets'

const OFF = { err: 'Il servizio di feedback non è abilitato' }

let cloud: AppCloud
let params: Record<string, string>
/**
 * Not emptied between tests, so the exact comparison below holds only while a single test causes
 * news.
 */
const told: unknown[] = []

beforeAll(async () => {
  cloud = await openAppCloud({
    register(application: Application) {
      takeTickets(application)
      application.info.id = 'app'
      application.databaseList = ['DBVyk']
      application.tellTester = async (_session, news) => void told.push(news)
      // The phone's own word must not count.
      application.params = application.isOffline() ? { feedback: 'true', development: 'true' } : params
    },
  })
})
afterAll(() => cloud.close())
beforeEach(async () => {
  params = { feedback: 'true', development: 'true' }
  // The expected codes count from 1, which needs tables without earlier tickets.
  await cloud.sql.query('truncate z_issueapplications, z_issues')
})

/**
 * Pasted into a statement, this description would end its quoted string. A test below expects it
 * back unchanged.
 */
const ticket = { op: 'addticket', authorname: 'Ada', description: "'); drop table z_issues; --" }

async function connectFrom(address: string): Promise<Session> {
  const { phone, cloudSession } = await cloud.connect()
  cloudSession().device.ipAddress = address
  return phone
}

const connect = (): Promise<Session> => connectFrom('127.0.0.1')

/**
 * Turns replies into plain values: JSON text is parsed, while 'OK' stays as it is. An error that
 * askForTickets itself has caught comes out nested, as { err: { err: … } }.
 */
async function ask(phone: Session, command: object): Promise<unknown> {
  const { res, err } = await askForTickets(phone, command)
  return err ? { err } : typeof res === 'string' && res !== 'OK' ? JSON.parse(res) : res
}

test('tickets that come at the same moment get one number each', async () => {
  const phones = await Promise.all(Array.from({ length: 20 }, connect))
  const filed = await Promise.all(phones.map((phone) => ask(phone, ticket)))
  const numbers = filed.map((answer) => (answer as { code: number }).code)
  // The answers may come in any order, so they are sorted by number; the default sort would put 10
  // before 2.
  expect(numbers.sort((a, b) => a - b)).toEqual(Array.from({ length: 20 }, (_, i) => i + 1))
  expect((await cloud.sql.query('select from z_issueapplications')).rowCount).toBe(1)

  // Of 20 tickets, newest first, the offset skips 20 to 11.
  const page = (await ask(phones[0]!, { op: 'gettickets', offset: '10' })) as { code: number }[]
  expect(page.map(({ code }) => code)).toEqual([10, 9, 8, 7, 6, 5, 4, 3, 2, 1])
  const [latest] = (await ask(phones[0]!, { op: 'list', filter: '' })) as { code: number }[]
  expect(latest?.code).toBe(20)
})

test('the page of development votes and comments, and reads no address of a tester', async () => {
  const phone = await connect()
  const { fid: id } = (await ask(phone, { ...ticket, notificationemails: 'ada@example.com' })) as {
    fid: string
  }
  const act = (more: object): string =>
    JSON.stringify({ AuthorID: 'a', AuthorName: 'Bea', ActivityDate: '2026-3-3 9:5:2', ...more })
  // Votes are taken back by their exact text, so adding and removing share this one string.
  const vote = act({ ActivityType: 70 })
  const comment = act({ ActivityType: 80, Message: 'Anch’io', AuthorEmail: 'bea@example.com' })
  const update = (type: string, activity: string): Promise<unknown> =>
    ask(phone, { op: 'updateticket', type, id, act: activity })
  const votes = async (): Promise<unknown> =>
    (await cloud.sql.query('select votes from z_issues')).rows[0].votes
  await update('addvote', vote)
  await update('addcomment', comment)
  expect(await votes()).toBe(1)
  const [listed] = (await ask(phone, { op: 'gettickets' })) as object[]
  expect(listed).toMatchObject({
    description: ticket.description,
    activities: [{ ActivityType: 70 }, { Message: 'Anch’io' }],
  })
  expect(JSON.stringify(listed)).not.toContain('@example.com')
  expect(told).toEqual([{ to: 'ada@example.com', code: 1, author: 'Bea', comment: 'Anch’io' }])
  // The second time there is nothing to take away.
  await update('removevote', vote)
  await update('removevote', vote)
  expect(await votes()).toBe(0)
  // Each plain object inherits a member of this name, so it must not pass for a known type.
  expect(await update('constructor', vote)).toEqual({ err: 'Invalid update' })
})

const FILED = { fid: expect.any(String), code: 1 }
const DEVELOPMENT = { feedback: 'true', development: 'true' }

test.each([
  ['while feedback is off', {}, '127.0.0.1', [OFF, OFF, OFF]],
  ['of a server for users', { feedback: 'true' }, '127.0.0.1', [FILED, OFF, OFF]],
  ['at another machine than the developer’s', DEVELOPMENT, '192.168.1.7', [FILED, OFF, OFF]],
])('strangers %s read and change nothing', async (_case, settings, address, answers) => {
  params = settings
  const phone = await connectFrom(address)
  // In the order of the answers in the table. The ticket is filed first, hence its code 1.
  const commands = [ticket, { op: 'gettickets' }, { op: 'updateticket', type: 'addvote', id: 'x', act: '{}' }]
  for (const [i, command] of commands.entries()) expect(await ask(phone, command)).toEqual(answers[i])
  for (const op of ['list', 'removeticket']) expect(await ask(phone, { op, id: 'x' })).toEqual(OFF)
})

test('whoever runs the server reads and removes tickets with their pictures, which go by themselves after some months', async () => {
  const { phone, cloudSession } = await cloud.connect()
  const { application, fs } = cloudSession()
  const takePicture = async (): Promise<File> => {
    const upload = fs.file('screen.png', 'temp')
    // In latin1, \x89 becomes a single byte, as kindOf expects it. These six bytes are enough,
    // since only the beginning is compared.
    await upload.writeContent(Buffer.from('\x89PNG\r\n', 'latin1'))
    return upload
  }
  const picture = await keepPicture(await takePicture())
  const { fid: id } = (await ask(phone, ticket)) as { fid: string }
  const address = await picture.getPublicUrl({ relative: true })
  // The ticket was filed without a picture, so its address is entered by hand for the removal to
  // find.
  await cloud.sql.query('update z_issues set screenshot = $1', [address])
  // It also holds once nobody may file tickets any more.
  params = {}
  const list = async (): Promise<unknown> =>
    JSON.parse(String(await askForOwner(application, { op: 'gettickets' })))
  expect(await list()).toMatchObject([{ id, screenshot: address, authorname: 'Ada' }])
  await askForOwner(application, { op: 'removeticket', id })
  expect(await list()).toEqual([])
  expect(await picture.exists()).toBe(false)
  await expect(askForOwner(application, { op: 'removeticket', id })).rejects.toThrow('Unknown ticket')

  const other = await keepPicture(await takePicture())
  const inDays = (days: number): number => Date.now() + days * 86_400_000
  // Pictures stay 90 days. Passing a time 89 and then 91 days ahead tests both sides of the limit
  // without waiting, and no ticket refers to this picture.
  await removeOldPictures(fs, inDays(89))
  expect(await other.exists()).toBe(true)
  await removeOldPictures(fs, inDays(91))
  expect(await other.exists()).toBe(false)
})
