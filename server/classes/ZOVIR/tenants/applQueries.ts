// The collections of a tenant that are more than its children.

import { columnsIn, source, tableOf } from '../../../runtime'
import type { QueryObject } from '../../../runtime'
import { AppTesto } from '../../DBVyk/tenantTables'
import { VPremio } from '../promotions/premio'
import { inUserLanguage, narrowed, ofParent, select } from '../queries'

export function testoInLingua(): QueryObject {
  const text = source(AppTesto)
  return select({
    select: columnsIn(text),
    from: [tableOf(text)],
    where: [ofParent(text.IDApp), inUserLanguage(text)],
  })
}

/** Rewards that customers can choose, with their texts. */
export function premiInLingua(): QueryObject {
  const { master, query } = VPremio.viewQuery()
  return narrowed(query, { where: [ofParent(master.IDApp)] })
}
