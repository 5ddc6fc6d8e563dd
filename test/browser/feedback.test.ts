// A tester tells from his phone what has gone wrong, and the town's owner reads it.

import type pg from 'pg'
import { devices } from 'playwright-core'
import type { Browser } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { FS } from '../../runtime/fs/fs'
import { NodeDriver } from '../../runtime/fs/node/nodeDriver'
import type { Session } from '../../runtime/session/session'
import { findSession, readTrace } from '../../runtime/trace/reading'
import { launchBrowser } from '../support/browser'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'
import { PATIENCE } from '../support/patience'
import { openSampleDatabase } from '../support/sampleShops'

let server: TestHost
let browser: Browser
let sql: pg.Client

// The database client needs the address that the started server gives, so the server comes first.
// Afterwards the client disconnects before the server stops.
beforeAll(async () => {
  server = await startTestHost()
  sql = await openSampleDatabase(server.database.url)
  browser = await launchBrowser()
})
afterAll(async () => {
  await browser.close()
  await sql.end()
  await server.stop()
})

async function readTickets(): Promise<Record<string, unknown>[]> {
  // The newest comes first. The tests take the first row as the ticket they have just filed, so
  // they can't run at the same time on this database.
  const { rows } = await sql.query('select * from z_issues order by creationdate desc')
  return rows as Record<string, unknown>[]
}

test.each(['/', '/BE'])(
  'a ticket from %s has screen, version, picture and trace',
  { timeout: 300_000 },
  async (path) => {
    // The spy has to listen before the ticket is sent, because the link is later looked for in the
    // calls it has noted. The lines are still printed.
    const log = vi.spyOn(console, 'log')
    const context = await browser.newContext({ ...devices['Pixel 7'], locale: 'it-IT' })
    const page = await context.newPage()
    await page.goto(server.origin + path)
    const tap = (name: string): Promise<void> => page.getByText(name, { exact: true }).tap()
    await tap('Consegna')
    const secret = page.locator('main input[type=password]')
    await secret.fill('segreta')
    await page.locator('.version').tap()
    await page.getByPlaceholder('Il tuo nome').fill('Ada')
    await page.getByPlaceholder('Il tuo feedback').fill('Non va')
    // Whoever has second thoughts about his address leaves half of it there.
    await page.getByText('Tienimi informato').tap()
    await page.getByPlaceholder('Email').fill('ada@')
    await page.getByText('Tienimi informato').tap()
    await page.getByText('Invia il feedback').tap()
    // The number appears once the ticket has been answered. Closing the context earlier could cut
    // off the sending.
    await page.getByText('Il tuo numero è').waitFor()
    await context.close()

    const [filed] = (await readTickets()) as [Record<string, unknown>]
    expect(filed).toMatchObject({
      authorname: 'Ada',
      buildname: expect.stringContaining('1.0'),
      buildformat: path === '/' ? 'MOB' : 'SRV',
      sourceobject: { viewId: 'Fields' },
    })
    // The ticket holds a path and not a whole address, so the origin goes before it.
    const picture = await fetch(`${server.origin}${String(filed.screenshot)}`)
    expect(picture.headers.get('content-type')).toBe('image/jpeg')

    // The owner follows the link in the log.
    const entry = new RegExp(`Ticket ${String(filed.code)} has come.*(http\\S+)`)
    // The calls are joined with line breaks, which the dot in the pattern doesn't match. So the
    // link must stand in the same line as the code of this ticket. As long as there is none, the
    // result is undefined and the wait goes on.
    const link = await vi.waitUntil(() => entry.exec(log.mock.calls.flat().join('\n'))?.[1], PATIENCE)
    const files = new FS(new NodeDriver({ rootPath: server.appFolder, publicUrl: '' }))
    const written = async (): Promise<string> => {
      const session = await findSession(files, new URL(link).searchParams.get('session')!)
      // An empty text for a session that isn't found yet lets the poll below ask again instead of
      // failing.
      return session ? JSON.stringify(await readTrace(files, session)) : ''
    }
    await expect.poll(written).toContain('Feedback.Ticket.answer')
    // A page in a context of its own: the viewer has nothing of the tester's phone, neither its
    // storage nor its cookies.
    const viewer = await browser.newPage()
    await viewer.goto(link)
    await viewer.getByText('Ticket.answer').first().waitFor()
    await viewer.close()
  },
)

test('an app elsewhere leaves its tickets here over HTTP, and no file but pictures', async () => {
  const page = await browser.newPage()
  await page.goto(server.origin)
  await page.getByText('Buongiorno!').waitFor()
  await page.evaluate(() => {
    const { feedback } = (window as unknown as { Client: { proxy: { session: Session } } }).Client.proxy
      .session
    // The server plays both parts here. With an address set, the app treats the desk as one that
    // is elsewhere, though it is its own origin.
    feedback.serverUrl = `${location.origin}/`
    feedback.newFeedback({
      author: 'Carla',
      description: 'Da lontano',
      screenshot: { checked: true },
      submit: { style: { textTransform: 'uppercase' } },
      successMessage: 'Thank <b>you</b>!',
    })
  })
  const send = page.getByRole('button', { name: 'Add feedback' })
  // The style given with the options above must reach the button of the form.
  expect(await send.evaluate(({ style }) => style.textTransform)).toBe('uppercase')
  await send.click()
  // An element whose whole text is "you" exists only if the message was shown as markup. Shown as
  // plain letters, the tags would be part of a longer text.
  await page.getByText('Your number is').getByText('you', { exact: true }).waitFor()
  const answer = await page.evaluate(async () => {
    const { session } = (window as unknown as { Client: { proxy: { session: Session } } }).Client.proxy
    const ask = await session.application.loadFeedbackDesk!()
    // Asks from within the app for the list, which it may not have while its tickets go to another
    // server. The answer carries an error that names that server.
    return ask(session, { op: 'gettickets' })
  })
  expect(answer.err).toBe(
    `Only whoever runs the server that keeps these tickets can read and change them: ${server.origin}`,
  )
  await page.close()
  const [filed] = await readTickets()
  expect(filed).toMatchObject({ authorname: 'Carla', buildformat: 'MOB', screenshot: expect.any(String) })

  // A form goes out as multipart with its own boundary, a string as plain text, so no header is
  // set here. Each answer is read as JSON.
  const post = async (msgType: string, body: FormData | string): Promise<unknown> =>
    (await fetch(`${server.origin}/?mode=rest&msgType=${msgType}`, { method: 'POST', body })).json()
  const form = new FormData()
  form.append('file', new File(['<script>'], 'screen.jpg'))
  // The first file has the name of a picture but markup inside. This one begins like a picture,
  // but goes on with markup and is called .html. The empty list below says that neither was kept.
  const jpeg = new Uint8Array([0xff, 0xd8, 0xff])
  form.append('file', new File([jpeg, '<h1>Chiamate questo numero'], 'screen.html'))
  expect(await post('feedback-screenshot', form)).toEqual([])
  expect(await post('feedback', JSON.stringify({ op: 'gettickets' }))).toHaveProperty('err')
  const appinfo = { id: 'other', name: 'Another app' }
  const other = { op: 'addticket', screenshot: 'https://evil.example/x.jpg', appinfo }
  expect(await post('feedback', JSON.stringify(other))).toHaveProperty('res.fid')
  // The ticket is accepted, but without the address of a picture kept elsewhere. Its code is 1
  // although other tickets came before, so each app has its own count.
  expect((await readTickets())[0]).toMatchObject({ screenshot: null, applicationjsonid: 'other', code: 1 })
})
