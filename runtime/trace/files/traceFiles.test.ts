/*
 * Writes traces into a temporary folder and reads them back through the same functions that serve
 * readers, so writer and reader are checked together. `openFolder` makes the folder, each `start`
 * stands for a process that writes there, and `told` gives what a reader finds. Steps logged by a
 * `SessionTrace` are expected in the files only after `written` has been awaited. The last test
 * needs no process: it makes day folders by hand and cleans them.
 */
import { appendFile, mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { FS } from '../../fs/fs'
import { NodeDriver } from '../../fs/node/nodeDriver'
import { dayOf } from '../days'
import { findSessions, readTrace } from '../reading'
import { SessionTrace } from '../trace'
import { cleanTraces } from './cleaning'
import { TraceFiles } from './traceFiles'

interface Traces {
  /** The folder of the present day. */
  today: string
  folder: string
  fs: FS
  /** A process that writes there. */
  start(): { files: TraceFiles; warnings: string[]; open: (sessionName: string) => SessionTrace }
}

async function openFolder(): Promise<Traces> {
  const root = await mkdtemp(join(tmpdir(), 'trace-'))
  onTestFinished(() => rm(root, { recursive: true }))
  // `findSessions` is given only the file system and no folder, so this path under the root must
  // be the one where it looks.
  const folder = join(root, 'files/private/log')
  return {
    folder,
    today: join(folder, dayOf(new Date())),
    fs: new FS(new NodeDriver({ rootPath: root, publicUrl: '' })),
    start() {
      const warnings: string[] = []
      const warn = (text: string): unknown => warnings.push(text)
      // Every process gets the same name, so only the drawn part of the file names keeps them
      // apart. The secret has a quotation mark, which JSON writes with a backslash; it must be
      // hidden in that form too.
      const files = new TraceFiles({ folder, name: '0', appid: 'BE', secrets: ['s"cret'], warn })
      const application = { params: {}, info: {}, log() {} }
      return {
        files,
        warnings,
        open: (sessionName) =>
          new SessionTrace({
            logId: '',
            isWebApi: false,
            sessionName,
            servesPhone: false,
            application,
            traceStore: files,
            typedTexts: () => [],
            eleMap: new Map(),
          }),
      }
    },
  }
}

/** What the files tell: the texts of each session by its name. */
async function told({ fs }: Traces): Promise<Record<string, unknown[]>> {
  // The result is keyed by session name, so sessions of the same name would replace each other.
  // Tests give different names to those they want to tell apart.
  const sessions = await findSessions(fs, new Date(0), new Date())
  const texts = sessions.map(async (session) => {
    const requests = await readTrace(fs, session)
    return [session.sessionName ?? '', requests.flatMap(({ items }) => items.map(({ msg }) => msg))]
  })
  return Object.fromEntries(await Promise.all(texts)) as Record<string, unknown[]>
}

test('a step that can’t be written as it is takes no other one with it', async () => {
  const traces = await openFolder()
  const { files, open } = traces.start()
  const order = { number: 5 }
  const ada = open('ada')
  ada.log('new', order)
  // JSON can write neither a bigint nor a circle, and `order` now has both. It changes after the
  // first step was logged, and that step must still show it as it was then.
  Object.assign(order, { cents: 990n, lines: [{ order }] })
  ada.log('order', order)
  open('gino').log('pays', new Error('no card'))
  await files.written()
  expect(await told(traces)).toEqual({
    ada: [
      ['new', { number: 5 }],
      ['order', { number: 5, cents: '990', lines: 'Array(1)' }],
    ],
    gino: [['pays', 'Error: no card']],
  })
})

test('processes that share a folder, one of them killed, lose and mix up nothing', async () => {
  const traces = await openFolder()
  const [one, other] = [traces.start(), traces.start()]
  const [ada, gino, lost] = [one.open('ada'), other.open('gino'), one.open('lost')]
  ada.log('first }', 's"cret')
  gino.log('first')
  lost.log('first')
  await Promise.all([one.files.written(), other.files.written()])
  ada.log('second')
  lost.log('second')
  await one.files.written()
  expect(await told(traces)).toEqual({
    ada: [['first }', '…'], ['second']],
    gino: [['first']],
    lost: [['first'], ['second']],
  })

  // What a process leaves that is killed while it writes.
  for (const name of await readdir(traces.today))
    await appendFile(join(traces.today, name), '{"appid":"BE","sessionID":"ha')
  // Whole slots make the index a multiple of 512 long, so the torn piece starts a slot of its own.
  // It has no "}", so `entriesOf` cuts out an empty text, which doesn't parse, and skips it. The
  // entries before it stay readable.
  expect(await told(traces)).toMatchObject({ ada: [['first }', '…'], ['second']], gino: [['first']] })
})

test('a session that the app wants to leave out stays out, with its errors and what it has done before', async () => {
  const traces = await openFolder()
  const { open, files } = traces.start()
  const [ada, gino] = [open('ada'), open('gino')]
  for (const trace of [ada, gino]) trace.log('first')
  // The first step is logged already when this is set, and it must not reach the files either.
  ada.dontTrace = true
  for (const trace of [ada, gino]) trace.addException('', new Error('x'))
  expect(ada.keep()).toBe('')
  ada.ended()
  await files.written()
  expect(Object.keys(await told(traces))).toEqual(['gino'])
})

test('what a disk doesn’t take comes later, each at its place', async () => {
  const traces = await openFolder()
  const { open, files, warnings } = traces.start()
  const [ada, gino] = [open('ada'), open('gino')]
  await mkdir(traces.folder, { recursive: true })
  // An empty file stands where the folder of the day should be, so `mkdir` fails. `DayFolder` then
  // forgets the failed opening and tries again with the next write.
  await writeFile(traces.today, '')
  // Positions are counted in characters but written in bytes, which agree only in ASCII. The "è"
  // must therefore go out as the six characters of its escape, or the records after it would be
  // looked for at the wrong place.
  ada.log('è il primo')
  gino.log('first')
  await files.written()
  ada.log('second')
  await files.written()
  // Two writes have failed by now, but the warning comes once.
  expect(warnings).toHaveLength(1)

  await rm(traces.today)
  ada.ended()
  await files.written()
  // What it has begun may end later.
  ada.log('third')
  await files.written()
  expect(await told(traces)).toEqual({ gino: [['first']], ada: [['è il primo'], ['second'], ['third']] })
  // The step after the end rewrites the entry in its slot and adds none, so there are still two
  // sessions.
  expect(await findSessions(traces.fs, new Date(0), new Date())).toHaveLength(2)
})

test('a session that never stops tells so once, and leaves room for others', async () => {
  const traces = await openFolder()
  const { open, files } = traces.start()
  const [endless, ada] = [open('endless'), open('ada')]
  for (let i = 0; i < 4; i++) {
    endless.log('x'.repeat(400_000))
    await files.written()
  }
  ada.log('first')
  await files.written()
  const { endless: texts, ...others } = await told(traces)
  // Two of the four long texts are kept, and one note stands for the rest. The cut at 16
  // characters is just the length of that note.
  expect(texts!.map((one) => String(one).slice(0, 16))).toEqual([
    'x'.repeat(16),
    'x'.repeat(16),
    'Too many entries',
  ])
  expect(others).toEqual({ ada: [['first']] })
})

test('of a passer-by it tells only after a failure, and then what went before', async () => {
  const traces = await openFolder()
  const { open, files } = traces.start()
  const [happy, refused] = [open(''), open('')]
  happy.log('looks')
  refused.log('looks')
  await files.written()
  happy.ended()
  // The refusal brings out the step that was held back before it. The other visitor ends without a
  // failure and leaves nothing.
  refused.addRefusal('Chiuso')
  await files.written()
  expect(await told(traces)).toEqual({ '': [['looks'], ['Chiuso']] })
})

test('old days go, and further ones when the folder is too large, but never the present day', async () => {
  const { folder } = await openFolder()
  const days = ['2026-01-01', '2026-03-01', '2026-03-02', dayOf(new Date())]
  for (const day of days) {
    await mkdir(join(folder, day), { recursive: true })
    await writeFile(join(folder, day, 'dtt_0.json'), '1234567890')
  }
  const before = new Date('2026-02-01')
  // Only the first day lies before February. The default size is far above these few bytes, so it
  // removes nothing here.
  await cleanTraces(folder, { before })
  expect(await readdir(folder)).toEqual(days.slice(1))
  // Days are counted from the newest, 10 bytes each: 25 leaves 15, then 5, then -5 at 2026-03-01,
  // which goes.
  await cleanTraces(folder, { before, mostBytes: 25 })
  expect(await readdir(folder)).toEqual(days.slice(2))
  // The present day alone brings 5 down to -5 and stays all the same. The day before it in the
  // list goes at -15.
  await cleanTraces(folder, { before, mostBytes: 5 })
  expect(await readdir(folder)).toEqual(days.slice(3))
})
