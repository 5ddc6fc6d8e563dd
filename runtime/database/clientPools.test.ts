/*
 * Gives the pools a client library that first fails to load and then refuses the login, and
 * compares what the caller reads with what is logged.
 */
import { expect, test } from 'vitest'
import { ClientPools } from './clientPools'

test('whoever lacks the package of a database is told its name, and can go on once it is there', async () => {
  let isInstalled = false
  class Pools extends ClientPools<object, null> {
    override readonly lockStatements = { takeInside: '', tryInside: '', take: '', free: '' }
    protected override forLocks = (options: object): object => options
  }
  const pools = new Pools('some-client', async () => {
    // A failed load leaves `client` unset, so the next `connect` asks for the package again.
    if (!isInstalled) throw new Error('ERR_MODULE_NOT_FOUND')
    return {
      open: async () => null,
      take: () => Promise.reject(new Error('login of root@10.0.0.7 failed')),
      close: async () => undefined,
    }
  })
  const logged: string[] = []
  // Without a log, `unreachable` would pass the driver's own error to the caller.
  const connecting = () => pools.connect({}, { log: (_level, message) => void logged.push(message) })
  await expect(connecting()).rejects.toThrow("needs the package some-client, which isn't installed")
  isInstalled = true
  // Users read this one, and needn't know where the database is.
  await expect(connecting()).rejects.toThrow(/^The database cannot be reached$/)
  // A single entry, because a failed load is thrown outside the `try` whose errors are logged.
  expect(logged).toEqual([expect.stringContaining('10.0.0.7')])
})
