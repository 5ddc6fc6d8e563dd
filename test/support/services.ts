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

/** Nothing that a test does leaves this machine: where no stand-in answers, nobody does. */
export const NOTHING_OUTSIDE = Object.fromEntries(
  ['STRIPE_URL', 'SENDGRID_URL', 'TWILIO_URL', 'TOOKAN_URL', 'APN_URL', 'FCM_URL', 'TRANSLATE_URL'].map(
    (name) => [name, 'http://127.0.0.1:9'],
  ),
)
