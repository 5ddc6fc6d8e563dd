// A renderer with a slider among the base widgets, for its tests.

import { startClient as startBaseClient } from '../base/widgets.fixture'
import type { Fixture } from '../base/widgets.fixture'
import { installSlider } from './install'

export function startClient(...given: Parameters<typeof startBaseClient>): Fixture {
  const fixture = startBaseClient(...given)
  installSlider(fixture.client)
  return fixture
}
