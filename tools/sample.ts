// `npm run sample`: serves the sample app, which shows what the runtime does.

import { SAMPLE_APP } from '../test/support/sampleApp'
import { buildAll } from './build'
import { serve } from './serve'

const folder = 'dist/sample'

await serve({ folder, build: ({ shellOrigins }) => buildAll({ folder, app: SAMPLE_APP, shellOrigins }) })
