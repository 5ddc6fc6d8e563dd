// Says where in the sources a place of a built script has been written.

import { readFile, realpath, stat } from 'node:fs/promises'
import { SourceMap } from 'node:module'
import type { SourceMapPayload } from 'node:module'
import { dirname, join, relative, resolve, sep } from 'node:path'
import type { Address } from '../../host/addresses'

export interface SourceLine {
  /** Relative to the project. */
  file: string
  line: number
}

/** A line of a stack ends with "https://host/path/script.js:12:34". */
const PLACE = /\/\/[^/]+(\/[^?#\s]+\.js):(\d+):(\d+)\)?$/
/**
 * `GET /dev/line?at=…` with the stack of a design gives the lines of the app that have made it, the innermost first, and the
 * folder of the project. What the runtime does for the app is of no interest.
 *
 * `app`: its folder.
 */
export function sourceLines(app: string, publicFolder: string): Address {
  const sources = resolve(app) + sep
  /** The map of each script, with the time of its last change. */
  const maps = new Map<string, { changed: number; map: SourceMap; folder: string }>()

  async function mapOf(script: string): Promise<{ map: SourceMap; folder: string } | undefined> {
    const path = join(publicFolder, `${script}.map`)
    if (!path.startsWith(publicFolder + sep)) return undefined
    const changed = await stat(path).then(
      ({ mtimeMs }) => mtimeMs,
      () => undefined,
    )
    if (changed === undefined) return undefined
    const known = maps.get(script)
    if (known?.changed === changed) return known
    const map = new SourceMap(JSON.parse(await readFile(path, 'utf8')) as SourceMapPayload)
    const read = { changed, map, folder: dirname(await realpath(path)) }
    maps.set(script, read)
    return read
  }

  async function find(place: string): Promise<SourceLine[]> {
    const [, script, line, column] = PLACE.exec(place.trim()) ?? []
    const found = script && (await mapOf(script))
    if (!found) return []
    const entry = found.map.findEntry(Number(line) - 1, Number(column) - 1)
    if (!('originalSource' in entry)) return []
    const path = resolve(found.folder, entry.originalSource)
    if (!path.startsWith(sources)) return []
    return [{ file: relative('.', path).replaceAll(sep, '/'), line: entry.originalLine + 1 }]
  }

  return {
    path: '/dev/line',
    async answer({ response, query }) {
      const lines = (await Promise.all((query.get('at') ?? '').split('\n').slice(0, 20).map(find))).flat()
      response.writeHead(200, { 'content-type': 'application/json', 'cache-control': 'no-store' })
      response.end(JSON.stringify({ project: resolve('.'), lines }))
    },
  }
}
