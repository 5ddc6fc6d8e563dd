// The same requests from Node.js and from Chromium must get the same answers.

import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { launchBrowser } from '../../test/support/browser'
import { startTestServer } from '../../test/support/httpServer'
import type { TestServer } from '../../test/support/httpServer'
import { addModule } from '../../test/support/page'
import type * as PageFixture from './browser/page.fixture'
import { FS } from './fs'
import type { UrlRequestOptions, UrlResponse } from './http/types'
import { NodeDriver } from './node/nodeDriver'

/**
 * Only a type for this side: the value exists in the page, where `addModule` puts it under this
 * name. Using it outside code that runs in the page would throw a ReferenceError.
 */
declare const kit: typeof PageFixture

/**
 * Only what can be compared between the two sides. The error is reduced to its message, a plain
 * text that leaves the page unchanged.
 */
type Answer = Pick<UrlResponse, 'status' | 'body'> & { error?: string }
type Request = [path: string, method: string, options: UrlRequestOptions]

let root: string
let server: TestServer
let fs: FS
let browser: Browser
let page: Page

beforeAll(async () => {
  root = await mkdtemp(join(tmpdir(), 'http-'))
  fs = new FS(new NodeDriver({ rootPath: root, publicUrl: '' }))
  server = await startTestServer()
  browser = await launchBrowser()
  page = await browser.newPage()
  // The page must stand on the server's origin before the module is added: its requests then stay
  // within one origin, and a later navigation would drop the module.
  await page.goto(server.origin)
  await addModule(page, 'runtime/fs/browser/page.fixture.ts', 'kit')
})

afterAll(async () => {
  await browser.close()
  await server.close()
  await rm(root, { recursive: true })
})

/**
 * Makes a new Url for each request, so that no handler or state passes from one case to the next.
 */
async function fromNode([path, method, options]: Request): Promise<Answer> {
  const { status, body, error } = await fs.url(server.origin + path).request(method, options)
  return { status, body, error: error?.message }
}

/**
 * The inner function runs in the page and sees nothing of this module's variables. The request and
 * the origin therefore travel as arguments, and the answer comes back as plain data.
 */
function fromChromium(request: Request): Promise<Answer> {
  return page.evaluate(
    async ([[path, method, options], origin]) => {
      const url = new kit.FS(new kit.LocalDriver()).url(origin + path)
      const { status, body, error } = await url.request(method, options)
      return { status, body, error: error?.message }
    },
    [request, server.origin] as const,
  )
}

/**
 * For /echo, the server answers with a JSON description of the request that reached it. An answer
 * with an error has no body, so parsing fails and the test with it.
 */
const echo = (answer: Answer): unknown => JSON.parse(answer.body as string)

// Each row gives a request and the part of the echo that matters. In the login row "é" counts as
// one byte: E9 3A 70 for "é:p" is "6Tpw" in Base64, while UTF-8 would give a longer text.
test.each<[string, Request, object]>([
  ['a query of its own', ['/echo?a=1%202&b=x', 'GET', {}], { url: '/echo?a=1%202&b=x' }],
  [
    'params over a query',
    ['/echo?a=1%202&b=x', 'GET', { params: { b: '2 3', c: 'è' } }],
    { url: '/echo?a=1%202&b=2%203&c=%C3%A8' },
  ],
  [
    'a param in place of one that is written differently',
    ['/echo?a[]=1&b=x', 'GET', { params: { 'a[]': 3 } }],
    { url: '/echo?b=x&a%5B%5D=3' },
  ],
  [
    'a POST that has moved for good',
    ['/moved?status=301', 'POST', { body: 'x' }],
    { method: 'GET', body: '' },
  ],
  [
    'a PUT that has moved for good',
    ['/moved?status=301', 'PUT', { body: 'x' }],
    { method: 'PUT', body: 'x' },
  ],
  [
    'a PUT with its answer elsewhere',
    ['/moved?status=303', 'PUT', { body: 'x' }],
    { method: 'GET', body: '' },
  ],
  ['a POST that must stay one', ['/moved?status=307', 'POST', { body: 'x' }], { method: 'POST', body: 'x' }],
  [
    'JSON',
    ['/echo', 'POST', { body: { a: 1 }, bodyType: 'text/plain' }],
    { type: 'application/json', body: '{"a":1}' },
  ],
  [
    'a text',
    ['/echo', 'PUT', { body: 'x', headers: { 'Content-Type': 'text/csv' } }],
    { type: 'text/csv', body: 'x' },
  ],
  [
    'an encoded form',
    [
      '/echo',
      'POST',
      { params: { a: '1 2' }, headers: { 'content-type': 'application/x-www-form-urlencoded' } },
    ],
    { url: '/echo', body: 'a=1%202' },
  ],
  [
    'the params of a GET with a needless header',
    ['/echo', 'GET', { params: { a: 1 }, headers: { 'Content-Type': 'application/x-www-form-urlencoded' } }],
    { url: '/echo?a=1' },
  ],
  [
    'a login',
    ['/echo', 'GET', { authentication: { username: 'é', password: 'p' } }],
    { authorization: 'Basic 6Tpw' },
  ],
])('%s arrives alike', async (_name, request, expected) => {
  for (const answer of [await fromNode(request), await fromChromium(request)]) {
    // A partial comparison, because Node.js and Chromium may send different things beside the ones
    // named in the row.
    expect(echo(answer)).toMatchObject(expected)
  }
})

// The second case names the form's type without a boundary. The fields can be told apart at the
// other end only if the sender still supplies one.
test.each<Record<string, string>>([{}, { 'Content-Type': 'multipart/form-data' }])(
  'a form arrives with its fields: %j',
  async (headers) => {
    const request: Request = ['/echo', 'POST', { params: { a: '1', name: 'x"y' }, headers }]
    for (const answer of [await fromNode(request), await fromChromium(request)]) {
      const { type, body } = echo(answer) as { type: string; body: string }
      expect(type).toBe('multipart/form-data')
      expect(body).toContain('name="a"\r\n\r\n1\r\n')
      // The field called "name" has a quote in its value. A value stands after the blank line of
      // its part, so it arrives as it is, without escaping.
      expect(body).toContain('name="name"\r\n\r\nx"y\r\n')
    }
  },
)

// `toEqual` ignores undefined properties. A row with only `error` therefore also demands that
// status and body are undefined, and a row without it demands that there was no error, even for a
// 404.
test.each<[Request, Answer]>([
  [['/compressed', 'GET', {}], { status: 200, body: 'perché' }],
  [['/empty', 'GET', {}], { status: 200, body: '' }],
  [['/prices', 'GET', {}], { status: 200, body: '€ 5' }],
  [['/nowhere', 'GET', {}], { status: 404, body: 'not here' }],
  [['/silent', 'GET', { timeOut: 200 }], { error: 'timeout request error' }],
  [['/echo', 'POST', { body: 42 }], { error: 'Custom body must be string or ArrayBuffer' }],
])('%j answers alike', async (request, expected) => {
  expect(await fromNode(request)).toEqual(expected)
  expect(await fromChromium(request)).toEqual(expected)
})

test('a broken transfer is an error on both sides', async () => {
  const request: Request = ['/broken', 'GET', {}]
  // Only the presence of an error is compared, not its wording, which may differ between the two
  // sides.
  expect((await fromNode(request)).error).toBeTruthy()
  expect((await fromChromium(request)).error).toBeTruthy()
})

describe('transfers', () => {
  // Runs the same function twice: here as it is, and in the page from its source text. Its body
  // may use only its two parameters, its own variables and globals that both sides have; an import
  // or an outer variable would be undefined in the page.
  const inPlaces = async (run: (files: FS, origin: string) => Promise<unknown>): Promise<unknown[]> => [
    await run(fs, server.origin),
    await page.evaluate(
      `(${run.toString()})(new kit.FS(new kit.LocalDriver()), ${JSON.stringify(server.origin)})`,
    ),
  ]

  test('downloads reach a file of their own, and only when they are whole', async () => {
    const results = await inPlaces(async (files, origin) => {
      const first = await files.url(`${origin}/file`).download()
      const second = await files.url(`${origin}/file`).download()
      // The broken and the missing download both aim at the first file. Its length is read only
      // afterwards, so 100,000 shows that neither of them touched the content.
      const broken = await files.url(`${origin}/broken`).download(first.file)
      const missing = await files.url(`${origin}/nowhere`).download(first.file)
      // Without a target, the download makes a temporary file of its own, just as the first two
      // did.
      const made = await files.url(`${origin}/made`).download(null, { method: 'POST' })
      const text = await made.file!.readAll()
      const length = await first.file!.length()
      const different = first.file!.path !== second.file!.path
      // Counted before the deletion: first, second and made are three files. The two failed
      // downloads add none, since their target was listed already.
      const listed = files.tempFiles.size
      await files.deleteTempFiles()
      const left = await second.file!.exists()
      return [
        length,
        different,
        !!broken.error,
        missing.status,
        missing.body,
        !missing.file,
        text,
        listed,
        left,
      ]
    })
    // The server keeps the bytes as they came.
    const texts = ['perch\uFFFD', 'perché']
    // The order is that of `inPlaces`: first Node.js, then the page. Only the text differs.
    // Reading the bytes as UTF-8 on the server gives the replacement sign for "é", while the
    // page's file reads correctly.
    const expected = texts.map((text) => [100_000, true, true, 404, 'not here', true, text, 3, false])
    expect(results).toEqual(expected)
  })

  test('an upload arrives whole, reports its progress and can be stopped', async () => {
    const results = await inPlaces(async (files, origin) => {
      const file = files.file('up.txt', 'temp')
      await file.create()
      await file.write('x'.repeat(200_000))
      await file.close()
      const url = files.url(`${origin}/echo`)
      let last = 0
      // The last call must report everything as sent, so that the quotient ends at exactly 1. This
      // handler returns nothing, which lets the transfer go on; only false stops it.
      url.onUploadProgress = (sent, total) => {
        last = sent / total
      }
      // Callers often use the same headers for all requests.
      const headers = { 'Content-Type': 'application/json' }
      // The JSON type in the headers must not win over the form's: the parts are looked for in the
      // echoed body below.
      const { body } = await url.upload(file, { nameField: 'photo', params: { a: 1 }, headers })
      // The same Url is used again with another handler, which refuses at the first report. The
      // stop comes back as an `error` in the answer and doesn't reject the promise.
      url.onUploadProgress = () => false
      const stopped = await url.upload(file)
      const text = JSON.parse(body as string).body as string
      return [
        last,
        text.includes('name="photo"; filename="up.txt"'),
        text.includes('x'.repeat(200_000)),
        stopped.error?.message,
      ]
    })
    expect(results).toEqual([
      [1, true, true, 'upload stopped'],
      [1, true, true, 'upload stopped'],
    ])
  })
})

test('a request on the cloud ends with the failure of whoever follows it', async () => {
  const url = fs.url(`${server.origin}/file`)
  // What a handler throws must end up in the answer's `error`. If it escaped from the stream's
  // events instead, it could end the whole process.
  url.onDownloadProgress = () => {
    throw new Error('No such bar')
  }
  expect((await url.get()).error?.message).toBe('No such bar')
})

test('a file of another file system is neither sent nor written here under its path', async () => {
  const other = new FS(new NodeDriver({ rootPath: join(root, 'other'), publicUrl: '' }))
  // Both files have the same path under different roots. If only the path were looked at, the
  // operations below would hit the local bill.txt.
  const [file, far] = [fs.file('bill.txt'), other.file('bill.txt')]
  await file.writeContent(new Uint8Array([1]))
  const url = fs.url(`${server.origin}/file`)
  // Transfers report the refusal in the answer, whereas the two renames below reject.
  for (const { error } of [await url.upload(far), await url.download(far)])
    expect(error?.message).toContain('another file system')
  await expect(file.rename(far)).rejects.toThrow('another file system')
  await expect(fs.directory('').rename(other.directory('all'))).rejects.toThrow('another file system')
  // Still the single byte from above, so none of the refused operations wrote to the local file.
  expect(await file.length()).toBe(1)
})

test('a redirect to another host loses the login', async () => {
  const other = await startTestServer()
  const authentication = { username: 'u', password: 'p' }
  // The target is encoded as one query value, so that a full address with its own "/" and ":"
  // survives. A bare "/echo" stays on the first server.
  const moved = (to: string): Request => [`/moved?to=${encodeURIComponent(to)}`, 'GET', { authentication }]
  // "dTpw" is "u:p" in Base64: the login survives a redirect within the same host.
  expect(echo(await fromNode(moved('/echo')))).toMatchObject({ authorization: 'Basic dTpw' })
  expect(echo(await fromNode(moved(`${other.origin}/echo`)))).toMatchObject({ authorization: null })
  await other.close()
})

test('what Chromium enciphers opens here, and the reverse', async () => {
  const { decrypt, encrypt, generateKey } = await import('./crypt')
  // A short key, a long one and a generated one, since both sides must make the same use of a key
  // whatever its length.
  for (const key of ['abc', 'k'.repeat(70), await generateKey()]) {
    // One trip to the page does both directions: it enciphers a text for this side and opens one
    // that this side enciphered.
    const [cipher, back] = await page.evaluate(
      async ([key, theirs]) => [
        await kit.Crypt.encrypt('perché €', key),
        await kit.Crypt.decrypt(theirs, key),
      ],
      [key, await encrypt('dalla città', key)] as const,
    )
    expect(await decrypt(cipher, key)).toBe('perché €')
    expect(back).toBe('dalla città')
  }
})
