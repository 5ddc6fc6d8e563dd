// All screens that the app doesn't start with. Each says itself what it is opened with.

import type { ViewClass } from '../../runtime'
import { Login } from './account/login'
import { MenuAccountEsercente, MenuAccountUtente } from './account/menus'
import { CambiaPassword, RecuperaPassword } from './account/password'
import { MieiDatiCli, MieiDatiEse } from './account/profiles'
import { Registrazione } from './account/registration'
import { CategorieNegozio } from './catalogue/categorieNegozio'
import { NegoziLista } from './catalogue/negoziLista'
import { NegozioInfo } from './catalogue/negozioInfo'
import { ProdottiList } from './catalogue/prodottiList'
import { ProdottoDettaglio } from './catalogue/prodottoDettaglio'
import { SplashHome } from './catalogue/splashHome'
import { ProdottoVarianti } from './catalogue/prodottoVarianti'
import { Condividi, Contatti, Info } from './content/about'
import { OrariConsegna, PrivacyCondizioni } from './content/conditions'
import { CouponLista } from './content/coupons'
import { FidelityCard, StoricoPunti } from './content/fidelity'
import { NewsDettaglio, NewsLista } from './content/news'
import { OfferteLista } from './content/offers'
import { CartaDiCredito } from './orders/card'
import { Carrello } from './orders/checkout/checkout'
import { MieiOrdini } from './orders/history'
import { BckCarteDiCredito } from './orders/savedCards'
import {
  EmptyPage,
  FormTemplate,
  ListTemplate,
  LoginTemplate,
  ModalCarrelloPieno,
  Template,
} from './shared/templates'
import { ThankYouPage } from './orders/summary/summary'
import { GoogleMaps } from './shared/addressPicker'

export const laterScreens: readonly ViewClass[] = [
  SplashHome,
  CategorieNegozio,
  NegoziLista,
  NegozioInfo,
  ProdottiList,
  ProdottoDettaglio,
  ProdottoVarianti,
  Carrello,
  CartaDiCredito,
  BckCarteDiCredito,
  ThankYouPage,
  GoogleMaps,
  Login,
  Registrazione,
  RecuperaPassword,
  CambiaPassword,
  MenuAccountUtente,
  MieiDatiCli,
  MieiDatiEse,
  MenuAccountEsercente,
  MieiOrdini,
  NewsLista,
  NewsDettaglio,
  OfferteLista,
  CouponLista,
  FidelityCard,
  StoricoPunti,
  Info,
  Contatti,
  Condividi,
  OrariConsegna,
  PrivacyCondizioni,
  Template,
  ListTemplate,
  FormTemplate,
  LoginTemplate,
  EmptyPage,
  ModalCarrelloPieno,
]
