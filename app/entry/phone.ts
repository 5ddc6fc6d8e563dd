// The first script that the phone's page loads. The app's own scripts follow.

import { PhoneApplication } from '../../runtime/entry/phone'
import { describeApplication } from '../describeApplication'

// Scripts from a development server aren't bundled with this one. They find their base classes here.
export { Session } from '../../runtime/session/session'
export * from '../../runtime/view/design'

export function createApplication(): PhoneApplication {
  return new PhoneApplication(describeApplication)
}
