// The sample app on the cloud.

import { registerCloud } from '../../app/cloud'
import { registerCloudParts } from '../../runtime'
import { registerDatabase } from '../../runtime/cloud'
import type { Application } from '../../runtime'
import { register as registerApp } from './app'
import { bottega } from './bottega.cloud'
import { comanda, riga } from './comanda.cloud'
import { diario } from './diario'
import { magazzino } from './magazzino'
import { servizi } from './servizi.cloud'

export function register(application: Application): void {
  registerApp(application)
  registerCloud(application)
  // Its first screen is another one.
  application.firstLook = null
  registerDatabase(application, 'Postgres', magazzino, (database) =>
    database.setRemoteConnector('magazzino/scorte'),
  )
  registerDatabase(application, 'Postgres', diario)
  registerCloudParts(application, [bottega, comanda, riga, servizi])
}
