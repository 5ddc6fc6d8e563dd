// A renderer whose application side runs on a server.

import { startClient } from '../client.fixture'
import type { Fixture } from '../client.fixture'
import { connect } from './socket'

export function startOnline(): Fixture {
  return startClient({ connect })
}
