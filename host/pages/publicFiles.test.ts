/*
 * Starts real HTTP servers on temporary folders and checks the answers that a client gets for
 * files in them. Each test gets its own folder and server, and both are cleared away when it ends.
 * By default a request goes straight to `sendPublicFile`, which then remembers nothing from one
 * request to the next. Tests about files in memory or about crowding pass a listener made with
 * `publicFiles`, whose state lasts as long as the server.
 */
import { mkdtemp, rm, truncate, utimes, writeFile } from 'node:fs/promises'
import type { AddressInfo } from 'node:net'
import { createServer, get } from 'node:http'
import type { IncomingMessage, RequestListener } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { expect, onTestFinished, test } from 'vitest'
import { compressFolder } from '../../tools/build/compress'
import { answerBy } from '../addresses'
import { publicFiles, sendPublicFile } from './publicFiles'

/** `ask` gives the answer for a file in the folder `root`. */
async function serveFolder(
  listener = (root: string): RequestListener =>
    (request, response) => {
      // The result isn't looked at, so a path that the folder lacks would stay without an answer:
      // tests ask only for files that they have written. Destroying the response ends a failed
      // request at once instead of leaving the client waiting.
      sendPublicFile([{ prefix: '/', root, headers: {} }], request, response, request.url!).catch(() =>
        response.destroy(),
      )
    },
): Promise<{
  root: string
  ask: (path: string, headers?: Record<string, string>) => Promise<IncomingMessage>
}> {
  const root = await mkdtemp(join(tmpdir(), 'public-'))
  onTestFinished(() => rm(root, { recursive: true }))
  const server = createServer(listener(root))
  // Port 0 lets the system choose a free one, so that servers of several tests don't collide.
  await new Promise<void>((resolve) => server.listen(0, resolve))
  onTestFinished(() => void server.close())
  const { port } = server.address() as AddressInfo
  return {
    root,
    // Resolves when the headers are in. The body is still unread, so the caller must read, resume
    // or destroy it.
    ask: (path, headers = {}) => new Promise((resolve) => get({ port, path, headers }, resolve)),
  }
}

test('a browser gets the smallest form that it takes, and never one of an earlier build', async () => {
  const { root, ask: askFor } = await serveFolder()
  const ask = async (accepted?: string): Promise<IncomingMessage> =>
    (await askFor('/app.js', accepted ? { 'accept-encoding': accepted } : {})).resume()
  const encodings = async (): Promise<(string | undefined)[]> => {
    // "br;q=0" refuses that form, so the third browser gets gzip although it names br first. The
    // last sends no header and gets the plain file.
    const answers = await Promise.all([
      ask('gzip, deflate, br'),
      ask('gzip;q=1.0'),
      ask('br;q=0, gzip'),
      ask(),
    ])
    return answers.map(({ headers }) => headers['content-encoding'])
  }

  await writeFile(join(root, 'app.js'), 'supper '.repeat(1000))
  await compressFolder(root)
  expect(await encodings()).toEqual(['br', 'gzip', 'gzip', undefined])

  const later = new Date(Date.now() + 5000)
  // The original is now five seconds newer than its compressed forms, so they no longer count,
  // though its content is the same.
  await utimes(join(root, 'app.js'), later, later)
  expect(await encodings()).toEqual([undefined, undefined, undefined, undefined])
})

test('a file that stays in memory is sent anew when it has changed, and in parts', async () => {
  const { root, ask } = await serveFolder((root) =>
    answerBy([publicFiles([{ prefix: '/', root, headers: {} }], () => '')]),
  )
  const path = join(root, 'menu.txt')
  // `utimes` takes seconds. "pizza" and "pasta" both have 5 bytes, so only the time that is set
  // here tells the two versions apart.
  const change = async (content: string, hour: number): Promise<void> => {
    await writeFile(path, content)
    await utimes(path, hour, hour)
  }
  const read = async (headers = {}): Promise<string> => text(await ask('/menu.txt', headers))
  await change('pizza', 3600)
  // Both ends of a range are included: bytes 1 to 2 are "iz".
  expect([await read(), await read({ range: 'bytes=1-2' })]).toEqual(['pizza', 'iz'])
  await change('pasta', 7200)
  expect([await read(), await read()]).toEqual(['pasta', 'pasta'])
})

test('a film comes in the parts that a browser asks for', async () => {
  const { root, ask } = await serveFolder()
  await writeFile(join(root, 'film.mp4'), '0123456789')
  const part = async (range: string, more = {}): Promise<unknown[]> => {
    const answer = await ask('/film.mp4', { range, ...more })
    return [answer.statusCode, answer.headers['content-range'], await text(answer)]
  }
  const whole = await ask('/film.mp4')
  expect([whole.headers['content-type'], await text(whole)]).toEqual(['video/mp4', '0123456789'])
  expect(await part('bytes=0-1')).toEqual([206, 'bytes 0-1/10', '01'])
  expect(await part('bytes=7-')).toEqual([206, 'bytes 7-9/10', '789'])
  // The last two of 10 bytes start at 10 - 2 = 8.
  expect(await part('bytes=-2')).toEqual([206, 'bytes 8-9/10', '89'])
  // An end behind the file is cut to its last byte, 9.
  expect(await part('bytes=4-99')).toEqual([206, 'bytes 4-9/10', '456789'])
  // The last byte is 9, so nothing starts at 10.
  expect(await part('bytes=10-')).toEqual([416, 'bytes */10', ''])
  // The browser's part belongs to a file with another tag. Adding to it would mix two versions, so
  // the whole file comes.
  expect(await part('bytes=2-', { 'if-range': '"another"' })).toEqual([200, undefined, '0123456789'])
})

test('whoever asks for files and reads none waits with his next ones, until he goes', async () => {
  const { root, ask } = await serveFolder((root) => {
    // The header stands in for the network address, so that one machine can play several clients.
    const addressOf = ({ headers }: IncomingMessage): string => headers.from!
    return answerBy([publicFiles([{ prefix: '/', root, headers: {} }], addressOf, 4_000_000)])
  })
  await writeFile(join(root, 'long.txt'), '')
  // Makes the file long without writing its content. It must be more than the connection's buffers
  // take, or the answers would be finished though nobody reads them.
  await truncate(join(root, 'long.txt'), 50_000_000)
  await writeFile(join(root, 'short.txt'), 'x')
  const askFrom = (path: string, from: string): Promise<IncomingMessage> => ask(path, { from })
  const status = async (from: string): Promise<number | undefined> =>
    (await askFrom('/short.txt', from)).resume().statusCode
  // Each counts as 2 MiB at most, so the two come to 4,194,304 bytes, more than the 4,000,000
  // allowed.
  const unread = [await askFrom('/long.txt', '10.0.0.1'), await askFrom('/long.txt', '10.0.0.1')]
  const statuses: (number | undefined)[] = []
  // Not awaited here, because this answer comes only after the unread ones have gone.
  const own = status('10.0.0.1').then((answer) => statuses.push(answer))
  expect([await status('10.0.0.2'), statuses]).toEqual([200, []])
  for (const answer of unread) answer.destroy()
  await own
  expect(statuses).toEqual([200])
})
