// The cloud's side of a call to outside services, with what it logs.

import { readServiceSettings } from '../../common/serviceSettings'
import type { ServiceSettings } from '../../common/serviceSettings'
import type { Cloud } from '../../server/connectors/request'

export interface TestCloud extends Cloud {
  services: ServiceSettings
  /** Each entry as text. */
  logged: string[]
}

export function testCloud(services: Partial<ServiceSettings>): TestCloud {
  const logged: string[] = []
  return {
    services: { ...readServiceSettings({}), ...services },
    logged,
    log: (...entry) => logged.push(JSON.stringify(entry)),
  }
}
