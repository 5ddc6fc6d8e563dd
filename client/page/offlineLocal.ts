// The page with the whole app: the renderer and the application side. The native shell opens it for an installed app.
// The address then has the app's version as its whole query.

import { startOffline } from './startOffline'

await startOffline()
