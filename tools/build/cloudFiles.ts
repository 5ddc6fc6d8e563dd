// Files named `*.cloud.ts` are for the cloud alone. One plugin gives it those of the data classes: it replaces the module
// `cloudFiles.ts` by imports of all such files in its folder. The other one keeps them out of what phones load.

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

/** Files named `*.cloud.ts`, the runtime's door for them, and the cloud's end of the channel. */
const FOR_THE_CLOUD = /[./\\]cloud(\.ts)?$|[/\\]channel[/\\]cloud[/\\]/

export const noCloudFiles: Plugin = {
  name: 'no cloud files',
  setup(bundle) {
    bundle.onResolve({ filter: /cloud/ }, ({ path, resolveDir }) => {
      if (!FOR_THE_CLOUD.test(join(resolveDir, path))) return undefined
      return { errors: [{ text: `Phones would load "${path}", which is for the cloud alone` }] }
    })
  },
}
