// The script of the development page.

import './preview.css'
import { sourceLine } from './panel/sourceLine'
import { Preview } from './preview'

const preview = new Preview()
// Whoever has opened this window, and tests, reach it under this name.
Object.assign(window, { Preview: preview })
preview.panel.addMode({ name: 'Use', hint: 'The app works as it does for everybody.' })
preview.open([sourceLine])
