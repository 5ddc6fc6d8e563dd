// The time bands in the user's language.

import { FasciaOraria, FasciaOrariaLingua } from '../../DBVyk/shopTables'
import { languageView } from '../languageView'

export class VFasceOrarie extends languageView('VFasceOrarie', {
  master: FasciaOraria,
  texts: FasciaOrariaLingua,
  by: 'IDFasciaOraria',
  show: ['Descrizione'],
  memory: { Edit: { type: 'b' } },
}) {}
