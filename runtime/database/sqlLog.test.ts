/*
 * Runs one statement inside a transaction and a faulty one outside it while logging is on, then
 * reads the log back from the temp folder. The lines are parsed as JSON and reduced to three
 * fields, so that times and ids, which differ from run to run, stay out of the comparison. The
 * expected list shows the order of the steps, how a command and its outcome share a number, and
 * that question marks replace the literals.
 */
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openAppCloud } from '../../test/support/appCloud'
import type { NodeDriver } from '../fs/node/nodeDriver'
import { dbVyk } from '../../app/tables/dbVyk'
import { PATIENCE } from '../../test/support/patience'

test('the log of the SQL pairs each step with its outcome, without values', async () => {
  const cloud = await openAppCloud()
  onTestFinished(() => cloud.close())
  const link = await cloud.connect()
  link.cloud.params.logSql = 'true'
  const database = dbVyk(link.cloudSession())
  await database.transaction(() => database.executeSQL("select 'segreto' as a, 2 as b", true))
  await expect(database.executeSQL('select wrong', true)).rejects.toThrow('wrong')

  const folder = join((link.cloud.fileDriver as NodeDriver).appRoot, 'files/temp')
  // The log is written in the background, so its file may not exist yet when the statements have
  // settled. A throw in here means another try, until both connections have noted their release.
  const lines = await vi.waitFor(async () => {
    const name = (await readdir(folder)).find((file) => file.startsWith('DBVyk-'))
    const text = await readFile(join(folder, name!), 'utf8')
    expect(text.match(/Release connection.*\n/g)).toHaveLength(2)
    return text
      .trim()
      .split('\n')
      .map((line) => JSON.parse(line) as Record<string, unknown>)
  }, PATIENCE)
  // A command line has `tr`, an outcome may have `rows`. The outcome of "Begin transaction" has
  // neither, hence undefined.
  const told = lines.map(({ msgId, command, tr, result, rows, ERROR }) => [
    msgId,
    command ?? ERROR ?? result,
    tr ?? rows,
  ])
  expect(told).toEqual([
    [0, 'Open connection', false],
    [0, 'OK', undefined],
    [1, 'Begin transaction', false],
    [1, 'OK', undefined],
    [2, 'Execute SQL: select ? as a, ? as b', true],
    [2, 'OK', 1],
    [3, 'Commit transaction', true],
    [3, 'OK', undefined],
    [4, 'Release connection', false],
    [5, 'Open connection', false],
    [5, 'OK', undefined],
    [6, 'Execute SQL: select wrong', false],
    [6, 'column "wrong" does not exist', undefined],
    [7, 'Release connection', false],
  ])
})
