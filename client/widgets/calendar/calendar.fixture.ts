// A renderer with a calendar among the base widgets, for its tests.

import { startClient as startBaseClient } from '../base/widgets.fixture'
import type { Fixture } from '../base/widgets.fixture'
import { installCalendar } from './install'

export function startClient(...given: Parameters<typeof startBaseClient>): Fixture {
  const fixture = startBaseClient(...given)
  installCalendar(fixture.client)
  return fixture
}
