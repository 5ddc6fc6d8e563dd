// A period in which a shop is closed.

import { translatorOf } from '../../../runtime'
import type { Session } from '../../../runtime'
import * as tables from '../../tables/shopTables'
import { formatData, inTown } from '../../library/dates'
import type { DateValue } from '../../library/dates'
import { dataClass } from '../base/dataClass'
import { MARK } from '../base/mark'
import { Negozio } from './negozio'
import { currentClosure } from './opening'
import type { ClosedPeriod } from './opening'

const CHIUSO_FINO_A = {
  t: 'Questo negozio è chiuso attualmente.<br>Potrai ordinare nuovamente dal giorno @data.',
}

export class ChiusuraNegozio extends dataClass(tables.ChiusuraNegozio, { memory: MARK }) {}

/** The closure of the shop on that day. None in a town that has switched closures off. */
export async function closureOn(
  { appAttiva }: Session,
  shop: Negozio,
  day: DateValue = Date.now(),
): Promise<ClosedPeriod | undefined> {
  if (!appAttiva?.MdlChiusura) return undefined
  return currentClosure([...(await shop.collChiusureAttive.load())], day)
}

/** A shop that is closed today takes no orders for later days either. */
export function refusalWhileClosed(session: Session, { DataAl }: ClosedPeriod): string {
  const data = formatData(inTown(DataAl!).add(1, 'day'), 'DD MMMM', session.langCode ?? 'it')
  return translatorOf(session)(CHIUSO_FINO_A, { data })
}

/** The shop, if it takes no orders now. One that no longer exists is only a key, and counts as switched off. */
export async function findClosedShop(session: Session, Codice: string | null): Promise<Negozio | undefined> {
  // The key is enough to find its closures, so a slow network is waited for once.
  const known = new Negozio(session, { Codice })
  const [found, closure] = await Promise.all([
    Negozio.loadByKey(session, { Codice }),
    closureOn(session, known),
  ])
  const shop = found ?? known
  return !shop.Attivo || closure ? shop : undefined
}
