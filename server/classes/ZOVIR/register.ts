// The app's data classes. The phone and the cloud run the same ones.

import type { Application } from '../../application'
import { registerDocuments } from '../../do/documentClass'
import { Agenzia } from './agenzia'
import { Appl } from './appl'
import { Negozio } from './negozio'

export function registerDataClasses(application: Application): void {
  registerDocuments(application, [Agenzia, Appl, Negozio])
}
