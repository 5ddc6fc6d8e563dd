// The page that holds the whole app: the renderer and, beside it, the application side. The native shell opens it
// for an installed app with the app's version as the whole query.

import { startOffline } from './startOffline'

await startOffline()
