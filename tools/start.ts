// `npm start`

import { fork } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import type { Wanted } from './build/buildForServer'
import { serve } from './serve'

const BUILDER = fileURLToPath(new URL('build/buildForServer.ts', import.meta.url))

await serve({ folder: 'dist', build: buildApart })

/** In this process, the memory that building takes would stay taken for as long as the server runs. */
async function buildApart({ shellOrigins, launcherId, dataFolder }: Wanted): Promise<void> {
  const wanted: Wanted = { shellOrigins, launcherId, dataFolder }
  const builder = fork(BUILDER, [JSON.stringify(wanted)])
  const code = await new Promise((ended, failed) => builder.once('exit', ended).once('error', failed))
  if (code !== 0) throw new Error('It could not be built')
}
