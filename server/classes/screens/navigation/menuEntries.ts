// What the side menu offers. Each entry opens a screen.

import type { Session } from '../../../runtime'
import type { Appl } from '../../ZOVIR/tenants/appl'

export interface MenuEntry {
  readonly text: string
  readonly icon: string
  /** What it opens needs the cloud. */
  readonly online?: boolean
  /** Everybody sees it without this. */
  readonly isFor?: (user: { readonly ruolo: number | null; readonly app: Appl }) => boolean
  open(session: Session): unknown
}

export const MENU_ENTRIES = {} as const satisfies Readonly<Record<string, MenuEntry>>
