// A tenant: the app of a town or brand, with its contacts, its keys for outside services, and its modules. The phone
// loads its tenant at the start. The session has it as `appAttiva`.

import { readOnCloud } from '../../../runtime'
import type { ListOf } from '../../../runtime'
import { App, AppTesto } from '../../tables/tenantTables'
import { translatedRewards } from './applQueries'
import type { VCategoriaProdotto } from '../catalogue/categoriaProdotto'
import type { VProdotto } from '../catalogue/vProdotto'
import { dataClass } from '../base/dataClass'
import { textsOf, textForUser } from '../base/texts'
import type { AppTesto as Testo } from './appTesto'
import type { VCategoriaNegozio } from '../shops/categoriaNegozio'
import type { Negozio } from '../shops/negozio'
import type { Circle } from '../shops/zones'
import type { Lingua } from './lingua'

type Maybe<T> = T | null | undefined

/** Which shops a list shows. An empty filter gives all active ones. */
export interface ShopFilter {
  readonly IDCategoria?: Maybe<string>
  /** A text that the shop or one of its products must contain. */
  readonly testo?: string
  /** A text that the shop's name must contain. */
  readonly nome?: string
  readonly cerchio?: Circle
  /** How many shops come, and how many before them are left out. */
  readonly maxResults?: number
  readonly numOffset?: number
}

export class Appl extends dataClass(App, {
  defaults: {
    FidelityAttiva: false,
    Commissione: false,
    PercDelivery: 0,
    PercTakeAway: 0,
    PercPrenotazione: 0,
    MdlTookan: true,
    MdlNotifiche: true,
    MdlOfferte: true,
    MdlFidelity: true,
    MdlCoupon: true,
    MdlStripeConnect: true,
    MdlSms: true,
    MdlNews: true,
    MdlBanner: true,
    MdlMeteo: true,
    MdlWhatsapp: true,
  },
  collections: {
    ...textsOf('ZOVIR.AppTesto', AppTesto, 'IDApp'),
    collPremi: { of: 'ZOVIR.VPremio', query: translatedRewards },
    collZonaConsegna: { of: 'ZOVIR.ZoneConsegnaApp', keys: { IDApp: 'Codice' } },
  },
  cloud: {
    /** The languages that the app offers. */
    getCollLingua: readOnCloud<[codeApp: string], ListOf<Lingua>>(),
    /** The categories of the app's shops. */
    getCollCatNeg: readOnCloud<[codApp: string, codLingua: string], ListOf<VCategoriaNegozio>>(),
    /** The categories in which an agency has shops. */
    loadCatNegoziSub: readOnCloud<[codAgenzia: string, codLingua: string], ListOf<VCategoriaNegozio>>(),
    /** The shops of a list with their present state, sorted by name. */
    elencoNegozi: readOnCloud<[filtro: ShopFilter], ListOf<Negozio>>(),
    /**
     * The shops that sell something now, sorted by name. `strSearch`: a text that the shop or one of its products must
     * contain.
     */
    getCollNegozi: readOnCloud<
      [codApp: string, strSearch: Maybe<string>, codLingua: string],
      ListOf<Negozio>
    >(),
    /** The same, one page at a time. */
    getCollNegoziNew: readOnCloud<
      [
        maxResults: Maybe<number>,
        numOffset: Maybe<number>,
        codApp: string,
        strSearch: Maybe<string>,
        codLingua: string,
        codCategoria?: Maybe<string>,
      ],
      ListOf<Negozio>
    >(),
    /** The same around a point. Shops that sell nothing now are included. */
    loadNegoziSub: readOnCloud<
      [
        codApp: string,
        strSearch: Maybe<string>,
        codLingua: string,
        objFilter: Circle,
        codCategoria?: Maybe<string>,
      ],
      ListOf<Negozio>
    >(),
    /**
     * The categories in which a shop has products. `bAttivo`: counts only active products. `MdlPrenotabile`: also
     * counts products that can only be reserved.
     */
    getCollCatProd: readOnCloud<
      [codNeg: string, codLingua: string, bAttivo: Maybe<boolean>, MdlPrenotabile: Maybe<boolean>],
      ListOf<VCategoriaProdotto>
    >(),
    /** One page of a category's products. `strFiltro`: a text that their names must contain. */
    getCollProdotti: readOnCloud<
      [
        codCategoria: string,
        codLingua: string,
        maxResults: Maybe<number>,
        numOffset: Maybe<number>,
        strFiltro: Maybe<string>,
        bAttivo: Maybe<boolean>,
        MdlPrenotabile: Maybe<boolean>,
      ],
      ListOf<VProdotto>
    >(),
  },
}) {
  /** The app's text in the user's language. Empty when there is none. */
  async getAppTesto(): Promise<Testo> {
    return textForUser(this.collTesto)
  }
}
