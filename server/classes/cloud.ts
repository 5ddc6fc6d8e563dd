// What the app adds on the cloud: who phones are, what they may do, and the bodies of the operations.

import { registerCloudParts } from '../runtime'
import type { Application } from '../runtime'
import { secretColumns } from './DBVyk/secretColumns'
import { identify } from './session/identity.cloud'
import { cloudParts } from './ZOVIR/cloudParts'
import { riordinaSempre } from './ZOVIR/orders/riordino.cloud'

export function registerCloud(application: Application): void {
  application.identify = identify
  application.secretColumns = secretColumns
  registerCloudParts(application, cloudParts)
  application.housekeeping = riordinaSempre
}
