// Keeps the walks that somebody records on the development page. `npm test` makes all of them again.

import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises'
import type { IncomingMessage } from 'node:http'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import type { Walk } from '../../client/preview/recorder/walk'
import type { Address } from '../../host/addresses'

export const WALKS = 'test/recorded'

export async function readWalks(): Promise<Walk[]> {
  const names = await readdir(WALKS).catch(() => [])
  const files = names.filter((name) => name.endsWith('.json')).toSorted()
  return Promise.all(files.map(async (name) => JSON.parse(await readFile(join(WALKS, name), 'utf8')) as Walk))
}

/** `GET` gives all walks, and `POST` keeps one more. */
export const walks: Address = {
  path: '/dev/walks',
  methods: ['GET', 'POST'],
  async answer({ request, response }) {
    if (request.method === 'POST') await keep(request)
    response.writeHead(200, { 'content-type': 'application/json', 'cache-control': 'no-store' })
    response.end(JSON.stringify(await readWalks()))
  },
}

/** Files may have names of 255 characters. */
const LONGEST_NAME = 200

/** One with the same description is replaced. */
async function keep(request: IncomingMessage): Promise<void> {
  const walk = JSON.parse(await text(request)) as Walk
  const name = walk.description
    .normalize('NFD')
    .replace(/[^A-Za-z0-9]+/g, '-')
    .toLowerCase()
    .slice(0, LONGEST_NAME)
  await mkdir(WALKS, { recursive: true })
  // The formatter wants the points of a drag on a line each.
  const lines = JSON.stringify(walk, null, 2).replace(
    /\[\s+(-?\d+),\s+(-?\d+),\s+(\d+)\s+\]/g,
    '[$1, $2, $3]',
  )
  await writeFile(join(WALKS, `${name || 'walk'}.json`), `${lines}\n`)
}
