// The page of development: a server sends the app's code over a socket.

import { SAMPLE_APP } from '../support/sampleApp'
import { readdir, readFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { Server } from 'socket.io'
import { expect, onTestFinished, test } from 'vitest'
import { publicFolder } from '../../tools/build/build'
import { servePages } from '../support/appPages'
import { launchBrowser } from '../support/browser'
import { sharedBuild } from '../support/builds'

/**
 * This text is never compiled with the test; the page gets it over the socket and runs it there.
 * The two titles are the signals that the test waits for. JSON.stringify turns the sent title into
 * a quoted literal, so 'told' becomes the statement document.title = "told", and quotes in a title
 * would not break it.
 */
const APP_CODE = `App.addScript({ register({ classes }) {
  classes.register('Session', class extends App.Session {
    onStart() { this.eval('document.title = "sent"') }
    onCommand(request) { this.eval('document.title = ' + JSON.stringify(request.query.title)) }
  })
} })`

test('runs the code and the events that the development server sends', async () => {
  const folder = await sharedBuild({ app: SAMPLE_APP, development: true })
  const http = createServer(servePages(folder))
  const sockets = new Server(http)
  // Port 0 lets the system choose a free one. The address further down can be read only once the
  // server listens.
  await new Promise<void>((resolve) => http.listen(0, '127.0.0.1', resolve))
  // Closing the socket server also closes the HTTP server that it is attached to.
  onTestFinished(() => sockets.close())
  const heard: unknown[] = []
  sockets.on('connection', (socket) => {
    socket.on('asid', (ids) => heard.push(ids))
    socket.on('offmsg', ({ content }: { content: { request: string } }) => {
      heard.push(content)
      // Other requests are noted but get no answer.
      if (content.request !== 'offcode') return
      // A text that doesn't parse comes first, so the test passes only if the page gets over it
      // and still runs the next one.
      socket.emit('offmsg', { type: 'eval', content: 'this is no script' })
      socket.emit('offmsg', { type: 'eval', content: APP_CODE })
      socket.emit('offmsg', { type: 'codecomplete' })
    })
  })

  const browser = await launchBrowser()
  onTestFinished(() => browser.close())
  const page = await browser.newPage()
  const origin = `http://127.0.0.1:${(http.address() as AddressInfo).port}`
  await page.goto(`${origin}/client/development.html?sid=a1&cid=c1`)
  await page.waitForFunction(() => document.title === 'sent')
  // Compares the whole list, so the order counts too: the page first gives the two ids of its
  // address, then asks for the code.
  expect(heard).toEqual([{ sid: 'a1', cid: 'c1' }, { request: 'offcode' }])
  const event = { id: 'onCommand', content: { query: { title: 'told' } } }
  // Goes to all connected sockets, here the one page. The id names the method of the session, and
  // the content arrives as its request.
  sockets.emit('offmsg', { type: 'events', content: [event] })
  await page.waitForFunction(() => document.title === 'told')
})

test('other builds hold no page that runs sent code or loads itself again, and no lines of the sources', async () => {
  const folder = await sharedBuild({ app: 'app' })
  const files = await readdir(publicFolder({ folder }), { recursive: true })
  // The names are paths relative to the public folder, so a match in a folder's name counts as
  // well.
  expect(files.filter((file) => /development|preview\.|gallery/.test(file))).toEqual([])
  for (const page of ['public/index.html', 'public/client/index.html', 'pages/first-md.html'])
    expect(await readFile(join(folder, page), 'utf8')).not.toContain('/dev/')
  for (const file of files.filter((name) => name.endsWith('.js')))
    expect(await readFile(join(publicFolder({ folder }), file), 'utf8')).not.toContain('designPlaces')
})
