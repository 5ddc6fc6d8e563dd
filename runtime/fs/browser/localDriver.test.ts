/*
 * Tries the local file driver in a real browser, mostly with both kinds of storage. The functions
 * given to evaluate run inside the page, so they reach nothing of this module: values go in as
 * arguments, and only plain results come back to be compared here. Most tests share one page and
 * its storage, so files of earlier tests may still be there. The test of temporary files opens a
 * context of its own.
 */
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import { startTestServer } from '../../../test/support/httpServer'
import type { TestServer } from '../../../test/support/httpServer'
import { addModule } from '../../../test/support/page'
import type * as PageFixture from './page.fixture'

/**
 * Only a type for the compiler. In the page, addModule provides the real object under this name.
 */
declare const kit: typeof PageFixture

let server: TestServer
let browser: Browser
let page: Page

beforeAll(async () => {
  server = await startTestServer()
  browser = await launchBrowser()
  page = await browser.newPage()
  // The page must be at the server's address before the module is added: storage belongs to an
  // origin, and going to another page would drop the module.
  await page.goto(server.origin)
  await addModule(page, 'runtime/fs/browser/page.fixture.ts', 'kit')
})

afterAll(async () => {
  await browser.close()
  await server.close()
})

// Chromium has a file system of its own. Other browsers keep files in their database.
const STORES = [['file system', true] as const, ['database', false] as const]

test.each(STORES)(
  'files are written, read in blocks and lines, moved, listed and packed: %s',
  async (_name, own) => {
    const result = await page.evaluate(async (hasFileSystem) => {
      const fs = new kit.FS(new kit.LocalDriver(hasFileSystem))
      await fs.directory('docs/sub').create()
      const file = fs.file('docs/a.txt')
      await file.create()
      await file.write('0123456789\nperché')
      // Takes 2 bytes from offset 1, which are 66 and 67, and writes them at position 0. "01"
      // becomes "BC", and the rest stays.
      await file.write(Uint8Array.of(65, 66, 67, 68), 1, 2, 0)
      await file.close()
      await file.open()
      const block = await file.read(4, 2)
      // Without an offset, reading goes on where the block before ended: that took bytes 2 to 5,
      // "2345", and this gets "67".
      const next = await file.read(2)
      await file.close()
      const lines: string[] = []
      await file.readLine((line) => lines.push(line))
      // The new name counts from the file's own folder, so the file ends at docs/sub/b.txt.
      await file.rename('sub/b.txt')
      const [kind] = file.publicUrl!.split(':')
      // An empty file must survive packing and unpacking as well.
      const empty = fs.file('docs/empty')
      await empty.create()
      await empty.close()
      const archive = await fs.directory('docs').zip()
      await archive.unzip('out')
      // The archive holds the folder itself, so its files appear below out/docs.
      const listed = (await fs.directory('out').list(5)).map((entry) => entry.path)
      const unpacked = await fs.file('out/docs/sub/b.txt').readAll()
      return { block: [...block!], next: [...next!], lines, path: file.path, kind, listed, unpacked }
    }, own)
    expect(result).toEqual({
      block: [50, 51, 52, 53],
      next: [54, 55],
      lines: ['BC23456789\n', 'perché'],
      path: 'docs/sub/b.txt',
      // The other kind ends with the page.
      kind: own ? 'filesystem' : 'blob',
      listed: ['out/docs', 'out/docs/empty', 'out/docs/sub', 'out/docs/sub/b.txt'],
      unpacked: 'BC23456789\nperché',
    })
  },
)

test.each(STORES)('failures are errors, and existence is never one: %s', async (_name, own) => {
  const result = await page.evaluate(async (hasFileSystem) => {
    const fs = new kit.FS(new kit.LocalDriver(hasFileSystem))
    // Turns success and failure into text, so one list can hold both. An error without a message
    // gives its name.
    const message = (work: Promise<unknown>): Promise<string> =>
      work.then(
        () => 'done',
        (error: Error) => error.message || error.name,
      )
    const file = fs.file('x.txt')
    await file.create()
    await file.close()
    // Each entry is one attempt. In the chain for "kept", neither a file at the folder's path nor
    // a move of the folder into itself may harm it; message swallows their errors, so the last
    // step can look whether the folder still exists.
    return [
      await message(
        fs
          .file('missing/a.txt')
          .create()
          .then(() => ''),
      ),
      await message(file.write('x')),
      await message(file.rename(fs.file('x.txt', 'private'))),
      await message(fs.directory('missing').remove()),
      await fs
        .directory('missing')
        .list()
        .catch(() => 'refused'),
      await fs.file('missing').exists(),
      await fs.directory('x.txt').exists(),
      await fs
        .directory('kept')
        .create()
        .then(() => message(fs.file('kept').create()))
        .then(() => message(fs.directory('kept').rename('kept/inner')))
        .then(() => fs.directory('kept').exists()),
      await fs
        .file('missing')
        .getPublicUrl()
        .then(() => 'no error'),
    ]
  }, own)
  // The wording of the first error is left open; for it, the line below only demands that creating
  // a file in a missing folder fails.
  expect(result.slice(1)).toEqual([
    'File not open for write',
    'Unable to move file or directory between different file systems',
    'done',
    'refused',
    false,
    false,
    true,
    'no error',
  ])
  expect(result[0]).not.toBe('done')
})

test.each(STORES)(
  'any path names one file, whose address works, and goes with all others: %s',
  async (_name, own) => {
    const result = await page.evaluate(async (hasFileSystem) => {
      const fs = new kit.FS(new kit.LocalDriver(hasFileSystem))
      await fs.directory('new/').create()
      // The doubled "/" must shrink to one, while "%", "#" and "?" have a meaning in addresses and
      // must be escaped there for the picture to load.
      const file = fs.file('new//50% #1?.gif')
      const dot = atob('R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==')
      await file.writeContent(Uint8Array.from(dot, (char) => char.charCodeAt(0)))
      const picture = new Image()
      picture.src = (await file.getPublicUrl())!
      // decode rejects when the picture can't be loaded or read, so this tests that the address
      // really leads to the content.
      const isShown = await picture.decode().then(
        () => true,
        () => false,
      )
      const found = (await fs.directory('new').list()).map(({ path }) => path)
      // Removing the root's content must leave nothing of any test before.
      await fs.directory('').remove()
      return { isShown, found, left: (await fs.directory('').list()).length }
    }, own)
    expect(result).toEqual({ isShown: true, found: ['new/50% #1?.gif'], left: 0 })
  },
)

test('the address of a file in the database shows what was written last', async () => {
  const shown = await page.evaluate(async () => {
    const file = new kit.FS(new kit.LocalDriver(false)).file('menu.txt')
    const texts: string[] = []
    // The second round creates the same file again, which empties it, so an address that still led
    // to the first content would show "pizza" twice.
    for (const text of ['pizza', 'pasta']) {
      await file.create()
      await file.write(text)
      await file.close()
      texts.push(await (await fetch((await file.getPublicUrl())!)).text())
    }
    await file.fs.url(`${location.origin}/made`).download(file)
    // After the download the address is read from the property, without asking for it again, and
    // must already lead to the new content.
    texts.push(await (await fetch(file.publicUrl!)).text())
    return texts
  })
  expect(shown).toEqual(['pizza', 'pasta', 'perché'])
})

test('the browser opens a file that the app has made', async () => {
  const address = await page.evaluate(async () => {
    const driver = new kit.LocalDriver()
    const file = new kit.FS(driver).file('note.txt')
    await file.create()
    await file.write('Cena alle otto')
    await file.close()
    return driver.addressToOpen(file)
  })
  // Waiting for the new window starts before it is opened, or its event could be missed. `void`
  // keeps the window object from being sent back as a result.
  const [opened] = await Promise.all([
    page.waitForEvent('popup'),
    page.evaluate((url) => void open(url), address),
  ])
  await opened.getByText('Cena alle otto').waitFor()
})

test('temporary files go with their pages, and not while another page has some', async () => {
  const context = await browser.newContext()
  const [one, other] = [await context.newPage(), await context.newPage()]
  const filesAtStart = async (opened: Page): Promise<number> => {
    await opened.goto(server.origin)
    await addModule(opened, 'runtime/fs/browser/page.fixture.ts', 'kit')
    return opened.evaluate(async () => {
      const fs = new kit.FS(new kit.LocalDriver())
      // Counted before this page adds its own file, so the number shows only what earlier pages
      // have left.
      const { length } = await fs.directory('', 'temp').list()
      await fs.file(crypto.randomUUID(), 'temp').create()
      return length
    })
  }
  const found: number[] = []
  for (const opened of [one, one, other, one]) found.push(await filesAtStart(opened))
  // The first page finds nothing, and its reload clears its own file. The other page then sees the
  // one of the first. When the first loads again, the other still has a file, so nothing is
  // cleared and both are found.
  expect(found).toEqual([0, 0, 1, 2])
  await context.close()
})

test('a file that somebody chooses is written at once, however large it is', async () => {
  const writes = await page.evaluate(async () => {
    let count = 0
    const put = Reflect.get(IDBObjectStore.prototype, 'put') as (
      ...entry: unknown[]
    ) => IDBRequest<IDBValidKey>
    // Counts each put and passes it on, so storing works as usual. The original is put back below,
    // because later code in this page would go through the counter too.
    IDBObjectStore.prototype.put = function (...entry) {
      count++
      return put.apply(this, entry)
    }
    const fs = new kit.FS(new kit.LocalDriver(false))
    const device = { camera: { onUpload: () => {} } }
    const session = { fs, device, runningSession: {}, application: {} } as never
    const photo = new File([new Uint8Array(10_000_000)], 'a.jpg')
    await kit.takeChosenFiles(session, { msgType: 'device-camera' }, [photo])
    IDBObjectStore.prototype.put = put
    const [kept] = await fs.directory('uploaded').list()
    // The exact number of puts is left open, as creating entries needs some too; writing 10 MB in
    // many blocks would go far beyond 5.
    return { isMany: count > 5, length: await fs.file(kept!.path).length() }
  })
  expect(writes).toEqual({ isMany: false, length: 10_000_000 })
})
