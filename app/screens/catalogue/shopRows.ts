// What the page of a shop shows besides the shop's own record. The phone loads it for the screen, and the cloud for the look
// that a town's page has of it: see shopLook.ts.

import { translatorOf } from '../../../runtime'
import type { Collection, Session } from '../../../runtime'
import { formatData } from '../../library/dates'
import type { VCategoriaProdotto } from '../../data/catalogue/categoriaProdotto'
import { Negozio } from '../../data/shops/negozio'
import type { StatoNegozio } from '../../data/shops/negozio'
import { NegozioLingua } from '../../data/shops/negozioLingua'
import { currentClosure } from '../../data/shops/opening'
import { loadCategories } from './shopCategories'

const FINO_AL = { t: 'fino al @data' }
const VEDI_INFO = { t: 'Clicca su <b>info e costi</b>' }

export interface ShopRows extends ShopTexts {
  readonly texts: NegozioLingua | null
  readonly categorie: Collection<VCategoriaProdotto>
  readonly stato: StatoNegozio
}

export interface ShopTexts {
  /** The usual hours, in a town whose customers don't order for later. */
  readonly orari: string
  /** HTML that says whether the shop delivers now, in all other towns. */
  readonly apertura: string
  /** HTML in the place of categories, if there are none. */
  readonly vuoto: string
}

/** The shop whose page is the first screen, in a town that has only one. */
export async function loadOnlyShop(app: Session): Promise<Negozio | undefined> {
  const [shop] = await Negozio.loadCollection(app, { IDApp: app.appAttiva!.Codice, Attivo: true })
  return shop
}

export async function loadShopRows(app: Session, shop: Negozio): Promise<ShopRows> {
  const { Codice: IDNegozio } = shop
  const IDLingua = app.utente?.IDLinguaApp ?? ''
  const [texts, categorie, stato] = await Promise.all([
    NegozioLingua.loadByKey(app, { IDNegozio, IDLingua }),
    loadCategories(app, shop),
    Negozio.stato(app, IDNegozio!),
  ])
  return { texts, categorie, stato, ...(await textsOfShop(app, shop, { texts, categorie, stato })) }
}

export async function textsOfShop(
  app: Session,
  shop: Negozio,
  {
    texts,
    categorie,
    stato: { MsgApertura = '', Chiuso },
  }: Pick<ShopRows, 'texts' | 'stato'> & { readonly categorie: { readonly length: number } },
): Promise<ShopTexts> {
  const { MdlOrarioPreordina } = app.appAttiva!
  const isShown = MdlOrarioPreordina && MsgApertura
  return {
    orari: (!MdlOrarioPreordina && texts?.OrariApertura) || '',
    apertura: isShown ? `${MsgApertura} ${Chiuso ? await untilWhen(app, shop) : ''}` : '',
    vuoto: categorie.length > 0 ? '' : translatorOf(app)(VEDI_INFO),
  }
}

/** Who reads the opening hours would otherwise expect it to open again today. */
async function untilWhen(app: Session, shop: Negozio): Promise<string> {
  const closure = currentClosure([...(await shop.collChiusureAttive.load())])
  if (!closure) return ''
  return translatorOf(app)(FINO_AL, { data: formatData(closure.DataAl!, 'D MMMM', app.langCode) })
}
