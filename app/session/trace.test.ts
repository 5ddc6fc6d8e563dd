/*
 * Checks what sessions leave behind in the trace and in the cloud's log. Each test opens a cloud
 * of its own and has it closed when it finishes, so they share no data. One test writes real trace
 * files and reads them back, two put a small object in place of the trace store to catch what it
 * is given, and one catches the lines of the log. The store and the parameters that switch tracing
 * on are set after connecting and before the action to be recorded.
 */
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { turnEnded } from '../../common/turns'
import { TraceFiles } from '../../runtime/trace/files/traceFiles'
import type { TracedSession, TraceRequest } from '../../runtime/trace/items'
import type { Recorder } from '../../runtime/trace/recorder'
import { openAppCloud } from '../../test/support/appCloud'
import { installTown } from '../../test/support/borgochiaro'
import { signIn } from '../../test/support/customers'
import { LAUNCHER } from '../served/town/tenant'
import { Utente } from '../data/accounts/utente'
import type { OrderRequest } from '../data/orders/checkout/orderRequest'
import { lostOrders } from '../data/orders/checkout/orderFate'
import { Ordine } from '../data/orders/ordine'
import { PuntoOrdine } from '../data/orders/puntoOrdine'
import { vlRuolo } from '../valueLists/app'
import { PATIENCE } from '../../test/support/patience'

test('the trace tells what a session has done, and nothing that its user has typed', async () => {
  const cloud = await openAppCloud({ install: installTown })
  onTestFinished(() => cloud.close())
  const folder = await mkdtemp(join(tmpdir(), 'trace-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  // `warn` throws when it is called, so trouble with writing the files doesn't go by silently.
  const files = new TraceFiles({ folder, name: '0', appid: 'BE', secrets: [], warn: expect.unreachable })
  const { phone, cloud: application } = await cloud.connect({ launcher: LAUNCHER })
  application.traceStore = files
  application.params = { enableDttTrace: 'true', logDttQueries: 'true' }

  // The random part makes sure that these words can't turn up in the trace for another reason.
  const typed = ['anna', 'segreto'].map((word) => `${word}-${crypto.randomUUID()}`)
  const answer = await Utente.accedi(phone, typed[0]!, typed[1]!, vlRuolo.Cliente)
  expect(answer).toMatchObject({ EsitoBool: false })
  // The files must be complete before they are read, or a missing word would prove nothing.
  await files.written()

  const [day] = await readdir(folder)
  const names = await readdir(join(folder, day!))
  const texts = await Promise.all(names.map((name) => readFile(join(folder, day!, name), 'utf8')))
  expect(names.toSorted()).toEqual([
    expect.stringMatching(/^dtt_0-.*\.json$/),
    expect.stringMatching(/^index0-.*\.json$/),
  ])
  const all = texts.join('')
  // The call, its query and its answer have to be there first. Only in a trace that holds these
  // does the absence of the typed words mean something.
  expect(all).toContain('ZOVIR.Utente.accedi')
  expect(all).toMatch(/select .* from .*Utente/)
  expect(all).toContain(answer.Testo)
  for (const word of typed) expect(all).not.toContain(word)
})

test('what a phone records without a connection reaches the trace with the next one', async () => {
  const cloud = await openAppCloud({ install: installTown })
  onTestFinished(() => cloud.close())
  const link = await cloud.connect({ launcher: LAUNCHER })
  const saved: TraceRequest[] = []
  // Stands in for the store of the cloud: it closes each recorder at once and collects the
  // requests it is asked to save.
  const store = {
    expect: (recorder: Recorder) => recorder.close(),
    save: (_: unknown, one: TraceRequest) => saved.push(one),
  }
  Object.assign(link.cloud, { traceStore: store, params: { enableDttTrace: 'true' } })
  // Set before the cut, so that the phone can't simply connect again.
  link.unreachable = true
  link.cut()
  await turnEnded()
  link.phone.dttobj.addMessage('Nessuna risposta')
  link.phone.dttobj.addException('', new Error('silent'))
  // The phone has a trace store of its own. Waiting for it shows that nothing has slipped through
  // while the cloud was unreachable.
  await link.phone.traceStore!.written()
  expect(saved).toEqual([])
  link.unreachable = false
  // The whole function is repeated until it passes, so the phone is asked to connect each time.
  await vi.waitFor(async () => {
    await link.phone.sync!.connect()
    // The items may come in one request or several, but in the order in which they were recorded.
    expect(saved.flatMap(({ items }) => items)).toMatchObject([
      { kind: 'message', msg: ['Nessuna risposta'] },
      { type: 'x', params: [{ _v: 'silent' }, {}] },
    ])
  }, PATIENCE)
})

test('what a table requires and no form asks for is named in the cloud’s log', async () => {
  const cloud = await openAppCloud()
  onTestFinished(() => cloud.close())
  const { phone, cloud: application } = await cloud.connect({ launcher: LAUNCHER })
  const logged: string[] = []
  application.logWriter = ({ message }) => void logged.push(message)
  // Has points but neither of the two values named below. Saving answers false instead of
  // throwing, and the reason goes to the log.
  const punto = new PuntoOrdine(phone, { Punti: 7 })
  punto.inserted = true
  expect(await punto.save()).toBe(false)
  const line = expect.stringContaining("ZOVIR.PuntoOrdine isn't saved without Tipo, IDUtente")
  // Comparing the whole list also shows that the line is logged just once.
  await vi.waitFor(() => expect(logged).toEqual([line]), PATIENCE)
})

test('an order whose phone has gone before the answer is noted in the list of sessions', async () => {
  const cloud = await openAppCloud({ install: installTown })
  onTestFinished(() => cloud.close())
  const link = await signIn(cloud)
  let unheard: string | undefined
  const store = {
    expect: (recorder: Recorder) => void setTimeout(() => recorder.close()),
    save: (entry: TracedSession) => (unheard = entry.unheard),
    update() {},
  }
  Object.assign(link.cloud, { traceStore: store, params: { enableDttTrace: 'true' } })
  // The open transaction keeps the table locked until the commit below, so the order can't be
  // finished before then.
  await cloud.sql.query('begin; lock table "Carrello"')
  const answer = Ordine.inviaOrdine(link.phone, { Codice: crypto.randomUUID() } as OrderRequest)
  // Nobody awaits this answer, and without a handler its rejection would count as an error of the
  // test run.
  answer.catch(() => undefined)
  const waiting = `select from pg_stat_activity where datname = current_database() and wait_event_type = 'Lock'`
  // One session waiting for a lock means that the order has reached the table. A cut before that
  // might lose the request instead of the answer.
  await vi.waitFor(async () => expect((await cloud.sql.query(waiting)).rowCount).toBe(1), PATIENCE)
  link.unreachable = true
  link.cut()
  // Only now can the order go on, and its phone has already gone.
  await cloud.sql.query('commit')
  await vi.waitFor(() => expect(lostOrders.matters(unheard ?? '')).toBe(true), PATIENCE)
})
