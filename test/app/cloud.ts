// The sample app on the cloud.

import { registerCloud } from '../../app/cloud'
import { registerDBVyk } from '../../app/tables/dbVyk'
import { registerCloudParts } from '../../runtime'
import type { Application } from '../../runtime'
import { keepCopies, registerDatabase } from '../../runtime/cloud'
import { register as registerApp } from './app'
import { banco } from './banco.cloud'
import { bottega } from './bottega.cloud'
import { comanda, riga } from '../support/comanda.cloud'
import { diario } from './diario'
import { magazzino } from './magazzino'
import { servizi } from './servizi.cloud'
import { genere, insegna } from './tascabili.cloud'
import { telefono } from './telefono.cloud'

export function register(application: Application): void {
  registerApp(application)
  registerDBVyk(application)
  registerCloud(application)
  // Its first screen is another one.
  application.firstLook = null
  registerDatabase(application, 'Postgres', magazzino, (database) =>
    database.setRemoteConnector('magazzino/scorte'),
  )
  registerDatabase(application, 'Postgres', diario)
  registerCloudParts(application, [banco, bottega, comanda, genere, insegna, riga, servizi, telefono])
  keepCopies(application, ({ user }) => user)
}
