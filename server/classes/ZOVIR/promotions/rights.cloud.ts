// Who may have what of news, offers and rewards. Coupons leave the cloud only as answers, since a code is worth money.

import { cloudPart } from '../../../runtime'
import type { CloudPart } from '../../../runtime'
import { VBanner } from './banner'
import { vCoupon } from './coupon.cloud'
import { VNews } from './news'
import { VNotifica } from './notifica'
import { VOfferta } from './offerta'
import { VPremio } from './premio'
import { pubblicazioni } from './pubblicazioni.cloud'

export const promotionParts: readonly CloudPart[] = [
  vCoupon,
  ...pubblicazioni,
  cloudPart(VBanner, { load: 'everybody' }),
  cloudPart(VNews, { load: 'everybody' }),
  cloudPart(VOfferta, { load: 'everybody' }),
  cloudPart(VNotifica, { load: 'everybody' }),
  cloudPart(VPremio, { load: 'everybody' }),
]
