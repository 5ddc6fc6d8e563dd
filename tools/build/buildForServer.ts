// Builds what `npm start` serves, in a process of its own.

import type { HostSettings } from '../../host/settings'
import { buildAll } from './build'
import { publisherKey } from '../phone/appPackage'

export type Wanted = Pick<HostSettings, 'shellOrigins' | 'launcherId' | 'dataFolder'>

// Nobody waits for it any more.
process.once('disconnect', () => process.exit(1))
const { shellOrigins, launcherId, dataFolder } = JSON.parse(process.argv[2]!) as Wanted
await buildAll({
  shellOrigins,
  launcher: { id: launcherId, key: await publisherKey(dataFolder) },
  compressed: true,
})
process.exit()
