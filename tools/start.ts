// `npm start`

import { buildForServer } from './buildForServer'
import { serve } from './serve'

await serve({ folder: 'dist', build: buildForServer })
