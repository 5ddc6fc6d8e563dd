/*
 * Updates databases whose classes are made up on the spot and touch no tables. The first test runs
 * two overlapping updates through success, failure, a skipped database and an unknown name; the
 * second checks the warning about changes that have to wait.
 */
import { expect, test, vi } from 'vitest'
import { Application } from './application'

test('databases are brought up to date side by side, and a failure of one is told at the end', async () => {
  const application = new Application({ offline: false })
  vi.spyOn(application, 'log').mockReturnValue()
  const steps: string[] = []
  const define = (name: string, update: () => Promise<void>, readOnlySchema = false): void =>
    application.classes.register(
      name,
      class {
        readOnlySchema = readOnlySchema

        async updateSchema(): Promise<void> {
          steps.push(`update ${name}`)
          await update()
        }

        async closeConnection(): Promise<void> {
          steps.push(`close ${name}`)
        }
      },
    )
  define('Good', () => Promise.resolve())
  define('Bad', () => Promise.reject(new Error('no disk')))
  define('Foreign', () => Promise.resolve(), true)
  application.databaseList = ['Good', 'Bad', 'Foreign', 'Missing']
  // The second update starts only when the first has ended, and does all the work again.
  const [first, second] = await Promise.all([application.schemas.update(), application.schemas.update()])
  expect(first).toBe("Can't create/update db Bad: no disk\nCan't create/update db Missing: no such class")
  expect(second).toBe(first)
  // Within a run both updates begin before either database is closed, and the failed one is closed
  // as well. The read-only one is opened just to be looked at, so it leaves no step.
  const run = ['update Good', 'update Bad', 'close Good', 'close Bad']
  expect(steps).toEqual([...run, ...run])
  const { updated } = application.schemas
  // A skipped database gets no entry at all, which differs from the `false` of a failure.
  expect([updated.get('Good'), updated.get('Bad'), updated.get('Foreign')]).toEqual([true, false, undefined])
})

test('whoever starts a version whose tables wait for the end of another one reads that', async () => {
  const application = new Application({ offline: false })
  const log = vi.spyOn(application, 'log').mockReturnValue()
  application.classes.register(
    'Shared',
    class {
      updateSchema = (): Promise<void> => Promise.resolve()
      /**
       * Fields are set from top to bottom, so this has to stay below `updateSchema`.
       */
      closeConnection = this.updateSchema
      waitingChanges = () => Promise.resolve({ needed: ['crate.kg is called weight'] })
    },
  )
  application.databaseList = ['Shared']
  await application.schemas.update()
  const warnings = log.mock.calls.flatMap(([level, text]) => (level === 'WARN' ? text : []))
  expect(warnings).toEqual([expect.stringContaining('crate.kg is called weight')])
})
