// All screens that the app doesn't start with. Others open each by the name that it has here.

export { Login } from './account/login'
export { MenuAccountEsercente, MenuAccountUtente } from './account/menus'
export { CambiaPassword, RecuperaPassword } from './account/password'
export { MieiDatiCli, MieiDatiEse } from './account/profiles'
export { Registrazione } from './account/registration'
export { CategorieNegozio } from './catalogue/categorieNegozio'
export { NegoziLista } from './catalogue/negoziLista'
export { NegozioInfo } from './catalogue/negozioInfo'
export { ProdottiList } from './catalogue/prodottiList'
export { ProdottoDettaglio } from './catalogue/prodottoDettaglio'
export { SplashHome } from './catalogue/splashHome'
export { ProdottoVarianti } from './catalogue/prodottoVarianti'
export { Condividi, Contatti, Info } from './content/about'
export { OrariConsegna, PrivacyCondizioni } from './content/conditions'
export { CouponLista } from './content/coupons'
export { FidelityCard, StoricoPunti } from './content/fidelity'
export { NewsDettaglio, NewsLista } from './content/news'
export { OfferteLista } from './content/offers'
export { CartaDiCredito } from './orders/card'
export { Carrello } from './orders/checkout/checkout'
export { MieiOrdini } from './orders/history'
export { BckCarteDiCredito } from './orders/savedCards'
export {
  EmptyPage,
  FormTemplate as 'Ionic.FormTemplate',
  ListTemplate as 'Ionic.ListTemplate',
  LoginTemplate as 'Ionic.Login',
  ModalCarrelloPieno,
  Template as 'Ionic.Template',
} from './shared/templates'
export { ThankYouPage } from './orders/summary/summary'
export { GoogleMaps } from './shared/addressPicker'
