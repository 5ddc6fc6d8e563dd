// The page with the whole app: the renderer and the application side. The native shell opens it for an installed app.
// The address then has the app's version as its whole query.

import { startOffline } from './startOffline'

/** Whoever shows this page in one of his own may say before the start where the app's scripts are. */
const { Client: settings } = window as { Client?: Parameters<typeof startOffline>[0] }

await startOffline(settings)
