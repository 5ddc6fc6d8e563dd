// A renderer with a map among the base widgets, for its tests.

import { startClient as startBaseClient } from '../base/widgets.fixture'
import type { Fixture } from '../base/widgets.fixture'
import { installMaps } from './install'

export function startClient(...given: Parameters<typeof startBaseClient>): Fixture {
  const fixture = startBaseClient(...given)
  installMaps(fixture.client)
  return fixture
}
