// The collections of a tenant that are more than its children.

import { columnsIn, join, source, tableOf } from '../../../runtime'
import type { QueryObject } from '../../../runtime'
import * as promotions from '../../DBVyk/promotionTables'
import { AppTesto } from '../../DBVyk/tenantTables'
import { inUserLanguage, ofParent, select } from '../queries'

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
  const reward = source(promotions.Premio, 'P')
  const text = source(promotions.PremioLingua, 'L')
  return select({
    select: [...columnsIn(reward), text.Descrizione, text.IDLingua],
    from: [tableOf(reward), join(text, text.IDPremio, reward.Codice)],
    where: [inUserLanguage(text), ofParent(reward.IDApp)],
  })
}
