import { appendFile, mkdir, mkdtemp, readdir, rm, truncate, utimes, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { FS } from '../../fs/fs'
import { NodeDriver } from '../../fs/node/nodeDriver'
import { dayOf, traceAddressOf } from '../days'
import { findSessions, readTrace } from '../reading'
import { SessionTrace } from '../trace'
import { cleanTraces } from './cleaning'
import { SLOT } from './sessionIndex'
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
  const folder = join(root, 'files/private/log')
  return {
    folder,
    today: join(folder, dayOf(new Date())),
    fs: new FS(new NodeDriver({ rootPath: root, publicUrl: '' })),
    start() {
      const warnings: string[] = []
      const warn = (text: string): unknown => warnings.push(text)
      const files = new TraceFiles({ folder, name: '0', appid: 'BE', secrets: ['s"cret'], warn })
      const application = { params: {}, info: {}, log() {} }
      return {
        files,
        warnings,
        open: (sessionName) =>
          new SessionTrace({
            logId: '',
            sessionName,
            servesPhone: false,
            application,
            traceStore: files,
            typedTexts: () => [],
          }),
      }
    },
  }
}

/** What the files tell: the texts of each session by its name. */
async function told({ fs }: Traces): Promise<Record<string, unknown[]>> {
  const sessions = await findSessions(fs, new Date(0), new Date())
  const texts = sessions.map(async (session) => {
    const requests = await readTrace(fs, traceAddressOf(session))
    return [session.sessionName ?? '', requests.flatMap(({ items }) => items.map(({ msg }) => msg))]
  })
  return Object.fromEntries(await Promise.all(texts)) as Record<string, unknown[]>
}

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

  // The end of the last record, and of the last slot.
  const index = (await readdir(traces.today)).map((name) => join(traces.today, name))
  for (const path of index.filter((name) => name.includes('index')))
    await appendFile(path, '{"sessionID":"ha')
  const [found] = (await findSessions(traces.fs, new Date(0), new Date())).filter(
    ({ sessionName }) => sessionName === 'lost',
  )
  await truncate(join(traces.today, `dtt_${found!.sessionID}.json`), SLOT)
  expect(await told(traces)).toMatchObject({ ada: [['first }', '…'], ['second']], lost: [['first']] })
})

test('a file that takes nothing keeps nobody else waiting, and gets all later', async () => {
  const traces = await openFolder()
  const { open, files, warnings } = traces.start()
  const [ada, gino] = [open('ada'), open('gino')]
  const path = join(traces.today, `dtt_${ada.keep().split('/')[1]}.json`)
  await mkdir(path, { recursive: true })
  ada.log('first')
  gino.log('first')
  await files.written()
  ada.log('second')
  await files.written()
  expect(await told(traces)).toEqual({ gino: [['first']] })
  expect(warnings).toEqual([expect.stringContaining('EISDIR')])

  await rm(path, { recursive: true })
  ada.ended()
  await files.written()
  // What it has begun may end later.
  ada.log('third')
  await files.written()
  expect(await told(traces)).toEqual({ gino: [['first']], ada: [['first'], ['second'], ['third']] })
  expect(await findSessions(traces.fs, new Date(0), new Date())).toHaveLength(2)
})

test('of a passer-by it tells only after a failure, and then what went before', async () => {
  const traces = await openFolder()
  const { open, files } = traces.start()
  const [happy, refused] = [open(''), open('')]
  happy.log('looks')
  refused.log('looks')
  await files.written()
  happy.ended()
  refused.addRefusal('Chiuso')
  await files.written()
  expect(await told(traces)).toEqual({ '': [['looks'], ['Chiuso']] })
})

test('old days go, and the oldest files when the folder is too large', async () => {
  const { folder } = await openFolder()
  const files = [
    '2026-01-01/dtt_a.json',
    '2026-03-01/dtt_b.json',
    '2026-03-02/dtt_c.json',
    '2026-03-02/dtt_d.json',
  ]
  for (const [i, name] of files.entries()) {
    await mkdir(join(folder, name, '..'), { recursive: true })
    await writeFile(join(folder, name), '.')
    await utimes(join(folder, name), i, i)
  }
  const left = async (): Promise<string[]> =>
    (await readdir(folder, { recursive: true })).filter((name) => name.endsWith('.json')).sort()
  await cleanTraces(folder, { before: new Date('2026-02-01') })
  expect(await left()).toEqual(files.slice(1))
  await cleanTraces(folder, { before: new Date('2026-02-01'), mostBytes: 4096 })
  expect(await left()).toEqual(files.slice(3))
})
