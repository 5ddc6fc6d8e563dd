// What visitors may read of news, offers and rewards. Coupons and campaigns can't be loaded here: a coupon's code is
// worth money, and campaigns that haven't been sent yet are secret.

import { cloudPart } from '../../../runtime'
import type { CloudPart } from '../../../runtime'
import { VBanner } from './banner'
import { VNews } from './news'
import { VOfferta } from './offerta'
import { VPremio } from './premio'

export const promotionRights: readonly CloudPart[] = [
  cloudPart(VBanner, { load: 'everybody' }),
  cloudPart(VNews, { load: 'everybody' }),
  cloudPart(VOfferta, { load: 'everybody' }),
  cloudPart(VPremio, { load: 'everybody' }),
]
