// The sample app on the cloud.

import type { Application } from '../../server/application'
import { register as registerApp } from './app'
import { bottega } from './bottega.cloud'

export function register(application: Application): void {
  registerApp(application)
  application.cloudParts = new Map([bottega].map((part) => [part.className, part]))
}
