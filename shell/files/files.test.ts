// The file system of an app, all the way through the launcher to the phone or the browser.

import type { Browser, Frame } from 'playwright-core'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import type * as PageFixture from '../../runtime/fs/browser/page.fixture'
import { launchBrowser } from '../../test/support/browser'
import { startTestServer } from '../../test/support/httpServer'
import type { TestServer } from '../../test/support/httpServer'
import { serveLauncher, smallAppIn } from '../../test/support/launcherPages'
import type { LauncherPages } from '../../test/support/launcherPages'
import { addModule } from '../../test/support/page'
import { playPhone } from '../../test/support/playedPhone'

/**
 * These two exist only inside the app's frame, once openApp has put them there. Use them only in
 * functions given to evaluate.
 */
declare const kit: typeof PageFixture
declare const fs: InstanceType<typeof PageFixture.FS>

let browser: Browser
let pages: LauncherPages
let server: TestServer
beforeAll(async () => {
  ;[browser, pages, server] = await Promise.all([launchBrowser(), serveLauncher(), startTestServer()])
})
afterAll(async () => {
  await browser.close()
  await Promise.all([pages.close(), server.close()])
})

/**
 * Closing is tied to the running test, so this can only be called within one, and each test gets a
 * phone of its own.
 */
const onPhone = async (system: 'android' | 'ios'): Promise<Frame> => {
  const phone = await playPhone(browser, pages.address, {}, system)
  onTestFinished(() => phone.close())
  return smallAppIn(phone.page)
}
const PLACES: Readonly<Record<string, () => Promise<Frame>>> = {
  phone: () => onPhone('android'),
  iPhone: () => onPhone('ios'),
  async browser() {
    // A new context starts with empty storage, so the list of files in a test holds only what that
    // test has made.
    const context = await browser.newContext()
    onTestFinished(() => context.close())
    const page = await context.newPage()
    await page.goto(pages.address)
    return smallAppIn(page)
  },
}

async function openApp(place: string): Promise<Frame> {
  const app = await PLACES[place]!()
  await addModule(app, 'runtime/fs/browser/page.fixture.ts', 'kit')
  await app.evaluate(() => {
    // Questions go to the launcher as messages to the parent frame. Its answers come back as
    // messages that carry the driver's id, and the listener below hands on only those.
    const driver = new kit.ShellDriver((cnt) =>
      parent.postMessage({ obj: kit.FILE_SERVICE, id: 'exec', cnt }, '*'),
    )
    addEventListener('message', ({ data }: MessageEvent<{ obj: string; id: string }>) => {
      if (data.obj === driver.id) driver.handleEvent(data)
    })
    Object.assign(window, { fs: new kit.FS(driver) })
  })
  return app
}

test.each(Object.keys(PLACES))('an app keeps, changes and lists files: %s', async (place) => {
  const app = await openApp(place)
  const result = await app.evaluate(async () => {
    // Turns success and failure alike into a text, so that expected failures can be compared in
    // one list.
    const message = (work: Promise<unknown>): Promise<string> =>
      work.then(
        () => 'done',
        (error: Error) => error.message,
      )
    await fs.directory('docs/sub').create()
    const file = fs.file('docs/a.txt')
    await file.create()
    await file.write('0123456789\nperché')
    await file.open()
    // Of the four bytes, offset 1 and size 2 pick 66 and 67, and position 0 puts them over the
    // first two characters: "01" becomes "BC". AppFiles.write ignores offset and size, so the data
    // must be cut before it gets there. As the position isn't the file's end, this also takes the
    // way that rewrites the whole file.
    await file.write(Uint8Array.of(65, 66, 67, 68), 1, 2, 0)
    await file.close()
    await file.open()
    // Four bytes from position 2 are "2345", or 50 to 53. The second call names no position and
    // goes on behind them with "67". The reads must stay in this order.
    const blocks = [await file.read(4, 2), await file.read(2)].map((block) => String(block))
    await file.close()
    // The new name counts from the file's own folder, so the file ends up in docs/sub. Space,
    // percent and hash have a meaning in addresses, and fetching the public address below shows
    // that they are encoded.
    await file.rename('sub/b 5% #1.txt')
    const text = await file.readAll()
    const length = await file.length()
    const address = await file.getPublicUrl()
    const shown = await (await fetch(address!)).text()
    // Before the launcher has said that it is there, the app has only its page.
    const menus = [fs, new kit.FS(new kit.LocalDriver())].map((at) => at.file('menu.txt', 'resource'))
    return {
      menus: [...(await Promise.all(menus.map((menu) => menu.readAll()))), await menus[0]!.length()],
      blocks,
      text,
      length,
      isShown: shown === text,
      listed: (await fs.directory('').list(5)).map(({ path }) => path),
      failures: [
        await message(fs.file('missing').readAll()),
        await message(file.read(1)),
        await message(file.rename(fs.file('x.txt', 'temp'))),
        await message(fs.directory('missing').remove()),
        await message(fs.directory(file.path).create()),
      ],
      isThere: [await fs.file('missing').exists(), await fs.directory('docs').exists()],
    }
  })
  // The length counts bytes: 10 digits, a line break and 7 for "perché", whose last letter takes
  // two in UTF-8. Removing a missing folder is "done" because removeFolder counts it as removed,
  // while making a folder where a file lies is refused.
  expect(result).toEqual({
    menus: ['pizza', 'pizza', 5],
    blocks: ['50,51,52,53', '54,55'],
    text: 'BC23456789\nperché',
    length: 18,
    isShown: true,
    listed: ['docs', 'docs/sub', 'docs/sub/b 5% #1.txt'],
    failures: [
      'NOT_FOUND_ERR',
      'file not open',
      'Unable to move file or directory between different file systems',
      'done',
      'TYPE_MISMATCH_ERR',
    ],
    isThere: [false, true],
  })
})

// Only the phones are played here, where requests leave through CapacitorHttp and not through the
// page's fetch.
test.each(['phone', 'iPhone'])('an app reaches other sites, and only its own files: %s', async (place) => {
  const app = await openApp(place)
  const result = await app.evaluate(async (origin) => {
    const post = await fs.url(`${origin}/echo`).post({ params: { shop: 'Da Gino' } })
    const record = await fs.url(`${origin}/echo`).post({ body: { shop: 'Da Gino' } })
    const linked = await fs.url(`${origin}/linked`).get()
    // A 404 is still an answer, so it comes with status and body and not as an error.
    const missing = await fs.url(`${origin}/none`).get()
    const done = await fs.url(`${origin}/done`).delete()
    const file = fs.file('picture.png')
    // The download has to end first, as the upload reads the same file back from the app's folder.
    const loaded = await fs.url(`${origin}/file`).download(file)
    const sent = await fs.url(`${origin}/echo`).upload(file, { fileName: 'mine.png' })
    // Nothing answers at this address. The request still doesn't reject: requestForApp turns the
    // failure into an error text.
    const nobody = await fs.url('http://127.0.0.1:1/').get()
    return {
      post: String(post.body),
      record: (JSON.parse(String(record.body)) as { body: string }).body,
      linked: linked.body,
      missing: [missing.status, missing.body],
      done: done.body,
      length: await file.length(),
      publicUrl: loaded.publicUrl,
      sent: String(sent.body),
      nobody: nobody.error?.message,
    }
  }, server.origin)
  expect(result.post).toContain('Da Gino')
  expect(result.sent).toContain('mine.png')
  expect(result).toMatchObject({
    record: '{"shop":"Da Gino"}',
    linked: '{"shop":"Da Gino"}',
    missing: [404, 'not here'],
    done: '',
    length: 100_000,
    publicUrl: expect.stringContaining('picture.png') as string,
    nobody: 'unknown error',
  })

  // A page can send what it likes.
  const answer = await app.evaluate(
    () =>
      new Promise<unknown>((resolve) => {
        // Listens before the question is posted, so that the answer can't be missed.
        addEventListener('message', ({ data }: MessageEvent<{ id: string; content: unknown }>) => {
          if (data.id === 'CB') resolve(data.content)
        })
        // Posted by hand, past the classes of the kit, so only the launcher's own check can stop a
        // path that climbs out of the app's folder. The 1 at the end is the number of the
        // callback, which returns as cbId.
        const args = [{ _t: 'File', path: '../../../apps/VYK', type: 'permanent' }, 1]
        const cnt = { nid: 'other', cid: 'readAll', args }
        parent.postMessage({ obj: kit.FILE_SERVICE, id: 'exec', cnt }, '*')
      }),
  )
  // The callback gets its result first and its error second, so null means that no content came
  // along with the refusal.
  expect(answer).toMatchObject({ result: { cbId: 1, args: [null, 'Invalid path'] } })
})
