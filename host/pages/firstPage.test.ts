// The page with its first look, as browsers get it.

import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { FirstPage } from './firstPage'

/**
 * Requests without this header get the `md` page.
 */
const IPHONE = { 'user-agent': 'Mozilla/5.0 (iPhone; CPU iPhone OS 18_0 like Mac OS X)' }

/** `ask`: what the application does with the question. */
async function serve(ask: (page: FirstPage) => boolean): Promise<string> {
  // `FirstPage` reads both templates when it is constructed, so they must be there before, with
  // the mark that the look replaces.
  const folder = await mkdtemp(join(tmpdir(), 'pages-'))
  for (const platform of ['ios', 'md'])
    await writeFile(join(folder, `first-${platform}.html`), `${platform}:<!-- first look -->`)
  // `ask` runs only once a request comes, so its callback may use `page` here.
  const page: FirstPage = new FirstPage(
    folder,
    () => ask(page),
    () => ({}),
  )
  const server = createServer((request, response) => {
    // The text "plain" shows that `send` has declined and left the response untouched.
    page.send(request, response).then(
      (isSent) => isSent || response.end('plain'),
      (error: Error) => response.destroy(error),
    )
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(async () => {
    server.close()
    await rm(folder, { recursive: true })
  })
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

const textAt = async (address: string, headers = {}): Promise<string> =>
  (await fetch(address, { headers })).text()

test('each platform gets its look, compressed, and only once', async () => {
  const address = await serve((page) => {
    // Answers while the question is still being asked. That works because `refresh` sets up its
    // promise before it calls `ask`. The `$&` would turn into the replaced mark if the look were
    // inserted as a replacement string.
    page.take({ ios: '<i>$&</i>', md: '<b>' })
    return true
  })
  expect(await textAt(address)).toBe('md:<b>')
  // Names gzip first, but the page's own order prefers br. `fetch` unpacks the body and leaves the
  // header as it was.
  const answer = await fetch(address, { headers: { ...IPHONE, 'accept-encoding': 'gzip, br' } })
  expect([answer.headers.get('content-encoding'), await answer.text()]).toEqual(['br', 'ios:<i>$&</i>'])
  // The tag is made from the uncompressed text, so it fits whatever encoding this request accepts.
  const again = await fetch(address, {
    headers: { ...IPHONE, 'if-none-match': answer.headers.get('etag')! },
  })
  expect(again.status).toBe(304)
})

test('nobody waits for an application that is busy, starts again, or has no look', async () => {
  // `silent` never answers, so `send` gives up after its 400 milliseconds. `gone` ends the wait at
  // once, and `without` answers but leaves no page for either platform.
  const silent = (): boolean => true
  const gone = (): boolean => false
  const without = (page: FirstPage): boolean => {
    page.take(undefined)
    return true
  }
  for (const ask of [silent, gone, without]) expect(await textAt(await serve(ask))).toBe('plain')
})
