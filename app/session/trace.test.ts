import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { TraceFiles } from '../../runtime/trace/files/traceFiles'
import { openAppCloud } from '../../test/support/appCloud'
import { installTown } from '../../test/support/borgochiaro'
import { LAUNCHER } from '../../tools/town/tenant'
import { Utente } from '../data/accounts/utente'
import { readDirLog } from '../screens/trace/records.cloud'
import { vlRuolo } from '../valueLists/app'

test('the trace tells what a session has done, and nothing that its user has typed', async () => {
  const cloud = await openAppCloud({ install: installTown })
  onTestFinished(() => cloud.close())
  const folder = await mkdtemp(join(tmpdir(), 'trace-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const files = new TraceFiles({ folder, name: '0', appid: 'BE', secrets: [], warn: expect.unreachable })
  const { phone, cloud: application } = await cloud.connect({ launcher: LAUNCHER })
  application.traceStore = files
  application.params = { enableDttTrace: 'true', logDttQueries: 'true' }

  const typed = ['anna', 'segreto'].map((word) => `${word}-${crypto.randomUUID()}`)
  const answer = await Utente.accedi(phone, typed[0]!, typed[1]!, vlRuolo.Cliente)
  expect(answer).toMatchObject({ EsitoBool: false })
  await files.written()

  const [day] = await readdir(folder)
  const names = await readdir(join(folder, day!))
  const texts = await Promise.all(names.map((name) => readFile(join(folder, day!, name), 'utf8')))
  expect(names.toSorted()).toEqual([
    expect.stringMatching(/^dtt_.{36}\.json$/),
    expect.stringMatching(/^index0-.*\.json$/),
  ])
  const all = texts.join('')
  expect(all).toContain('ZOVIR.Utente.accedi')
  expect(all).toMatch(/select .* from .*Utente/)
  expect(all).toContain(answer.Testo)
  for (const word of typed) expect(all).not.toContain(word)

  // The viewer's screens have names, under which a visitor may open them, too.
  const [visitor] = application.sessionMap.values()
  await expect(readDirLog(visitor!, new Date(), new Date())).rejects.toThrow('Only whoever runs the server')
})
