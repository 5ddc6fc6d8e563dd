// The login of one person in one tenant's app. The profile of its role holds the person's data.

import * as tables from '../../DBVyk/accountTables'
import { dataClass } from '../dataClass'

export class Utente extends dataClass(tables.Utente, {
  memory: {
    /** In which the session reads translated texts. */
    IDLinguaApp: { type: 'vc' },
    /** `Codice` of the session's tenant. */
    IDAppAttiva: { type: 'vc' },
  },
}) {}
