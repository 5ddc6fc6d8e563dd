// `npm start`

import { publisherKey } from './phone/appPackage'
import { buildAll } from './build'
import { serve } from './serve'

await serve({
  folder: 'dist',
  build: async ({ shellOrigins, launcherId, dataFolder }) =>
    buildAll({
      shellOrigins,
      launcher: { id: launcherId, key: await publisherKey(dataFolder) },
      compressed: true,
    }),
})
