// The stand-in for the chart service: the script that its pages load.

import { pageScript } from '../pageScript'
import { StandIn } from '../standIn'

export function chartService(): StandIn {
  const script = pageScript(new URL('page.ts', import.meta.url))
  return new StandIn(({ path }) => (path === '/page/loader.js' ? script() : { status: 404 }))
}
