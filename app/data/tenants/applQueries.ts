// Queries for collections of a tenant that need more than its key.

import type { QueryObject } from '../../../runtime'
import { VPremio } from '../promotions/premio'
import { narrowed, ofParent } from '../base/queries'

/** Rewards that customers can choose, with their texts. */
export function translatedRewards(): QueryObject {
  const { master, query } = VPremio.viewQuery()
  return narrowed(query, { where: [ofParent(master.IDApp)] })
}
