// Servers that all test files of a run share. Each starts when the first test asks for it.

import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { TestProject } from 'vitest/node'
import { startH2 } from './otherDatabases/h2Server'
import { startMariadb } from './otherDatabases/mariadbServer'
import { startProgram } from './program'

export interface SharedServer {
  readonly url: string
  stop(): Promise<void>
}

const STARTS = { mariadb: startMariadb, h2: startH2, grammars: startGrammars } satisfies Record<
  string,
  () => Promise<SharedServer>
>

async function startGrammars(): Promise<SharedServer> {
  const program = startProgram('node', ['--import', 'tsx', 'test/support/otherDatabases/grammarServer.ts'])
  const port = await program.says(/port (\d+)/)
  return { url: `http://127.0.0.1:${port}`, stop: () => program.stop() }
}

export type ServerName = keyof typeof STARTS

export default async function setup(project: TestProject): Promise<() => Promise<void>> {
  const running = new Map<ServerName, Promise<SharedServer>>()
  // Only the tests end their connections. A busy process would end one that has just brought a request.
  const door = createServer({ keepAliveTimeout: 0 }, (request, response) => {
    const name = request.url!.slice(1) as ServerName
    const server = running.get(name) ?? STARTS[name]()
    running.set(name, server)
    server.then(
      ({ url }) => response.end(url),
      (error: unknown) => response.writeHead(500).end(String(error)),
    )
  }).listen(0, '127.0.0.1')
  await once(door, 'listening')
  project.provide('servers', `http://127.0.0.1:${(door.address() as AddressInfo).port}`)
  return async () => {
    door.close()
    for (const server of await Promise.allSettled(running.values()))
      if (server.status === 'fulfilled') await server.value.stop()
  }
}

declare module 'vitest' {
  export interface ProvidedContext {
    servers: string
  }
}
