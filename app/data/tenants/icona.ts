// The icons from which categories can choose.

import { joinIfThere, source } from '../../../runtime'
import type { QueryToken } from '../../../runtime'
import * as tables from '../../tables/tenantTables'
import { dataClass } from '../base/dataClass'
import type { Joined } from '../base/languageView'
import { MARK } from '../base/mark'

export class Icona extends dataClass(tables.Icona, { memory: MARK }) {}

/** A column for views of records with an icon: the name of the icon's picture. */
export const ICON_FIELDS = { Filename: { type: 'vc' } } as const

export function withIcon({ IDIcona }: { readonly IDIcona: QueryToken }): Joined {
  const icon = source(tables.Icona, 'I')
  return { select: [icon.Filename], from: [joinIfThere(icon, icon.Codice, IDIcona)] }
}
