// What visitors may do with accounts. People change their own profiles. Staff doesn't work on phones.

import { cloudPart } from '../../../runtime'
import type { CloudPart } from '../../../runtime'
import { vlRuolo } from '../../valueLists/app'
import { Dispositivo } from './dispositivo'
import { Esercente } from './esercente'
import { GestoreApp } from './gestoreApp'
import { withLoginOf } from './profileLogin.cloud'
import { SubAgente } from './subAgente'

/**
 * The words beside the columns name whose key a row has to carry: a merchant loads and updates the
 * Esercente row whose Codice is his own. An update may change just the listed columns, so a new
 * editable field has to be added there. In the first entry, load and update come after the spread
 * and therefore win over members of the same name in it.
 */
export const accountRights: readonly CloudPart[] = [
  cloudPart(Esercente, {
    ...withLoginOf(vlRuolo.Esercente),
    load: { Codice: 'merchant' },
    update: {
      rows: { Codice: 'merchant' },
      columns: [
        'Nome',
        'Cognome',
        'Telefono',
        'Indirizzo',
        'Cap',
        'Citta',
        'PV',
        'CodiceFiscale',
        'IDLingua',
      ],
    },
  }),
  cloudPart(GestoreApp, withLoginOf(vlRuolo.GestoreApp)),
  cloudPart(SubAgente, withLoginOf(vlRuolo.SubAgente)),
  cloudPart(Dispositivo, { load: { IDUtente: 'user' }, delete: { IDUtente: 'user' } }),
]
