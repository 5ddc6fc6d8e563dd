// The cloud's side of calls to outside services, with its log.

import { readServiceSettings } from '../../common/serviceSettings'
import type { ServiceSettings } from '../../common/serviceSettings'
import type { Cloud } from '../../runtime/connectors/request'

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

export const CIPHER_KEY = 'cipher-key-of-the-tests'

/** Settings of a cloud that reaches no outside service unless the test starts a stand-in. */
export const NOTHING_OUTSIDE: Readonly<Record<string, string>> = {
  CIPHER_KEY,
  ...Object.fromEntries(
    ['STRIPE_URL', 'SENDGRID_URL', 'TWILIO_URL', 'TOOKAN_URL', 'APN_URL', 'FCM_URL', 'TRANSLATE_URL'].map(
      (name) => [name, 'http://127.0.0.1:9'],
    ),
  ),
}
