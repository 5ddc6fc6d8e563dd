// Bundles the cloud connector into one file, which needs nothing but Node.js on the machine where it is to run.

import { build } from 'esbuild'
import { timeZones } from './timeZones'

export async function buildConnector(file: string): Promise<void> {
  await build({
    entryPoints: ['connector/main.ts'],
    outfile: file,
    bundle: true,
    platform: 'node',
    format: 'esm',
    target: 'node20',
    minifySyntax: true,
    minifyWhitespace: true,
    logLevel: 'warning',
    plugins: [timeZones],
    external: ['pg-native'],
    // Some packages ask for their parts in the older way.
    banner: {
      js: "import { createRequire as requireFrom } from 'node:module'; const require = requireFrom(import.meta.url);",
    },
  })
}
