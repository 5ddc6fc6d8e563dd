// Builds what `npm start` serves. A process of its own does it: the memory that building takes would stay taken for as long
// as the server runs.

import { fork } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import type { HostSettings } from '../host/settings'
import { buildAll } from './build'
import { publisherKey } from './phone/appPackage'

type Wanted = Pick<HostSettings, 'shellOrigins' | 'launcherId' | 'dataFolder'>

const OWN_FILE = fileURLToPath(import.meta.url)

export async function buildForServer({ shellOrigins, launcherId, dataFolder }: Wanted): Promise<void> {
  const wanted: Wanted = { shellOrigins, launcherId, dataFolder }
  const builder = fork(OWN_FILE, [JSON.stringify(wanted)])
  const code = await new Promise((ended, failed) => builder.once('exit', ended).once('error', failed))
  if (code !== 0) throw new Error('It could not be built')
}

if (process.argv[1] === OWN_FILE) {
  // Nobody waits for it any more.
  process.once('disconnect', () => process.exit(1))
  const { shellOrigins, launcherId, dataFolder } = JSON.parse(process.argv[2]!) as Wanted
  await buildAll({
    shellOrigins,
    launcher: { id: launcherId, key: await publisherKey(dataFolder) },
    compressed: true,
  })
  process.exit()
}
