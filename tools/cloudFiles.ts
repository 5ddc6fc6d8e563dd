// Bundles the files of the data classes that only the cloud loads. The plugin replaces the module `cloudFiles.ts` by
// imports of all files named `*.cloud.ts` in its folder.

import type { Plugin } from 'esbuild'
import { readdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'

export const cloudFiles: Plugin = {
  name: 'cloud files',
  setup(bundle) {
    bundle.onLoad({ filter: /[\\/]data[\\/]cloudFiles\.ts$/ }, async ({ path }) => {
      const folder = dirname(path)
      const files = (await readdir(folder, { recursive: true }))
        .filter((file) => file.endsWith('.cloud.ts'))
        .map((file) => join(folder, file))
      const imports = files.map((file, i) => `import * as file${i} from ${JSON.stringify(file)}`)
      const names = files.map((_file, i) => `file${i}`)
      return {
        contents: [...imports, `export const cloudFiles = [${names.join()}]`].join('\n'),
        // While the build watches, it also takes new files.
        watchDirs: [...new Set(files.map(dirname))],
      }
    })
  },
}
