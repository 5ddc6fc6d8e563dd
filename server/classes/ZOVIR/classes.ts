// The app's data classes. The phone and the cloud run the same ones.

import { registerDocuments } from '../../runtime'
import type { Application } from '../../runtime'
import { Agenzia } from './tenants/agenzia'
import { Appl } from './tenants/appl'
import { Negozio } from './shops/negozio'

const classes = { Agenzia, Appl, Negozio }

type ByName = { [Name in keyof typeof classes as `ZOVIR.${Name}`]: InstanceType<(typeof classes)[Name]> }

declare module '../../do/documentSchema' {
  interface DocumentClasses extends ByName {}
}

export function registerDataClasses(application: Application): void {
  registerDocuments(application, Object.values(classes))
}
