// A renderer with the base widgets in a page of its own, for their tests.

import { startClient as startPlainClient } from '../../client.fixture'
import type { Fixture } from '../../client.fixture'
import { installBaseWidgets } from './widgets'

export type { Fixture }
export { Container } from './container'
export { Dialog } from './dialog'
export { Input } from './input'

export function startClient(...given: Parameters<typeof startPlainClient>): Fixture {
  const fixture = startPlainClient(...given)
  fixture.client.root.id = 'app-ui'
  installBaseWidgets(fixture.client)
  return fixture
}
