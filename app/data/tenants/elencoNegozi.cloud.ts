// The shops of a list, each with everything that the list shows of it.

import { isRecord } from '../../../common/values'
import type { Collection, Session } from '../../../runtime'
import { readKey, readText } from '../../library/sent'
import { Negozio } from '../shops/negozio'
import { statesOfShops } from '../shops/shopStates.cloud'
import { inCircle } from '../shops/nearby.cloud'
import { searchShops } from './shopSearch.cloud'

/** `filtro`: a `ShopFilter`, as a phone has sent it. */
export async function elencoNegozi(session: Session, filtro: unknown): Promise<Collection<Negozio>> {
  const negozi = await findShops(session, isRecord(filtro) ? filtro : {})
  const stati = await statesOfShops(
    session,
    Array.from(negozi, ({ Codice }) => Codice!),
  )
  for (const negozio of negozi)
    for (const [name, value] of Object.entries(stati.get(negozio.Codice!)!)) negozio.assignValue(name, value)
  return negozi
}

async function findShops(
  session: Session,
  filtro: Readonly<Record<string, unknown>>,
): Promise<Collection<Negozio>> {
  const IDApp = session.appAttiva?.Codice ?? ''
  const IDCategoria = filtro.IDCategoria ? readKey(filtro.IDCategoria) : undefined
  const testo = readText(filtro.testo)
  if (!testo && !filtro.cerchio)
    return Negozio.loadCollection(
      session,
      { IDApp, Attivo: true, ...(IDCategoria && { IDCategoria }) },
      { orderBy: 'Nome' },
    )
  const found = await searchShops(session, {
    IDApp,
    IDLingua: session.utente?.IDLinguaApp ?? '',
    testo,
    IDCategoria,
    vende: !filtro.cerchio,
  })
  return filtro.cerchio ? inCircle(session, found, filtro.cerchio) : found
}
