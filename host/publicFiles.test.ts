/*
 * Serves a folder over a real HTTP server and compares the content-encoding that different
 * Accept-Encoding headers get. The same four requests run twice: after the compressed forms are
 * made, and after the source file has become newer than they are.
 */
import { mkdtemp, rm, utimes, writeFile } from 'node:fs/promises'
import type { AddressInfo } from 'node:net'
import { createServer, get } from 'node:http'
import type { IncomingMessage } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { compressFiles } from '../tools/compress'
import { sendPublicFile } from './publicFiles'

test('a browser gets the smallest form that it takes, and never one of an earlier build', async () => {
  const root = await mkdtemp(join(tmpdir(), 'public-'))
  onTestFinished(() => rm(root, { recursive: true }))
  const server = createServer((request, response) => {
    sendPublicFile([{ prefix: '/', root, headers: {} }], request, response, request.url!).catch(() =>
      response.destroy(),
    )
  })
  await new Promise<void>((resolve) => server.listen(0, resolve))
  onTestFinished(() => void server.close())
  const { port } = server.address() as AddressInfo
  const ask = (accepted?: string): Promise<IncomingMessage> =>
    new Promise((resolve) =>
      get({ port, path: '/app.js', headers: accepted ? { 'accept-encoding': accepted } : {} }, (answer) =>
        resolve(answer.resume()),
      ),
    )
  // The answers keep the order of the requests, as the expected lists do. The third request
  // refuses br with q=0, so gzip is left for it.
  const encodings = async (): Promise<(string | undefined)[]> => {
    const answers = await Promise.all([
      ask('gzip, deflate, br'),
      ask('gzip;q=1.0'),
      ask('br;q=0, gzip'),
      ask(),
    ])
    return answers.map(({ headers }) => headers['content-encoding'])
  }

  await writeFile(join(root, 'app.js'), 'supper '.repeat(1000))
  await compressFiles(root)
  expect(await encodings()).toEqual(['br', 'gzip', 'gzip', undefined])

  // Five seconds ahead puts the source after its compressed forms, so they count as an earlier
  // build and the plain file goes out.
  const later = new Date(Date.now() + 5000)
  await utimes(join(root, 'app.js'), later, later)
  expect(await encodings()).toEqual([undefined, undefined, undefined, undefined])
})
