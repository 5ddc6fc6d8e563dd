// Runs first in a page that shows nothing before the app runs, and asks for all that it needs. A page with a first look has the
// script of this name in `client/firstLook/`.

import { preload, preloadCookies, scripts } from './appScripts'

preloadCookies()
preload(`${scripts.app} ${scripts.parts}`)
