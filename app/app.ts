// The app: its data, its screens, and the session that shows them. Phone and cloud both register it.

import type { Application } from '../runtime'
import { describeApplication } from './describeApplication'
import { registerScreens } from './screens/screens'
import { MobileSession } from './session/mobileSession'
import { registerDataClasses } from './data/register'

export function register(application: Application): void {
  describeApplication(application)
  registerDataClasses(application)
  application.classes.register('Session', MobileSession)
  registerScreens(application)
}
