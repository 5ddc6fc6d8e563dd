// What the home screen shows: the kinds of shops, some shops, and banners. The cloud loads it as a guest's phone would, and
// the page brings it to the phones: see homeLook.cloud.ts.

import { deserializeObject, serializeObject } from '../../../runtime'
import type { Collection, Session } from '../../../runtime'
import { shopsAround } from '../../session/place'
import { VBanner } from '../../data/promotions/banner'
import { loadCurrent } from '../../data/promotions/current'
import type { VCategoriaNegozio } from '../../data/shops/categoriaNegozio'
import { Negozio } from '../../data/shops/negozio'
import { Appl } from '../../data/tenants/appl'

export interface HomeRows {
  readonly categorie: Collection<VCategoriaNegozio>
  readonly negozi: Collection<Negozio>
  /** Nothing when the town shows no banners, or the user has closed them. */
  readonly banner: Collection<VBanner> | undefined
}

/** What a page brings. */
export interface PageRows {
  readonly app: Appl
  readonly home: HomeRows
}

export async function loadHomeRows(session: Session): Promise<HomeRows> {
  const { appAttiva, utente } = session
  const [categorie, negozi, banner] = await Promise.all([
    Appl.getCollCatNeg(session, appAttiva!.Codice!, utente?.IDLinguaApp ?? ''),
    loadStorefront(session),
    loadBanner(session),
  ])
  return { categorie, negozi, banner }
}

export async function loadBanner(session: Session): Promise<Collection<VBanner> | undefined> {
  return session.appAttiva?.MdlBanner && !session.closeBanner
    ? loadCurrent(session, VBanner, { Attiva: true })
    : undefined
}

/** The town and its rows, for `rowsOfPage`. */
export function textOfRows({ appAttiva }: Session, { categorie, negozi, banner }: HomeRows): string {
  return JSON.stringify(serializeObject([appAttiva, categorie, negozi, banner ?? null]))
}

/** What the page has brought, if the cloud has just confirmed that page. */
export function rowsOfPage(session: Session): PageRows | undefined {
  const { firstRows } = session.device
  if (!firstRows || !session.runsLocally()) return undefined
  const [app, categorie, negozi, banner] = deserializeObject(session, JSON.parse(firstRows)) as [
    Appl,
    HomeRows['categorie'],
    HomeRows['negozi'],
    Collection<VBanner> | null,
  ]
  return { app, home: { categorie, negozi, banner: banner ?? undefined } }
}

function loadStorefront(session: Session): Promise<Collection<Negozio>> {
  const { Codice: IDApp, MdlAgenzia } = session.appAttiva!
  if (MdlAgenzia) return shopsAround(session)
  return Negozio.loadCollection(session, { IDApp, Attivo: true, Evidenza: true }, { orderBy: 'Nome' })
}
