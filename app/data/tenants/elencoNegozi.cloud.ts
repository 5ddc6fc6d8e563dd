// The shops of a list, each with everything that the list shows of it.

import { asRecord } from '../../../common/values'
import { Collection } from '../../../runtime'
import type { Session } from '../../../runtime'
import { readCount, readKey, readText } from '../../library/sent'
import { pageOf } from '../base/queries'
import { Negozio } from '../shops/negozio'
import { statesOfShops } from '../shops/shopStates.cloud'
import { inCircle } from '../shops/nearby.cloud'
import { loadShops, searchShops } from './shopSearch.cloud'

/** `filtro`: a `ShopFilter`, as a phone has sent it. */
export async function elencoNegozi(session: Session, filtro: unknown): Promise<Collection<Negozio>> {
  const negozi = await findShops(session, asRecord(filtro))
  // The states are asked for once for all shops found, after the page has been cut. The map must
  // have an entry for each of these shops, or the loop below throws.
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
  // Without `maxResults` there is no limit, and without `numOffset` the list starts at the first
  // shop.
  const [most, offset] = [readCount(filtro.maxResults), readCount(filtro.numOffset) ?? 0]
  const found = {
    IDApp: session.appAttiva?.Codice ?? '',
    IDCategoria: filtro.IDCategoria ? readKey(filtro.IDCategoria) : undefined,
    nome: readText(filtro.nome),
    testo: readText(filtro.testo),
  }
  // This way asks neither for products nor for a title of the category, so it also lists shops
  // that sell nothing.
  if (!found.testo && !filtro.cerchio) return loadShops(session, found, pageOf(most, offset))
  const search = { ...found, IDLingua: session.utente?.IDLinguaApp ?? '', vende: !filtro.cerchio }
  if (!filtro.cerchio) return searchShops(session, search, pageOf(most, offset))
  // The circle is applied in memory, so the search must bring all shops. A page cut earlier would
  // lose some that lie inside.
  const near = [...inCircle(session, await searchShops(session, search), filtro.cerchio)]
  const page = new Collection<Negozio>(session, Negozio)
  for (const negozio of near.slice(offset, offset + (most ?? near.length))) page.add(negozio)
  return page
}
