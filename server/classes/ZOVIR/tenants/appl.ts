// A tenant: the app of one town or brand, with its contacts, its keys for outside services and the switches of its
// modules. The phone loads its own at the start and keeps it as the session's active app.

import { App } from '../../DBVyk/tenantTables'
import { premiInLingua, testoInLingua } from './applQueries'
import { dataClass } from '../dataClass'

export class Appl extends dataClass(App, {
  collections: {
    /** The app's texts in the user's language. */
    collTesto: { of: 'ZOVIR.AppTesto', keys: { IDApp: 'Codice' }, query: testoInLingua },
    /** Those in all languages. */
    collDelTesto: { of: 'ZOVIR.AppTesto', keys: { IDApp: 'Codice' } },
    collPremi: { of: 'ZOVIR.VPremio', query: premiInLingua },
    collZonaConsegna: { of: 'ZOVIR.ZoneConsegnaApp', keys: { IDApp: 'Codice' } },
  },
  relations: [{ name: 'Fk_App_Lingua', class: 'ZOVIR.Lingua', keys: { IDLinguaDefault: 'Codice' } }],
}) {}
