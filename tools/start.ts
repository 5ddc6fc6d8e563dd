// `npm start` serves the app. `npm start -- FOLDER` serves the one in that folder.

import { fork } from 'node:child_process'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Part, Wanted } from './build/buildForServer'
import { laterParts } from './build/laterParts'
import { serve } from './serve'
import { buildFolder, dataFolder, DEFAULT_APP } from './servedApp'

const BUILDER = fileURLToPath(new URL('build/buildForServer.ts', import.meta.url))

const app = process.argv[2] ?? DEFAULT_APP
const folder = buildFolder(app)
process.env.DATA_DIR ||= dataFolder(app)

await serve({
  app,
  folder,
  hasLauncher: true,
  async build({ databaseUrl, shellOrigins, launcherId, dataFolder }) {
    const build = (part: Part): Promise<void> =>
      buildApart(part, { app, shellOrigins, launcherId, dataFolder })
    if (!databaseUrl) {
      await build('app')
      return [laterParts(join(folder, 'public'), build)]
    }
    // A town's server has other things to do in the evening.
    await build('all')
    return []
  },
})

/** In this process, the memory that building takes would stay taken for as long as the server runs. */
async function buildApart(part: Part, wanted: Wanted): Promise<void> {
  const builder = fork(BUILDER, [part, JSON.stringify(wanted)])
  const code = await new Promise((ended, failed) => builder.once('exit', ended).once('error', failed))
  if (code !== 0) throw new Error('It could not be built')
}
