// Passes records of use on to the owner's statistics server. Phones send them here, because the key is for the cloud alone.

import { askService, servicesOf } from './request'
import type { Cloud, ServiceAnswer } from './request'

const TIME_LIMIT = 20_000

/** Status 0: nobody knows whether the server has them. */
export function sendUsage(cloud: Cloud, records: object): Promise<Pick<ServiceAnswer, 'status' | 'text'>> {
  const { analyticsUrl, analyticsApp, analyticsKey } = servicesOf(cloud)
  const query = new URLSearchParams({ mode: 'rest', cmd: 'analyticsSend', autk: analyticsKey })
  const address = `${analyticsUrl}/${encodeURIComponent(analyticsApp || 'AnalyticsServer')}?${query.toString()}`
  return askService(cloud, 'Analytics', address, {
    method: 'POST',
    headers: { 'content-type': 'text/plain' },
    body: JSON.stringify(records),
    limit: TIME_LIMIT,
    isUnique: true,
  })
}
