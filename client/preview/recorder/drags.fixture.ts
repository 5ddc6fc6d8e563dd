// A renderer with the mobile widgets, in which a test drags as a replay does.

import { drag } from './drags'

export { startClient } from '../../widgets/ionic/mobile.fixture'

Object.assign(window, { drag })
