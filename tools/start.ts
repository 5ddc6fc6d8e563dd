// `npm start`

import { buildAll } from './build'
import { serve } from './serve'

await serve({
  folder: 'dist',
  build: ({ shellOrigins, launcherId }) => buildAll({ shellOrigins, launcherId, compressed: true }),
})
