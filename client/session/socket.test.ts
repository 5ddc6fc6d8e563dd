// The renderer's connection to a session on a server, in Chromium.

import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Server } from 'socket.io'
import { expect, onTestFinished, test } from 'vitest'
import { launchBrowser } from '../../test/support/browser'
import { addModule } from '../../test/support/page'
import type * as SocketFixture from './socket.fixture'

/**
 * Runs the renderer in a browser page against a local Socket.IO server and follows one session
 * from its first events to the reload after a lost connection. `kit` exists only inside the page,
 * where `addModule` puts it, so only callbacks of `page.evaluate` may use it.
 */
declare const kit: typeof SocketFixture

test('events and commands travel over the socket; a lost one covers the app and the next reloads it', async () => {
  const http = createServer((_request, response) => response.end('<!doctype html>'))
  const io = new Server(http)
  const received: unknown[] = []
  io.on('connection', (socket) => socket.onAny((name, content) => received.push([name, content])))
  // Port 0 lets the system choose a free one, which the page's address then reads back.
  await new Promise<void>((resolve) => http.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => io.close())

  const browser = await launchBrowser()
  onTestFinished(() => browser.close())
  const page = await browser.newPage()
  const url = `http://127.0.0.1:${(http.address() as AddressInfo).port}/app1/`
  await page.context().addCookies([
    { name: 'sid', value: 'S', url },
    { name: 'cid', value: 'C', url },
  ])
  // Whoever sends a link can't choose the session.
  await page.goto(`${url}?sid=X&cid=X`)
  await addModule(page, 'client/session/socket.fixture.ts', 'kit')
  // The result of `evaluate` is serialised on its way out of the page, so the fixture is swapped
  // for undefined.
  await page.evaluate(() => kit.startOnline() && undefined)
  await expect.poll(() => received).toHaveLength(2)
  expect(received).toEqual([
    ['asid', { sid: 'S', cid: 'C', appname: 'app1' }],
    ['appmsg', { sid: 'S', events: [{ id: 'onStart', content: {} }, { id: 'defineStyle' }] }],
  ])

  // Waiting starts before the message is sent, or the console line could come too early to be
  // noticed. The texts awaited afterwards show that the page is still there.
  const refused = page.waitForEvent('console', (message) => message.text().includes('Refused'))
  io.emit('redirect', 'javascript:document.body.remove()')
  await refused
  io.emit('appmsg', {
    content: [{ id: 'ov', cnt: { id: 'view', elements: [{ id: '1', c: 'Box', t: 'Shop' }] } }],
  })
  await page.getByText('Shop').waitFor()
  io.emit('appmsg', { content: [{ obj: '1', id: 'ue', cnt: { t: 'Cart' } }] })
  await page.getByText('Cart').waitFor()

  const reloaded = page.waitForEvent('load')
  // The cover may vanish with the reload before the test could look for it. The observer therefore
  // notes it in the session storage, which outlasts the reload.
  await page.evaluate(() => {
    const watcher = new MutationObserver(() => {
      if (document.body.innerText.includes("You're offline")) sessionStorage.setItem('covered', 'yes')
    })
    watcher.observe(document.body, { childList: true, subtree: true })
  })
  // Fires "disconnect" in the page, which shows the cover and opens a second socket. That one
  // reloads the page as soon as it connects.
  io.disconnectSockets()
  await reloaded
  // The ids come from the cookies and not from the "X" in the query, and connecting has moved them
  // into the storage.
  expect(await page.evaluate(() => Object.fromEntries(Object.entries(sessionStorage)))).toMatchObject({
    sid: 'S',
    cid: 'C',
    covered: 'yes',
  })
})
