// A renderer with the mobile widgets in a page of its own, for their tests.

import { startClient as startPlainClient } from '../../client.fixture'
import type { Fixture } from '../../client.fixture'
import { installBaseWidgets } from '../base/widgets'
import { installMobileWidgets } from './install'

export { deviceQuestions } from '../base/shellEmulator/questions'

export function startClient(...[options, device]: Parameters<typeof startPlainClient>): Fixture {
  const fixture = startPlainClient(
    { widgetSets: [installBaseWidgets, installMobileWidgets], ...options },
    device,
  )
  fixture.client.root.id = 'app-ui'
  return fixture
}
