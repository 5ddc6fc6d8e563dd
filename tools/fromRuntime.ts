// Says what an app takes from the doors of the runtime, so that whoever starts it reads only of services that it can use.

import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'

const IMPORT = /import \{([^}]*)\} from '[./]*\/runtime(?:\/cloud)?'/g

/** `app`: its folder. */
export async function fromRuntime(app: string): Promise<ReadonlySet<string>> {
  const files = await readdir(app, { recursive: true })
  const sources = files.filter((file) => file.endsWith('.ts') && !file.endsWith('.test.ts'))
  const texts = await Promise.all(sources.map((file) => readFile(join(app, file), 'utf8')))
  return new Set(
    texts.flatMap((text) => [...text.matchAll(IMPORT)].flatMap(([, names]) => names!.match(/\w+/g) ?? [])),
  )
}
