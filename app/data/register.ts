// Registers the app's data classes, and gives the compiler their types by name.

import { registerDocuments } from '../../runtime'
import type { Application } from '../../runtime'
import { Allegato } from '../library/allegato'
import { EsitoFx } from '../library/esitoFx'
import { Parametri } from '../library/parametri'
import * as classes from './classes'

/**
 * Each class exported by './classes' gets its registered name as key: `VNews` becomes
 * 'ZOVIR.VNews'.
 */
type ByName = {
  [Name in keyof typeof classes as `ZOVIR.${Name}`]: InstanceType<(typeof classes)[Name]>
}

declare module '../../runtime/documents/documentSchema' {
  interface DocumentClasses extends ByName {}
}

export function registerDataClasses(application: Application): void {
  // Registers every value that './classes' exports, so nothing but data classes may be exported
  // there. The three library classes are registered too, but aren't in `ByName`.
  registerDocuments(application, [...Object.values(classes), Allegato, EsitoFx, Parametri])
}
