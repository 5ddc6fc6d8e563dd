// The sample app on the cloud.

import { registerCloud } from '../../app/cloud'
import { registerCloudParts } from '../../runtime'
import type { Application } from '../../runtime'
import { register as registerApp } from './app'
import { bottega } from './bottega.cloud'
import { comanda, riga } from './comanda.cloud'
import { servizi } from './servizi.cloud'

export function register(application: Application): void {
  registerApp(application)
  registerCloud(application)
  // Its first screen is another one.
  application.firstLook = null
  registerCloudParts(application, [bottega, comanda, riga, servizi])
}
