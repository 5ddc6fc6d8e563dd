// The notebook on the cloud.

import { cloudPart, registerCloudParts } from '../../runtime'
import type { Application } from '../../runtime'
import { registerDatabase } from '../../runtime/cloud'
import { Note, notebook, register as registerApp } from './app'

export function register(application: Application): void {
  registerApp(application)
  registerDatabase(application, 'Postgres', notebook)
  registerCloudParts(application, [cloudPart(Note, { load: 'everybody' })])
}
