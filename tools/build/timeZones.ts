// Gives the phone's page a date library that knows one time zone: the town's, which the app's dates use. What it doesn't
// know of the device's own zone, the browser does.

import type { Plugin } from 'esbuild'
import { createRequire } from 'node:module'
import { dirname } from 'node:path'
import { TOWN_TIME_ZONE } from '../../app/library/dates'

const NAME = 'moment-timezone'

export const timeZones: Plugin = {
  name: 'time zones',
  setup(bundle) {
    bundle.onResolve({ filter: /^moment-timezone$/ }, () => ({ path: NAME, namespace: NAME }))
    bundle.onLoad({ filter: /.*/, namespace: NAME }, () => {
      const require = createRequire(import.meta.url)
      const { zones } = require(`${NAME}/data/packed/latest.json`) as { zones: string[] }
      const town = zones.find((zone) => zone.startsWith(`${TOWN_TIME_ZONE}|`))
      return {
        contents: `import moment from '${NAME}/${NAME}'
moment.tz.add(${JSON.stringify(town)})
export default moment`,
        resolveDir: dirname(require.resolve(`${NAME}/package.json`)),
      }
    })
  },
}
