// The hosting process with real child processes, as browsers and strangers meet it.

import { once } from 'node:events'
import { readdir, truncate, writeFile } from 'node:fs/promises'
import { connect } from 'node:net'
import { join } from 'node:path'
import type { Browser } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../support/browser'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'
import { connectStranger } from '../support/stranger'

let server: TestHost
let browser: Browser

beforeAll(async () => {
  server = await startTestHost()
  browser = await launchBrowser()
})

// The end of the server is itself tested here, with two connections that would stay open by
// themselves. The browser is closed first so that only these two remain from this file's last
// steps.
afterAll(async () => {
  await browser.close()
  // Somebody loads a file and never takes all of it. The server ends nevertheless.
  await writeFile(join(server.appFolder, 'files/long.txt'), '')
  // Extends the empty file to 100 million bytes without writing them. That is more than the
  // connection's buffers hold, so the transfer stalls as long as nobody reads.
  await truncate(join(server.appFolder, 'files/long.txt'), 100_000_000)
  const slow = connect(server.host.port, '127.0.0.1')
  // Being cut off may raise an error on the socket, which without a listener would end the test
  // run.
  slow.on('error', () => undefined)
  slow.write('GET /app/files/long.txt HTTP/1.1\r\nhost: x\r\n\r\n')
  // Somebody's phone is asleep and doesn't answer that it has been cut off. A restart doesn't wait for that, either.
  const asleep = connect(server.host.port, '127.0.0.1')
  asleep.on('error', () => undefined)
  asleep.write(
    'GET /socket.io/?EIO=4&transport=websocket HTTP/1.1\r\nhost: x\r\nconnection: upgrade\r\nupgrade: websocket\r\n' +
      'sec-websocket-version: 13\r\nsec-websocket-key: AAAAAAAAAAAAAAAAAAAAAA==\r\n\r\n',
  )
  // The first bytes have arrived on both, so the download and the upgraded connection are under
  // way when the server is told to stop. Nothing is read from them afterwards.
  await Promise.all([once(slow, 'readable'), once(asleep, 'readable')])
  const start = performance.now()
  await server.stop()
  expect(performance.now() - start).toBeLessThan(25_000)
  slow.destroy()
  asleep.destroy()
})

test('serves what is public and nothing else', async () => {
  await writeFile(join(server.appFolder, 'files/menu.html'), '<script>alert(1)</script>')
  await writeFile(join(server.appFolder, 'files/private/keys.txt'), 'secret')
  // Redirects are not followed, so a test sees the server's own first answer.
  const get = (path: string): Promise<Response> => fetch(server.origin + path, { redirect: 'manual' })

  const page = await get('/')
  expect(page.headers.get('content-type')).toBe('text/html; charset=utf-8')
  expect(page.headers.get('content-security-policy')).toContain("frame-ancestors 'self'")
  // An uploaded page may be shown, but the bare `sandbox` policy keeps its scripts from running
  // and gives it an origin of its own.
  expect((await get('/app/files/menu.html')).headers.get('content-security-policy')).toBe('sandbox')
  const strange = [
    '/app/files/private/keys.txt',
    '/app/files/x/..%2fprivate/keys.txt',
    '/app/files/%2e%2e/files/private/keys.txt',
    '/..%2f..%2fetc%2fpasswd',
    '/client/%00',
    '/cloud/app.js',
  ]
  // `fetch` leaves `%2f` in a path as it is, so such addresses reach the server still encoded. The
  // path is passed along as the message, to name the one that failed.
  for (const path of strange) expect((await get(path)).status, path).toBe(404)
})

test('a browser that knows this machine by another name goes on with that', async () => {
  const socket = connect(server.host.port, '127.0.0.1')
  // Written by hand to give a host name other than the one connected to. With HTTP/1.0 the server
  // closes the connection after its answer, which is what ends `toArray` below.
  socket.end('GET /client/configuration.json HTTP/1.0\r\nhost: 192.168.1.5:8080\r\n\r\n')
  const answer = (await socket.toArray()).join('')
  expect(answer).toContain('"syncServerUrl":"http://192.168.1.5:8080"')
})

test('an upload without a session that waits for it leaves nothing behind', async () => {
  const form = new FormData()
  form.append('file', new Blob(['x']), 'x.txt')
  // The session number is made up on the spot, so no session can be waiting for this upload.
  const address = `${server.origin}/?mode=rest&msgType=input-upload&sid=${crypto.randomUUID()}&objId=1`
  expect((await fetch(address, { method: 'POST', body: form })).status).toBe(404)
  const names = async (): Promise<string[]> => {
    const kept = await readdir(join(server.appFolder, 'files'), { recursive: true, withFileTypes: true })
    return kept.flatMap((entry) => (entry.isFile() ? [entry.name] : [])).sort()
  }
  // Both names come from the first test, which has to run before this one. The poll allows for an
  // upload that is removed only after the answer has gone out.
  await expect.poll(names).toEqual(['keys.txt', 'menu.html'])
})

test('no page of a stranger opens under the address of the town', async () => {
  const stranger = await connectStranger(server.origin)
  // Listening starts before the ping is sent, as its answer carries the session number that the
  // upload below needs.
  const sent = new Promise<{ sid: { sidsrv: string } }>((resolve) => stranger.once('sync', resolve))
  stranger.emit('sync', { cnt: { id: 'ping' } })
  const { sid } = await sent
  const form = new FormData()
  for (const name of ['sign-in.html', 'sign-in.svg', 'photo.png']) form.append('file', new Blob(['x']), name)
  const address = `${server.origin}/?mode=rest&msgType=remote-call&sid=${sid.sidsrv}`
  const answer = await fetch(address, { method: 'POST', body: form })
  const files = (await answer.json()) as { _publicUrl: string }[]
  const shown = files.map(async ({ _publicUrl: url }) =>
    (await fetch(url)).headers.get('content-disposition'),
  )
  // The answers follow the order of the files: the HTML and the SVG, which could contain scripts,
  // are offered as downloads, while the picture has no such header and can be shown in place.
  expect(await Promise.all(shown)).toEqual(['attachment', 'attachment', null])
  // `%74` is an encoded `t`, so this names the same folder in another spelling. It has to be
  // refused rather than served without the header.
  const detour = files[0]!._publicUrl.replace('/temp/', '/%74emp/')
  expect((await fetch(detour)).status).toBe(404)
  stranger.disconnect()
})

// A path with two leading slashes, if repeated in a redirect, would be read by a browser as the
// name of another host.
test.each(['/trace', '/client/index.html', '/x%2f..%2f..%2fclient/index.html'])(
  'a link to the town leads to no other site: /%s',
  async (path) => {
    const page = await browser.newPage()
    // The other site is imitated with the same words, so the wait below ends in either case and
    // the check of the origin decides.
    await page.route('http://elsewhere.test/**', (route) =>
      route.fulfill({ body: 'http://elsewhere.test/Not found' }),
    )
    await page.goto(`${server.origin}//elsewhere.test${path}`)
    await page.getByText('Not found').waitFor()
    expect(new URL(page.url()).origin).toBe(server.origin)
    await page.close()
  },
)

// Each row breaks one limit: ten texts of 200,000 characters make 2,000,000 together, one file
// alone has 2,000,000 bytes, and 21 small files are one more than the 20 allowed.
test.each<[number, string | Blob, string]>([
  [10, 'x'.repeat(200_000), 'Il modulo è troppo grande.'],
  [1, new Blob(['x'.repeat(2_000_000)]), 'Il file è troppo grande.'],
  [21, new Blob(['x']), 'Non più di 20 file alla volta.'],
])('a form of which %i parts can’t be taken whole is refused as a whole', async (count, part, text) => {
  const form = new FormData()
  for (let i = 0; i < count; i++) form.append(`f${i}`, part)
  const response = await fetch(`${server.origin}/?mode=rest`, { method: 'POST', body: form })
  expect([response.status, await response.text()]).toEqual([413, text])
  // The end of an earlier session may still take its files away.
  await expect.poll(() => readdir(join(server.appFolder, 'files/temp'))).toEqual([])
})

test('a duplicated tab shows the same session beside the first', async () => {
  const context = await browser.newContext({ locale: 'it-IT' })
  const page = await context.newPage()
  await page.goto(`${server.origin}/BE`)
  await page.getByText('Buongiorno!').waitFor()
  const opened = page.waitForEvent('popup')
  // Like a duplicate, the new window gets a copy of what the first keeps for its session.
  await page.evaluate(() => void window.open(location.href))
  const copy = await opened
  await copy.getByText('Buongiorno!').waitFor()
  // Pressed in the copy but awaited in the first window: only a session shared by both can carry
  // the change across.
  await copy.getByRole('button', { name: 'Spesa' }).click()
  await page.getByText('2 articoli nel cesto').waitFor()
  await context.close()
})

test('a request whose process dies is answered at once', async () => {
  const processes = await server.processes()
  // They take the request and do nothing more.
  for (const pid of processes) process.kill(pid, 'SIGSTOP')
  const answer = fetch(`${server.origin}/?mode=rest`, { method: 'POST', body: 'x' })
  const sent = new Promise((resolve) => setTimeout(resolve, 500))
  // Gives the request half a second to reach a halted process, so that the kill meets it underway.
  // An earlier answer ends the wait, and its status is still checked below.
  await Promise.race([answer, sent])
  // SIGKILL also ends processes that are halted. They can't have answered, so the 503 has to come
  // from the hosting process.
  for (const pid of processes) process.kill(pid, 'SIGKILL')
  expect((await answer).status).toBe(503)
})

test('a browser whose process dies gets a new session by itself', async () => {
  const page = await browser.newPage({ locale: 'it-IT' })
  await page.goto(`${server.origin}/BE`)
  await page.getByText('Buongiorno!').waitFor()
  // Awaited from before the kill, since the page may load again before the loop is done. The test
  // never reloads it itself.
  const reloaded = page.waitForEvent('load')
  for (const pid of await server.processes()) process.kill(pid, 'SIGKILL')
  await reloaded
  await page.getByText('Buongiorno!').waitFor()
  await page.close()
})
