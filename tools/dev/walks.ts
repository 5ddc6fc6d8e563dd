// Keeps the walks that somebody records on the development page, in the app's folder `recorded/`. A test makes them again.

import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises'
import type { IncomingMessage } from 'node:http'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import type { Walk } from '../../client/preview/recorder/walk'
import type { Address } from '../../host/addresses'

const WALKS = 'recorded'

/** `app`: its folder. */
export async function readWalks(app: string): Promise<Walk[]> {
  const folder = join(app, WALKS)
  const names = await readdir(folder).catch(() => [])
  const files = names.filter((name) => name.endsWith('.json')).toSorted()
  return Promise.all(
    files.map(async (name) => JSON.parse(await readFile(join(folder, name), 'utf8')) as Walk),
  )
}

/** `GET` gives all walks of the app, and `POST` keeps one more. */
export function walksOf(app: string): Address {
  return {
    path: '/dev/walks',
    methods: ['GET', 'POST'],
    async answer({ request, response }) {
      if (request.method === 'POST') await keep(join(app, WALKS), request)
      response.writeHead(200, { 'content-type': 'application/json', 'cache-control': 'no-store' })
      response.end(JSON.stringify(await readWalks(app)))
    },
  }
}

/** Files may have names of 255 characters. */
const LONGEST_NAME = 200

/** One with the same description is replaced. */
async function keep(folder: string, request: IncomingMessage): Promise<void> {
  const walk = JSON.parse(await text(request)) as Walk
  const name = walk.description
    .normalize('NFD')
    .replace(/[^A-Za-z0-9]+/g, '-')
    .toLowerCase()
    .slice(0, LONGEST_NAME)
  await mkdir(folder, { recursive: true })
  // The formatter wants the points of a drag on a line each.
  const lines = JSON.stringify(walk, null, 2).replace(
    /\[\s+(-?\d+),\s+(-?\d+),\s+(\d+)\s+\]/g,
    '[$1, $2, $3]',
  )
  await writeFile(join(folder, `${name || 'walk'}.json`), `${lines}\n`)
}
