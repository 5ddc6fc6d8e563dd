// Who may have what of news, offers and rewards. Coupons leave the cloud only as answers, since a code is worth money, and
// campaigns to those who have got their message: the next ones are nobody's business yet.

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
