// The script of the development page.

import './preview.css'
import { addModes, toolBox } from './editing/modes'
import { colours } from './panel/colours'
import { requests } from './panel/requests'
import { SourceLine } from './panel/sourceLine'
import { Preview } from './preview'
import { RecorderTool } from './recorder/tool'
import { Tickets } from './tickets/tool'

const preview = new Preview()
// Whoever has opened this window, and tests, reach it under this name.
Object.assign(window, { Preview: preview })
const line = new SourceLine()
preview.open([line, toolBox, colours, requests, new RecorderTool(), new Tickets()])
addModes(preview, line)
