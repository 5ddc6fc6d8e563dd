// Remembers which screens are open, for when the page is loaded again.

import { Document } from '../../runtime'
import type { OpenScreen, Session } from '../../runtime'
import { Ordine } from '../data/orders/ordine'
import { ELSEWHERE } from './firstLookCookies'
import { DAYS, keepState, keptState } from './keptState'

interface KeptScreen {
  readonly name: string
  readonly options: readonly KeptOption[]
}

/** A document is remembered by its key. */
type KeptOption = readonly [name: string, value: unknown, documentClass?: string]

/** Remembers screens from the first one up, until one can't be opened again. */
export function keepScreens(session: Session, open: readonly OpenScreen[]): void {
  const screens: KeptScreen[] = []
  for (const { name, options } of open) {
    const kept = Object.entries(options).map(keepOption)
    if (kept.includes(undefined)) break
    screens.push({ name, options: kept as KeptOption[] })
  }
  keepState(session, 'vykScreens', screens)
  const isElsewhere = screens.length > 1 ? 'true' : ''
  if (isElsewhere || session.cookies[ELSEWHERE]) session.setCookie(ELSEWHERE, isElsewhere, { exdays: DAYS })
}

/** The remembered screens above the first one. None when another person uses the app now. */
export function keptScreens(session: Session): readonly KeptScreen[] {
  const screens = keptState(session, 'vykScreens')
  return Array.isArray(screens) ? (screens.slice(1) as KeptScreen[]) : []
}

export async function reopenScreens(
  session: Session,
  screens: readonly KeptScreen[],
  open: (screen: OpenScreen) => Promise<void> | void,
): Promise<void> {
  // Somebody who continues his work shouldn't be interrupted by an offer.
  if (screens.length > 0) session.bOffertaLetta = true
  try {
    // Together, so that a slow network is waited for once.
    const found = await Promise.allSettled(
      screens.map(({ options }) => Promise.all(options.map((option) => findOption(session, option)))),
    )
    for (const [at, options] of found.entries()) {
      if (options.status === 'rejected') throw options.reason
      await open({ name: screens[at]!.name, options: Object.fromEntries(options.value) })
    }
  } catch (error) {
    session.dttobj.addWarning('', `Not all screens could be opened again: ${String(error)}`)
  }
}

/** Nothing for a value that only exists while its screen is open. */
function keepOption([name, value]: readonly [string, unknown]): KeptOption | undefined {
  if (typeof value === 'function') return undefined
  if (typeof value !== 'object' || value === null) return [name, value]
  const key: unknown = Reflect.get(value, 'Codice')
  return value instanceof Document && key ? [name, key, value.schema.className] : undefined
}

async function findOption(
  session: Session,
  [name, value, documentClass]: KeptOption,
): Promise<readonly [string, unknown]> {
  if (documentClass === undefined) return [name, value]
  const key = value as string
  // Orders leave the cloud only through their own operation.
  const found =
    documentClass === Ordine.schema.className
      ? await Ordine.apri(session, key)
      : await session.application.classes.find(documentClass, Document)?.loadByKey(session, key)
  if (!found) throw new Error(`${documentClass} is gone`)
  return [name, found]
}
