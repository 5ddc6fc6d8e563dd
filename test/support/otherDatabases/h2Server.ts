// H2, a database in Java that can behave like others. It speaks PostgreSQL's protocol.

import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import pg from 'pg'
import type { SharedServer } from '../globalServers'
import { startServer } from '../program'

const PACKAGE = '/usr/share/java/h2.jar'
/** It starts faster so, and needs little. */
const MACHINE = ['-Xmx512m', '-XX:+UseSerialGC', '-XX:TieredStopAtLevel=1', '-Duser.timezone=UTC']

/**
 * `startServer` supplies the port and asks the check below whether the server is ready.
 */
export async function startH2(): Promise<SharedServer> {
  const folder = await mkdtemp(join(tmpdir(), 'h2-'))
  const options = [
    ...MACHINE,
    '-cp',
    PACKAGE,
    'org.h2.tools.Server',
    '-pg',
    '-baseDir',
    folder,
    '-ifNotExists',
  ]
  const { port, program } = await startServer(
    'java',
    (free) => [...options, '-pgPort', String(free)],
    async (free) => {
      // Each attempt needs a new client, since one from `pg` can connect only once. A refused
      // connection gives false instead of an error.
      const client = new pg.Client(addressOf(free))
      return client.connect().then(
        () => client.end().then(() => true),
        () => false,
      )
    },
  )
  return {
    url: addressOf(port),
    async stop() {
      await program.stop('SIGKILL')
      await rm(folder, { recursive: true })
    },
  }
}

/**
 * The database `start` serves the check above. `createH2Database` takes only host, port, user and
 * password from this address and names a database in memory itself.
 */
const addressOf = (port: number): string => `postgres://sa:sa@127.0.0.1:${port}/start`
