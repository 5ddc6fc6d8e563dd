// A renderer with the widgets for cards, which loads them as the app's page does.

import { startClient as startBaseClient } from '../base/widgets.fixture'
import type { Fixture } from '../base/widgets.fixture'
import { installLater } from '../later'

export function startClient(...given: Parameters<typeof startBaseClient>): Fixture {
  const fixture = startBaseClient(...given)
  installLater(fixture.client)
  return fixture
}
