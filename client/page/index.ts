// The page whose application side runs on the server.

import { connect } from '../session/socket'
import { createClient } from './createClient'

createClient({ offline: false, connect }).createApp()
