// The parts of the app that only the cloud has: it recognises phones, checks their rights, and runs the operations.

import { registerCloudParts } from '../runtime'
import type { Application } from '../runtime'
import { register as registerApp } from './app'
import { secretColumns } from './tables/secretColumns'
import { addTranslations } from './describeApplication'
import { firstLook } from './screens/catalogue/homeLook.cloud'
import { confirmIdentity, identify } from './session/identity.cloud'
import { mayHear } from './session/orderNews.cloud'
import { cloudParts } from './data/cloudParts'
import { traduzioni } from './data/orders/avvisi/traduzioni'
import { riordinaSempre } from './data/orders/riordino.cloud'

/** The app on the cloud. */
export function register(application: Application): void {
  registerApp(application)
  registerCloud(application)
}

export function registerCloud(application: Application): void {
  application.identify = identify
  application.confirmIdentity = confirmIdentity
  application.mayHear = mayHear
  application.secretColumns = secretColumns
  registerCloudParts(application, cloudParts)
  addTranslations(application, traduzioni)
  application.housekeeping = riordinaSempre
  application.firstLook = (launcher) => firstLook(application, launcher)
}
