// The stand-in for the chart service: the script that its pages load.

import { pageScript } from '../pageScript'
import { StandIn } from '../standIn'
import type { ServiceResponse } from '../standIn'

export function chartService(): StandIn {
  let script: Promise<ServiceResponse> | undefined
  return new StandIn(({ path }) => {
    if (path !== '/page/loader.js') return { status: 404 }
    script ??= pageScript(new URL('page.ts', import.meta.url))
    return script
  })
}
