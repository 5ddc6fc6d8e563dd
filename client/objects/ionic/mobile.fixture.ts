// A renderer with the mobile widgets in a page of its own, for their tests.

import { startClient as startBaseClient } from '../base/widgets.fixture'
import type { Fixture } from '../base/widgets.fixture'
import { installMobileWidgets } from './install'

export function startClient(...given: Parameters<typeof startBaseClient>): Fixture {
  const fixture = startBaseClient(...given)
  installMobileWidgets(fixture.client)
  return fixture
}
