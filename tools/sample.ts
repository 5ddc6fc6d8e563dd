// `npm run sample`: serves the sample app, which shows what the runtime does.

import { SAMPLE_APP } from '../test/support/sampleApp'
import { buildAll } from './build/build'
import { serve } from './serve'

const folder = 'dist/sample'
/** Whoever tries this app is a tester. */
const password = (process.env.DEV_OPTIONS_PASSWORD ||= 'apriti')

await serve({
  folder,
  build: ({ shellOrigins }) => buildAll({ folder, app: SAMPLE_APP, shellOrigins }),
  onStart() {
    console.log(
      `Something goes wrong? Tap seven times on the version at the top. The password is ${password}`,
    )
  },
})
