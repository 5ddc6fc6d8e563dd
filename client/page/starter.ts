// Starts the app from the end of such a page.

import { loadScripts } from '../../common/lostScripts'
import { addScript } from './appScripts'

loadScripts(addScript).catch(reportError)
