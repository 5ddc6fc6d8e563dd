// Runs first in the page. On a first visit most of the time goes to the network, so the scripts of the app are asked for at
// once. Where the browser has kept them it would read them before it shows anything, so they wait for the first look there.

import { areKept, preload, scripts } from './scripts'

if (!areKept()) preload(`${scripts.app} ${scripts.parts}`)
