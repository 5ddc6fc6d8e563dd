import { expect, test } from 'vitest'
import { createTestDatabase } from '../../../test/support/postgres'
import { PostgresPools } from './pools'
import { postgresClass } from './postgres'

test('processes share what the server has, and nobody is refused', async () => {
  const server = await createTestDatabase()
  const role = `few${new URL(server.url).pathname.slice(1)}`
  const address = server.url.replace(/\/\/.*@/, `//${role}:few@`)
  const [owner, ...processes] = Array.from({ length: 3 }, () => new PostgresPools())
  const run = (pools: PostgresPools, url: string, statement: string): Promise<unknown> => {
    const database = new (postgresClass(pools))()
    database.setOptions(url)
    return database.executeSQL(statement, true)
  }
  try {
    await run(owner!, server.url, `create role ${role} login password 'few' connection limit 4`)
    for (const pools of processes) await run(pools, address, 'select 1')
    const work = Array.from({ length: 80 }, (_value, i) =>
      run(processes[i % 2]!, address, 'select pg_sleep(0.02)'),
    )
    expect(await Promise.all(work)).toHaveLength(80)
  } finally {
    await Promise.all(processes.map((pools) => pools.end()))
    await run(owner!, server.url, `drop role ${role}`)
    await owner!.end()
    await server.drop()
  }
})
