// The app: its data, its screens, and the session that shows them. Phone and cloud both register it.

import type { Application } from '../runtime'
import { registerScreens } from './screens/screens'
import { MobileSession } from './session/mobileSession'
import { registerDataClasses } from './data/register'

export function register(application: Application): void {
  // This app stores no rows on phones. Preparing its tables would load an SQL engine before the first screen.
  if (application.isOffline()) application.databaseList = []
  registerDataClasses(application)
  application.classes.register('Session', MobileSession)
  registerScreens(application)
}
