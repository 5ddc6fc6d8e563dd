// An empty MariaDB database for one test.

import { inject } from 'vitest'
import type { ServerName } from '../globalServers'
import { runOnMariadb } from './mariadbServer'
import type { TestDatabase } from '../postgres'

export async function createMariadbDatabase(): Promise<TestDatabase> {
  const url = await sharedServer('mariadb')
  const name = `test_${crypto.randomUUID().replaceAll('-', '')}`
  await runOnMariadb(url, `create database ${name} character set utf8mb4`)
  return {
    url: `${url}${name}`,
    async drop() {
      await runOnMariadb(url, `drop database ${name}`)
    },
  }
}

/** The address of a server that all test files of a run share. */
export async function sharedServer(name: ServerName): Promise<string> {
  const answer = await fetch(`${inject('servers')}/${name}`)
  if (!answer.ok) throw new Error(await answer.text())
  return answer.text()
}
