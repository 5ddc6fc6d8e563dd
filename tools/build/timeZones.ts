// Gives the phone's page a date library that knows one time zone: that of the app's dates. What it doesn't know of the
// device's own zone, the browser does.

import type { Plugin } from 'esbuild'
import { createRequire } from 'node:module'
import { dirname } from 'node:path'

const NAME = 'moment-timezone'

export const timeZones = (wanted?: string): Plugin => ({
  name: 'time zones',
  setup(bundle) {
    bundle.onResolve({ filter: /^moment-timezone$/ }, () => ({ path: NAME, namespace: NAME }))
    bundle.onLoad({ filter: /.*/, namespace: NAME }, () => {
      const require = createRequire(import.meta.url)
      const { zones } = require(`${NAME}/data/packed/latest.json`) as { zones: string[] }
      const found = zones.filter((zone) => zone.startsWith(`${wanted}|`))
      return {
        contents: `import moment from '${NAME}/${NAME}'
moment.tz.add(${JSON.stringify(found)})
export default moment`,
        resolveDir: dirname(require.resolve(`${NAME}/package.json`)),
      }
    })
  },
})
