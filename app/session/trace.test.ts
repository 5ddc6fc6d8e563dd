import { mkdtemp, readdir, readFile, utimes, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { TraceFiles } from '../../runtime/trace/traceFiles'
import { openAppCloud } from '../../test/support/appCloud'
import { installTown } from '../../test/support/borgochiaro'
import { LAUNCHER } from '../../tools/town/tenant'
import { Utente } from '../data/accounts/utente'
import { readDirLog } from '../screens/trace/records'
import { vlRuolo } from '../valueLists/app'

test('the trace tells what a session has done, and nothing that its user has typed', async () => {
  const cloud = await openAppCloud({ install: installTown })
  onTestFinished(() => cloud.close())
  const folder = await mkdtemp(join(tmpdir(), 'trace-'))
  await writeFile(join(folder, 'dtt_old.json'), '')
  await utimes(join(folder, 'dtt_old.json'), 0, 0)
  const files = new TraceFiles({ folder, index: '0', appid: 'BE', secrets: [], warn: expect.unreachable })
  const { phone, cloud: application } = await cloud.connect({ launcher: LAUNCHER })
  application.traceStore = files
  application.params = { enableDttTrace: 'true', logDttQueries: 'true' }

  const typed = ['anna', 'segreto'].map((word) => `${word}-${crypto.randomUUID()}`)
  const answer = await Utente.accedi(phone, typed[0]!, typed[1]!, vlRuolo.Cliente)
  expect(answer).toMatchObject({ EsitoBool: false })
  await files.written()

  const names = await readdir(folder)
  const texts = await Promise.all(names.map((name) => readFile(join(folder, name), 'utf8')))
  expect(names).toEqual([expect.stringMatching(/^dtt_.{36}\.json$/), 'index0.json'])
  expect(texts[0]).toContain('ZOVIR.Utente.accedi')
  expect(texts[0]).toMatch(/select .* from .*Utente/)
  expect(texts[0]).toContain(answer.Testo)
  for (const word of typed) expect(texts.join('')).not.toContain(word)

  // The viewer's screens have names, under which a visitor may open them, too.
  const [visitor] = application.sessionMap.values()
  await expect(readDirLog(visitor!)).rejects.toThrow('Only whoever runs the server')
})
