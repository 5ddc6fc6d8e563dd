// The sample app on the cloud.

import { registerCloud } from '../../server/classes/cloud'
import { registerCloudParts } from '../../server/runtime'
import type { Application } from '../../server/runtime'
import { register as registerApp } from './app'
import { bottega } from './bottega.cloud'

export function register(application: Application): void {
  registerApp(application)
  registerCloud(application)
  // Its first screen is another one.
  application.firstLook = null
  registerCloudParts(application, [bottega])
}
