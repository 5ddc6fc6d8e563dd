// The collections of a tenant that are more than its children.

import { field, innerJoin, op, table } from '../../database/query'
import type { QueryObject } from '../../database/query'
import { AppTesto } from '../DBVyk/tenantTables'
import { allColumns, columns, inUserLanguage, ofParent } from './queries'

export function testoInLingua(): QueryObject {
  return {
    dm: 'DBVyk',
    type: 's',
    select: allColumns(AppTesto),
    from: [table('AppTesto')],
    where: [ofParent('IDApp'), inUserLanguage()],
  }
}

/** Rewards that customers can choose, with their texts. */
export function premiInLingua(): QueryObject {
  return {
    dm: 'DBVyk',
    type: 's',
    select: [
      field('Codice', 'P'),
      field('Descrizione', 'L'),
      ...columns('P', 'Immagine', 'Punti', 'DataDa', 'DataA', 'IDApp'),
      field('IDLingua', 'L'),
    ],
    from: [
      table('Premio', 'P'),
      innerJoin(table('PremioLingua', 'L'), op('=', field('Codice', 'P'), field('IDPremio', 'L'))),
    ],
    where: [inUserLanguage('L'), ofParent('IDApp', 'P')],
  }
}
