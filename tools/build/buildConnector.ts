// Bundles the cloud connector into one file, which needs nothing but Node.js on the machine where it is to run.

import { build } from 'esbuild'
import { existsSync } from 'node:fs'
import { optionalDependencies } from '../../package.json'
import { servedApp } from '../servedApp'
import { timeZones } from './timeZones'

export async function buildConnector(file: string, app?: string): Promise<void> {
  // Whoever uses one of them installs it beside the connector.
  const missing = Object.keys(optionalDependencies).filter((name) => !existsSync(`node_modules/${name}`))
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
    plugins: [timeZones((await servedApp(app)).timeZone)],
    external: ['pg-native', ...missing],
    // Some packages ask for their parts in the older way.
    banner: {
      js: "import { createRequire as requireFrom } from 'node:module'; const require = requireFrom(import.meta.url);",
    },
  })
}
