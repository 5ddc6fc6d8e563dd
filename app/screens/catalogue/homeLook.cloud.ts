// Makes the first look of a town's page from what a guest's phone would load for the first screen. The page also brings the
// rows of the home screen, so that it can take the place of its look at once.

import type { FirstLooks } from '../../../common/hostProtocol'
import { columnsIn, joinCloud, op, source, tableOf, translatorOf, value } from '../../../runtime'
import type { Application, Session } from '../../../runtime'
import { inOwnSession } from '../../../runtime/cloud'
import { resMap } from '../../resMap'
import { becomePerson } from '../../session/identity'
import { loadSelected, select } from '../../data/base/queries'
import type { VCategoriaProdotto } from '../../data/catalogue/categoriaProdotto'
import type { Negozio, StatoNegozio } from '../../data/shops/negozio'
import { NegozioLingua } from '../../data/shops/negozioLingua'
import { byShop, statesOfShops } from '../../data/shops/shopStates.cloud'
import { Appl } from '../../data/tenants/appl'
import { productCategories } from '../../data/tenants/storefront.cloud'
import * as tables from '../../tables/shopTables'
import { KINDS, lowestCost } from '../shared/deliveryKinds'
import type { Kind } from '../shared/deliveryKinds'
import { leadsSomewhere } from '../shared/followLink'
import { directionsTo } from '../shared/outside'
import { pictureOf } from '../shared/pictures'
import { homeLook } from './homeLook'
import type { HomeLook } from './homeLook'
import { loadHomeRows, textOfRows } from './homeRows'
import type { HomeRows } from './homeRows'
import { shopLook } from './shopLook'
import type { ShopLook } from './shopLook'
import { loadOnlyShop, textsOfShop } from './shopRows'

/** So many shops and categories fill several screens. The rest comes with the app. */
const MOST = 40
/** Characters. Compressed, they are a tenth. */
const LONGEST_ROWS = 100_000

/** Nothing for a town that has no shop to show. */
export function firstLook(application: Application, launcher: string): Promise<FirstLooks | undefined> {
  return inOwnSession(application, async (session) => {
    // Everybody gets this page, so it has the rights of a guest.
    joinCloud(session, { launcher })
    const app = await Appl.loadByKey(session, { IDLauncher: launcher })
    if (!app) return undefined
    session.appAttiva = app
    // As on phones: see session/start.ts.
    app.MdlAgenzia = false
    becomePerson(session, undefined)
    const translate = translatorOf(session)
    if (app.MonoNegozio) {
      const shop = await loadOnlyShop(session)
      const [look] = shop ? await looksOf(session, [shop]) : []
      return (
        look && { ios: shopLook(look, 'ios', translate, true), md: shopLook(look, 'md', translate, true) }
      )
    }
    const rows = await loadHomeRows(session)
    const text = textOfRows(session, rows)
    const home = {
      ...(await contentOf(session, rows)),
      rows: text.length > LONGEST_ROWS ? '' : text,
    }
    return { ios: homeLook(home, 'ios', translate), md: homeLook(home, 'md', translate) }
  })
}

async function contentOf(
  session: Session,
  { categorie, negozi, banner }: HomeRows,
): Promise<Omit<HomeLook, 'rows'>> {
  return {
    logo: ownPictureOf(session, 'Appl', session.appAttiva?.Logo),
    categorie: [...categorie].slice(0, MOST).map(({ Titolo, Filename }) => ({
      titolo: Titolo ?? '',
      icona: resMap.get(Filename ?? '') ?? '',
    })),
    negozi: await looksOf(session, [...negozi].slice(0, MOST)),
    banner: Array.from(banner ?? [], (one) => ({
      nome: one.Titolo ?? '',
      descrizione: one.Descrizione ?? '',
      immagine: ownPictureOf(session, 'Banner', one.Immagine),
      apre: leadsSomewhere(one),
    })),
  }
}

/** Asks for all shops at once: the process that makes the page has visitors, who wait meanwhile. */
async function looksOf(session: Session, shops: readonly Negozio[]): Promise<ShopLook[]> {
  const codici = shops.map(({ Codice }) => Codice!)
  const language = session.utente?.IDLinguaApp ?? ''
  const text = source(tables.NegozioLingua)
  // The guest's session would ask by messages, and for one shop at a time.
  const [testi, categorie, stati] = await inOwnSession(session.application, (own) => {
    own.appAttiva = session.appAttiva
    own.utente = session.utente
    own.langCode = session.langCode
    return Promise.all([
      loadSelected(
        own,
        NegozioLingua,
        select({
          select: columnsIn(text),
          from: [tableOf(text)],
          where: [op('in', text.IDNegozio, value(codici)), op('=', text.IDLingua, value(language))],
        }),
      ),
      productCategories(own, codici, language, {
        activeOnly: true,
        withBookable: session.appAttiva?.MdlPrenotazione === true,
      }),
      statesOfShops(own, codici),
    ])
  })
  const [testiOf, categorieOf] = [byShop(testi), byShop(categorie)]
  return Promise.all(
    shops.map((shop) => {
      const codice = shop.Codice!
      return lookOf(session, shop, {
        texts: testiOf.get(codice)?.[0] ?? null,
        categorie: categorieOf.get(codice) ?? [],
        stato: stati.get(codice)!,
      })
    }),
  )
}

interface LoadedShop {
  readonly texts: NegozioLingua | null
  readonly categorie: readonly VCategoriaProdotto[]
  readonly stato: StatoNegozio
}

async function lookOf(session: Session, shop: Negozio, loaded: LoadedShop): Promise<ShopLook> {
  const { categorie, stato } = loaded
  const { orari, apertura, vuoto } = await textsOfShop(session, shop, loaded)
  const consegne = (Object.keys(KINDS) as Kind[]).flatMap((tipo) => {
    const costo = lowestCost(session, tipo, stato.TipiConsegna)
    return costo === undefined ? [] : [{ tipo, costo }]
  })
  return {
    nome: shop.Nome ?? '',
    nomeBreve: shop.NomeBreve ?? shop.Nome ?? '',
    immagine: ownPictureOf(session, 'Negozio', shop.Immagine1),
    indirizzo: shop.Indirizzo ?? '',
    indicazioni: shop.IndirizzoGeo ? directionsTo(session, shop.IndirizzoGeo) : '',
    orari,
    apertura,
    chiuso: stato.Chiuso,
    consegne,
    categorie: categorie.map(({ Descrizione, Filename }) => ({
      nome: Descrizione ?? '',
      icona: resMap.get(Filename ?? '') ?? '',
    })),
    vuoto,
  }
}

/** The page asks the server that has sent it, by whatever name the browser knows that. */
function ownPictureOf(...picture: Parameters<typeof pictureOf>): string | undefined {
  const address = pictureOf(...picture)
  return address && new URL(address).pathname
}
