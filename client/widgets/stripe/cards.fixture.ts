// A renderer with the widgets for cards, for their tests.

import { startClient as startBaseClient } from '../base/widgets.fixture'
import type { Fixture } from '../base/widgets.fixture'
import { installCards } from './install'

export function startClient(...given: Parameters<typeof startBaseClient>): Fixture {
  const fixture = startBaseClient(...given)
  installCards(fixture.client)
  return fixture
}
