// `npm run sample`: serves the sample app, which shows what the runtime does.

import { findProgram } from '../common/programs'
import { startRedis } from '../test/support/redis'
import { SAMPLE_APP } from '../test/support/sampleApp'
import { buildAll } from './build/build'
import { serve } from './serve'
import { dataFolder } from './servedApp'
import { googleSettings, GoogleService, SAMPLE_ACCOUNT } from './standIns/google'

const app = SAMPLE_APP
const folder = 'dist/sample'
// An empty setting is replaced, too. This and the Google settings must be in the environment
// before `serve` reads it.
process.env.DATA_DIR ||= dataFolder(app)

Object.assign(process.env, googleSettings(await new GoogleService(SAMPLE_ACCOUNT).start()))
const redis = findProgram('redis-server') ? await startRedis() : undefined
// `serve` ends the process itself and never returns, so code after it wouldn't run. Stopping Redis
// therefore hangs on the exit event, and a failure there is ignored.
process.once('exit', () => {
  redis?.stop().catch(() => undefined)
})

await serve({
  app,
  folder,
  build: ({ shellOrigins }) => buildAll({ folder, app, shellOrigins }),
  onStart() {
    if (!redis)
      console.log('"Parla alla cucina" needs the program redis-server, which is not on this machine')
    console.log('Something goes wrong? Tap on the version at the top')
  },
})
