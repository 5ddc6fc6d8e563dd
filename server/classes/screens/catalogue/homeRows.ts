// What the home screen shows: the kinds of shops, some shops, and banners. Phones load it for the screen, and the cloud for
// the first look of the page.

import type { Collection, Session } from '../../../runtime'
import { shopsAround } from '../../session/place'
import { VBanner } from '../../ZOVIR/promotions/banner'
import { loadInCorso } from '../../ZOVIR/promotions/inCorso'
import type { VCategoriaNegozio } from '../../ZOVIR/shops/categoriaNegozio'
import { Negozio } from '../../ZOVIR/shops/negozio'
import { Appl } from '../../ZOVIR/tenants/appl'

export function loadCategorie(app: Session, language: string): Promise<Collection<VCategoriaNegozio>> {
  return Appl.getCollCatNeg(app, app.appAttiva!.Codice!, language)
}

export function loadVetrina(app: Session): Promise<Collection<Negozio>> {
  const { Codice: IDApp, MdlAgenzia } = app.appAttiva!
  if (MdlAgenzia) return shopsAround(app)
  return Negozio.loadCollection(app, { IDApp, Attivo: true, Evidenza: true }, { orderBy: 'Nome' })
}

/** Nothing when the town shows no banners, or the user has closed them. */
export async function loadBanner(app: Session): Promise<Collection<VBanner> | undefined> {
  return app.appAttiva?.MdlBanner && !app.closeBanner
    ? loadInCorso(app, VBanner, { Attiva: true })
    : undefined
}
