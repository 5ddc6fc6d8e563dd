// What elements and screens need of their session, and that of its application. For the app both are whole: the session
// adds the rest where it declares itself.

import type { ClientCommand } from '../../common/protocol'
import type { LanguageMap } from '../../common/texts'
import type { RoutineOwner } from '../errors/inBackground'
import type { Device } from '../device/device'
import type { Trace } from '../trace/trace'
import type { ElementDescription, OpenOptions } from './description'
import type { ElementChanges } from './elementChanges'
import type { Observer } from './observer'
import type { RemElem } from './remElem'
import type { View } from './view'

export interface Application {
  readonly i18m: LanguageMap
  readonly observer: Observer
  /** The classes of further sets whose widgets some screen has shown. */
  widgets?: Map<string, typeof RemElem>
  /** During development: where the elements with these design ids are written. */
  designPlaces?: Map<string, Error>
  isOffline(): boolean
}

export interface Session extends RoutineOwner {
  readonly application: Application & RoutineOwner['application']
  /** Elements, screens, data maps, timers and device plugins by their ids. */
  readonly eleMap: Map<string, object>
  readonly leftFields: Map<string, RemElem>
  /** Open screens in the order in which they opened. */
  views: View[]
  /** The instances of screens and databases that are shared by name. */
  readonly defaultInstance: Map<string, object>
  readonly elementChanges: ElementChanges
  readonly theme: Record<string, unknown>
  readonly style: Map<string, string>
  readonly device: Device
  readonly dttobj: Trace
  acs: AccessRules | null
  langCode: string | undefined
  generateCounter(): string
  createView(definition: ElementDescription | string, options?: OpenOptions): View
  getDefaultInstance(name: string, options?: OpenOptions): object | undefined
  sendCommands(commands: readonly ClientCommand[], isMethod?: boolean): void
  findStylePropValue(property: string, shortNames?: boolean): string | undefined
}

/** The rule sheets that give and fix properties of screens for the user at hand. */
export interface AccessRules {
  applyRules(view: View): void
  /** Reads the rules again, because the user's language has changed. */
  getRules(): unknown
}
