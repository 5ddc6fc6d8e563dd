// Paper, pictures, codes, messages and mailboxes, with the real programs that make or read them.

import { execFile } from 'node:child_process'
import { once } from 'node:events'
import { copyFile, mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { promisify } from 'node:util'
import jsQR from 'jsqr'
import PostalMime from 'postal-mime'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { readServiceSettings } from '../../common/serviceSettings'
import { startServer } from '../../test/support/program'
import { openSession } from '../../test/support/session'
import { googleSettings, GoogleService, SAMPLE_ACCOUNT } from '../../tools/standIns/google'
import { NodeDriver } from '../fs/node/nodeDriver'
import type { Session } from '../session/session'
import { GAC } from './google/gac'
import { Gmail } from './google/gmail'
import { HTMLConverter } from './htmlConverter'
import { GM } from './pictures/gm'
import { createQRCode } from './pictures/qrCode'
import { Pubsub } from './pubsub'
import { PATIENCE } from '../../test/support/patience'

/**
 * Rejects when the program ends with an error, and otherwise gives what it has written.
 */
const run = promisify(execFile)

/**
 * All tests share this folder and session. Files of earlier tests stay there until the end, so a
 * new test needs names of its own.
 */
let folder: string
let session: Session
let google: GoogleService

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'tools-'))
  google = await new GoogleService(SAMPLE_ACCOUNT).start()
  // The converter refuses to work for an application that is offline.
  const opened = openSession({ offline: false })
  session = opened.session
  opened.application.fileDriver = new NodeDriver({ rootPath: folder, publicUrl: 'http://shop.test/app' })
  opened.application.serverUrl = 'http://shop.test'
  opened.application.services = readServiceSettings(googleSettings(google))
  // Converted pages without an `outputFile` go here.
  await mkdir(join(folder, 'files/temp'), { recursive: true })
})
afterAll(async () => {
  await google.stop()
  await rm(folder, { recursive: true })
})

test('a page becomes paper, and shows nothing of the own network or disk', async () => {
  const asked: string[] = []
  // Stands for a service in the own network. Whatever reaches it leaves its address in `asked`,
  // which must stay empty.
  const secret = createServer(({ url = '' }, response) => {
    asked.push(url)
    response.end('SEGRETO')
  }).listen(0, '127.0.0.1')
  await once(secret, 'listening')
  const origin = `http://127.0.0.1:${(secret.address() as AddressInfo).port}`
  try {
    // The page tries a frame, a file of the disk, a request and a socket. Frames and requests over
    // HTTP are fetched by the converter, which refuses the address. The socket isn't fetched that
    // way; it fails at the proxy where nobody listens. `print()` has been replaced by a function
    // that does nothing.
    const html = `<h1>Scontrino perché no</h1><iframe src="${origin}/frame"></iframe><iframe src="file:///etc/hostname"></iframe>
      <script>print(); fetch('${origin}/fetch', { mode: 'no-cors' }); new WebSocket('${origin.replace('http', 'ws')}/socket')</script>`
    // The delay leaves the scripts time for their attempts before the page is printed.
    const file = await new HTMLConverter(session).convertHTML(html, { delay: 300, format: 'A5' })
    const content = await readFile(join(folder, 'files/temp', file.path))
    expect(content.subarray(0, 5).toString()).toBe('%PDF-')
    expect(asked).toEqual([])
    // This address is refused before the browser opens it, because it isn't one of HTTP.
    await expect(new HTMLConverter(session).getHTML('file:///etc/hostname')).rejects.toThrow(
      'no address of the web',
    )
    // This one has the right form and is refused when its content is fetched. The caller gets that
    // reason instead of the browser's own error.
    await expect(new HTMLConverter(session).getHTML(`${origin}/page`)).rejects.toThrow('is not public')
    expect(asked).toEqual([])
  } finally {
    secret.close()
  }
})

// Each page starts a browser of its own, and twenty of them pass two at a time, so the usual time
// for a test would not do.
test(
  'many pages are converted a few at a time, and too many are refused at once',
  { timeout: 600_000 },
  async () => {
    let most = 0
    // Counts the browsers by an argument that the converter gives them. `--ppid` lists direct
    // children alone, so the processes that a browser starts itself don't count.
    const count = async (): Promise<void> => {
      const { stdout } = await run('ps', ['-o', 'args', '--ppid', String(process.pid)])
      most = Math.max(most, stdout.split('\n').filter((command) => command.includes('proxy-server')).length)
    }
    // All 22 calls reach the queue of the application before the first page is done. It takes 20,
    // so the last two are refused at once.
    const conversions = Promise.allSettled(
      Array.from({ length: 22 }, (_, i) => new HTMLConverter(session).convertHTML(`<p>${i}</p>`)),
    )
    const isOver = conversions.then(() => true)
    // Counts about every 100 milliseconds. The race gives undefined when the delay ends first, and
    // true when all conversions are over.
    do await count()
    while (!(await Promise.race([isOver, delay(100)])))
    const answers = await conversions
    const refused = answers.filter((answer) => answer.status === 'rejected')
    expect(refused.map(({ reason }) => String(reason))).toEqual(
      Array(2).fill(expect.stringContaining('Too many')),
    )
    // More would break the limit, and fewer would mean that the pages don't use both places.
    expect(most).toBe(2)
  },
)

test('a text on a picture needs no font of its own, and without any the error says what to install', async () => {
  const write = async (text = 'Ciao'): Promise<Uint8Array> => {
    const picture = new GM(session, { width: 80, height: 40, color: 'white' })
    picture.drawText(5, 30, text)
    return picture.getBuffer('gif')
  }
  // The picture with the text must differ from an empty one of the same size and colour, or
  // nothing has been drawn.
  expect(await write()).not.toEqual(
    await new GM(session, { width: 80, height: 40, color: 'white' }).getBuffer('gif'),
  )
  // The tool knows the picture's width by this name, and its folder by another one.
  expect(await write('%w')).not.toEqual(await write('80'))
  // With this path no program is found by its name. The error must then name the package to
  // install.
  vi.stubEnv('PATH', '/nowhere')
  await expect(write()).rejects.toThrow('fonts-dejavu-core')
  // The later tests start programs by name and need the real path again.
  vi.unstubAllEnvs()
})

test('a picture gets smaller and turns, and no operation reads other files', async () => {
  const picture = new GM(session, { width: 80, height: 40, color: 'red' })
  await picture.save('red.png')
  const photo = new GM(session, 'red.png')
  // From 80 by 40 this makes 40 by 20, and the quarter turn then makes 20 by 40.
  photo.resize(40)
  photo.rotate('white', 90)
  await photo.save('small.jpg')
  expect(await new GM(session, 'small.jpg').size()).toEqual({ width: 20, height: 40 })
  for (const name of ['redPrimary', 'greenPrimary', 'bluePrimary'] as const) photo[name](0.15, 0.06)
  // The format that is set counts more than the ending of the name: small.png holds a GIF.
  photo.setFormat('gif')
  await photo.save('small.png')
  expect(await new GM(session, 'small.png').format()).toBe('GIF')
  expect((await photo.compare(session.fs.file('red.png'), session.fs.file('red.png'))).isEqual).toBe(true)
  // Each of these must throw at the call itself, before any program runs. They try paths and
  // formats inside texts, drawings, fonts, tiles and further arguments, and a file from a private
  // folder.
  for (const attempt of [
    () => photo.comment('@/etc/passwd'),
    () => photo.draw('image over 0,0 0,0 "/etc/passwd"'),
    () => photo.draw(['image over 0,0 0,0 "/etc/passwd"']),
    () => photo.drawText('0,0 "a" image over 0,0 9,9 "/etc/passwd" text 0', 0, 'b'),
    () => photo.append('-write', 'png:/tmp/x'),
    () => photo.append('msl:files/x'),
    () => photo.tile('/etc/passwd'),
    () => photo.font('/etc/passwd'),
    () => photo.setFormat('msl'),
    () => photo.composite(session.fs.file('x', 'resource'), session.fs.file('private/log/x')),
  ])
    expect(attempt).toThrow()
  // The drawing makes the whole work fail, so the file must keep its 80 by 40 although a smaller
  // size was asked for first.
  const spoilt = new GM(session, 'red.png')
  spoilt.resize(3)
  spoilt.draw('nonsense 1')
  await expect(spoilt.save()).rejects.toThrow()
  expect(await new GM(session, 'red.png').size()).toEqual({ width: 80, height: 40 })
  // The second picture is put below the first: 40 and 40 make a height of 80.
  const twice = new GM(session, 'red.png')
  twice.append(session.fs.file('red.png'))
  await twice.save('twice.png')
  expect(await new GM(session, 'twice.png').size()).toEqual({ width: 80, height: 80 })
  await twice.thumb(10, 10, session.fs.file('thumb.png'))
  await photo.morph(session.fs.file('red.png'), session.fs.file('between.png'))
  const written = await readdir(join(folder, 'files'))
  // The pattern would also show further files whose names begin alike, such as numbered steps
  // between two pictures. One file for each name is expected.
  expect(written.filter((name) => /^(between|red|thumb|twice)/.test(name)).toSorted()).toEqual([
    'between.png',
    'red.png',
    'thumb.png',
    'twice.png',
  ])
  await expect(photo.save('out.msl')).rejects.toThrow("can't be written")
  // The name says PNG, but the content is a text that refers to another file. The content has to
  // decide.
  await writeFile(join(folder, 'files/fake.png'), '<image xlink:href="file:///etc/passwd"/>')
  await expect(new GM(session, 'fake.png').size()).rejects.toThrow('no picture')
})

test('a new picture is measured as it is, and others are laid on it', async () => {
  await new GM(session, { width: 80, height: 40, color: 'red' }).save('stamp.png')
  const paper = new GM(session, { width: 100, height: 90, color: 'white' })
  expect(await paper.size()).toEqual({ width: 100, height: 90 })
  paper.composite(session.fs.file('stamp.png'))
  await paper.save('stamped.png')
  const stamped = new GM(session, 'stamped.png')
  // Two colours, white and red, show that the stamp lies on the paper and has not replaced it.
  expect([await stamped.size(), await stamped.color()]).toEqual([{ width: 100, height: 90 }, 2])
  // Half the height of 90, and the width follows in proportion, from 100 to 50. `save` without a
  // name then writes over the same file.
  stamped.resize(null, 45)
  await stamped.save()
  expect(await new GM(session, 'stamped.png').size()).toEqual({ width: 50, height: 45 })
})

test('no value of an operation is taken for a file, and no picture fills the disk', async () => {
  // Nothing exists at this path, so an attempt would fail if the program took the value for a file
  // to read.
  const [missing, font] = ['png:/nowhere.png', session.fs.file('letters.ttf')]
  await copyFile('node_modules/ionic-angular/fonts/roboto-light.ttf', join(folder, 'files/letters.ttf'))
  // Each entry puts the path behind a value that could get lost or end too early. If the 0 of
  // `loop` were dropped, for example, the option would take the next word as its value, and the
  // path would stand alone as a file.
  const attempts: Record<string, (picture: GM) => void> = {
    'an operation without values': (picture) => picture.transform(missing),
    'two empty values': (picture) => [picture.gravity('Center'), picture.comment(''), picture.label(missing)],
    'a number that is nothing': (picture) => [picture.loop(0), picture.label(missing)],
    'the end of a text': (picture) => picture.drawText(5, 30, `\\" image over 0,0 0,0 "${missing}`),
  }
  for (const [name, attempt] of Object.entries(attempts)) {
    const picture = new GM(session, { width: 40, height: 40, color: 'white' })
    picture.font(font)
    attempt(picture)
    expect(await picture.getBuffer('gif'), name).toBeDefined()
  }
  const turned = new GM(session, { width: 40, height: 40, color: 'white' })
  // An empty colour must stay in its place. Then the program complains about the angle, and
  // doesn't take the path for a picture.
  turned.rotate('', missing)
  await expect(turned.getBuffer('gif')).rejects.toThrow("'-rotate' requires")
  const pair = new GM(session, { width: 40, height: 40, color: 'white' })
  pair.redPrimary('1', missing)
  await expect(pair.getBuffer('gif')).rejects.toThrow("'-red-primary' requires")
  const huge = new GM(session, { width: 40, height: 40, color: 'white' })
  // That would be 3,600 million pixels.
  huge.resize(60_000, 60_000)
  await expect(huge.getBuffer('png')).rejects.toThrow('pixel limit')
  // Neither the successful nor the failed attempts may leave pictures here. The PDF files of the
  // earlier tests don't match the pattern.
  expect(await readdir(join(folder, 'files/temp'))).not.toContainEqual(expect.stringMatching(/\.(gif|png)$/))
})

test('another program reads a QR code', async () => {
  const file = await createQRCode(session, 'Ordine 26000042, perché no?', 'code.png')
  const path = join(folder, 'files', file.path)
  // Gives the bare pixels, four bytes for each, so the output must stay a buffer and not become
  // text.
  const { stdout } = await run('gm', ['convert', path, 'rgba:-'], { encoding: 'buffer' })
  // The code is square: 40,000 bytes, for example, would be 10,000 pixels and a side of 100.
  const width = Math.sqrt(stdout.length / 4)
  expect(jsQR(new Uint8ClampedArray(stdout), width, width)?.data).toBe('Ordine 26000042, perché no?')
  // No QR code can hold so much text. The failure must not leave a file either.
  await expect(createQRCode(session, 'x'.repeat(5000), 'long.png')).rejects.toThrow()
  expect(await session.fs.file('long.png').exists()).toBe(false)
})

test('elements on one topic hear each other, not themselves, and a silent server is told', async () => {
  const heard: unknown[] = []
  const place = { app: session }
  const login = { topic: 'orders', password: 'pw' }
  // The last function tells whether the server is ready: it connects with the password, closes
  // again, and turns a failure into false.
  const { port, program } = await startServer(
    'redis-server',
    (free) => ['--port', String(free), '--save', '', '--requirepass', login.password],
    async (free) => {
      const first = new Pubsub(place, { id: 'p0', port: free, ...login })
      const isThere = await first.connect().then(
        () => true,
        () => false,
      )
      await first.close()
      return isThere
    },
  )
  const at = { ...login, port }
  const [one, other] = [new Pubsub(place, { id: 'p1', ...at }), new Pubsub(place, { id: 'p2', ...at })]
  try {
    await one.connect()
    await other.connect()
    // Both write into one list. If the sender heard itself, an entry with 'one' would appear there
    // and the comparison below would fail.
    one.onMessage = (_id, message) => heard.push(['one', message])
    other.onMessage = (id, message) => heard.push([id === one.pubID, message])
    await one.sendMessage({ pizza: 2 })
    await vi.waitFor(() => expect(heard).toEqual([[true, { pizza: 2 }]]), PATIENCE)
    await expect(new Pubsub(place, { id: 'p3', ...at, password: 'wrong' }).connect()).rejects.toThrow()
    await program.stop()
    // The expectation is attached before the connection is closed, so the rejection finds somebody
    // who waits for it. Closing must not leave the message pending for ever.
    const late = expect(one.sendMessage('troppo tardi')).rejects.toThrow()
    await one.close()
    await late
  } finally {
    // On the normal way all this has been closed already. It is here for a test that fails
    // earlier.
    await Promise.allSettled([one.close(), other.close()])
    await program.stop()
  }
  // The server is gone, so this must be refused and not try on without end.
  await expect(new Pubsub(place, { id: 'p4', ...at }).connect()).rejects.toThrow()
})

const { clientId, clientSecret } = SAMPLE_ACCOUNT

/** Goes to the page as the user does, agrees, and reads with what he comes back. */
async function agree(address: string): Promise<URLSearchParams> {
  // The page holds the way back as a link. In HTML its `&` is written as `&amp;`, which must be
  // undone before the address is taken apart.
  const page = await (await fetch(address)).text()
  return new URL(/href="([^"]+)"/.exec(page)![1]!.replaceAll('&amp;', '&')).searchParams
}

test('a document is filled and comes back as a file, for whoever has agreed himself', async () => {
  const asking = new GAC(session, { clientId, clientSecret })
  const redirectURL = 'http://shop.test/back'
  const back = await agree(asking.generateAuthURL({ redirectURL, state: 'Perla' }))
  // His browser comes back with a request of its own.
  const request = session.application.createSession('request')
  const client = new GAC(request, { clientId, clientSecret })
  const [code, state] = [back.get('code')!, back.get('state')!]
  const refused = /no question that this browser/
  // Once no cookie and once a wrong one. The cookie's value is part of the seal's purpose, so the
  // right state doesn't open with either.
  for (const browser of [{}, { consent: 'of somebody else' }]) {
    request.cookies = browser
    await expect(client.generateToken(code, state)).rejects.toThrow(refused)
  }
  // Now the browser is the right one, and what is refused next is refused for its state alone.
  request.cookies = session.cookies
  // Empty, invented, one character longer, and one character shorter.
  for (const forged of ['', 'forged', `x${state}`, state.slice(0, -1)])
    await expect(client.generateToken(code, forged)).rejects.toThrow(refused)
  await client.generateToken(code, state)
  // This client was made without the state, so it can have it only from the question that came
  // back.
  expect(client.state).toBe('Perla')
  const file = session.fs.file('receipt.pdf')
  const id = await client.exec({
    load: 'Scontrino',
    save: 'Ordine 42',
    set: { totale: '14,50' },
    export: file,
  })
  expect(await file.readAll()).toBe('application/pdf {"totale":"14,50"}')
  // The file is there already from the export, and the second round meets what the first has
  // written.
  for (let time = 0; time < 2; time++) await client.downloadDOC(file, id, 'text/plain')
  expect(await file.readAll()).toContain('text/plain')
  await expect(client.exec({ load: 'Altro', save: 'x' })).rejects.toThrow(
    'Script error message: No such templateScript error stacktrace: exec:12 ',
  )
})

test('a mailbox is read and answered, and a strict reader understands the answer', async () => {
  const mailbox = new Gmail(session, { clientId, clientSecret })
  const back = await agree(mailbox.generateAuthURL())
  await mailbox.generateToken(back.get('code')!, back.get('state')!)
  // Whoever turns pages knows no token for the first one.
  await mailbox.listMessages({ q: 'aperti', pageToken: undefined })
  // The undefined token must be left out and not sent as an empty value or as a word.
  expect(google.requests.at(-1)!.query.toString()).toBe('q=aperti')
  // What the app has stored serves it for longer than the hour that its first token lasts.
  const token = { ...mailbox.token!, access_token: 'of yesterday' }
  // The access token is spoilt, so the reading depends on what else the stored token holds.
  const message = await new Gmail(session, { clientId, clientSecret, token }).getMessage('m1')
  expect(message).toMatchObject({
    from: 'perla@example.com',
    cc: [{ address: 'forno@example.com' }],
    subject: 'Siete aperti?',
  })
  // The picture comes as a part of the message, and the HTML text gets it as a data address that
  // needs no further request.
  expect(message.htmlBody).toContain(
    `src="data:image/png;base64,${Buffer.from('pixels').toString('base64')}"`,
  )
  // The subject tries to begin a header line of its own. The break must become a blank, so that no
  // hidden recipient comes in. The quotes in the sender's name are left out.
  const answer = mailbox.gmailNewMessage({
    from: 'bottega@example.com',
    fromName: 'Bottega "da Però"',
    subject: 'Sì, perché no?\r\nBcc: everybody@example.com',
    body: 'Fino alle 22 — più o meno.\n',
  })
  answer.addTo('Perla Però', message.from)
  const menu = session.fs.file('menù.txt')
  await menu.create(null)
  await menu.write('Pizza')
  await menu.close()
  await answer.addAttachment(menu, 'text/plain')
  await answer.send()
  const read = await PostalMime.parse(google.sent.at(-1)!)
  expect(read).toMatchObject({
    from: { name: 'Bottega da Però', address: 'bottega@example.com' },
    to: [{ name: 'Perla Però', address: 'perla@example.com' }],
    subject: 'Sì, perché no? Bcc: everybody@example.com',
    text: 'Fino alle 22 — più o meno.\n',
  })
  expect(read.bcc).toBeUndefined()
  // 1,500 characters in the subject and 40 recipients make headers that must be broken into
  // several lines. The mail standard allows 998 characters in one.
  const crowd = mailbox.gmailNewMessage({ from: 'bottega@example.com', subject: 'Menù '.repeat(300) })
  // The comma in the name must not split one recipient into two. The count of 40 below would show
  // it.
  for (let i = 0; i < 40; i++) crowd.addTo(`Neri, Ada ${i}`, `ada${i}@example.com`)
  await crowd.send()
  expect(
    Math.max(
      ...google.sent
        .at(-1)!
        .split('\r\n')
        .map(({ length }) => length),
    ),
  ).toBeLessThan(998)
  expect((await PostalMime.parse(google.sent.at(-1)!)).to).toHaveLength(40)
  // In a subject, unlike in a name, the quotes stay.
  crowd.subject = 'Menu "del giorno"'
  await crowd.send()
  expect((await PostalMime.parse(google.sent.at(-1)!)).subject).toBe(crowd.subject)
  // Taken as it stands, this text would end the address and add a second recipient. It is refused
  // when the mail is sent.
  crowd.addCc('', 'ada@example.com>, <everybody@example.com')
  await expect(crowd.send()).rejects.toThrow('no address')
  expect(read.attachments).toMatchObject([{ filename: 'menù.txt', mimeType: 'text/plain' }])

  // A message that is sent on keeps its files.
  await message.send()
  // The picture that the HTML text showed inline must also go along as a file, with its bytes
  // unchanged.
  const [sign] = (await PostalMime.parse(google.sent.at(-1)!)).attachments
  expect(Buffer.from(sign!.content as ArrayBuffer).toString()).toBe('pixels')
})
