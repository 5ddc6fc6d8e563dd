// A renderer with the mobile widgets, which loads the other sets as the app's page does.

import type { Fixture } from './base/widgets.fixture'
import { startClient as startMobileClient } from './ionic/mobile.fixture'
import { installLater } from './later'

export function startClient(...given: Parameters<typeof startMobileClient>): Fixture {
  const fixture = startMobileClient(...given)
  installLater(fixture.client)
  return fixture
}
