// What the data classes do on the cloud, each once. A phone gets nothing of a class that isn't here.

import type { CloudPart } from '../../runtime'
import { accountParts } from './accounts/rights.cloud'
import { catalogueParts } from './catalogue/rights.cloud'
import { orderParts } from './orders/rights.cloud'
import { promotionParts } from './promotions/rights.cloud'
import { shopParts } from './shops/rights.cloud'
import { tenantParts } from './tenants/rights.cloud'

export const cloudParts: readonly CloudPart[] = [
  ...accountParts,
  ...catalogueParts,
  ...orderParts,
  ...promotionParts,
  ...shopParts,
  ...tenantParts,
]
