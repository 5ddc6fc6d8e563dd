// Tells an application which files this app has, and what the runtime's own texts are in Italian.

import { addTranslations } from '../runtime'
import type { Application } from '../runtime'
import { resMap } from './resMap'

const MANDATORY = 'x9jFFm+uQdjw1bQ2fNRh0A=='

export function describeApplication(application: Application): void {
  application.resMap = resMap
  addTranslations(application, { it: { [MANDATORY]: '@prop non può essere vuoto' } })
}
