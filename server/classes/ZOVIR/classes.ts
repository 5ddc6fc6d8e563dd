// The app's data classes, each once. Phone and cloud run the same ones, and the names of the classes stand here for the
// compiler.

import { registerDocuments } from '../../runtime'
import type { Application } from '../../runtime'
import { Allegato } from '../library/allegato'
import { EsitoFx } from '../library/esitoFx'
import { Parametri } from '../library/parametri'
import { Cliente } from './accounts/cliente'
import { Dispositivo } from './accounts/dispositivo'
import { Esercente } from './accounts/esercente'
import { GestoreApp } from './accounts/gestoreApp'
import { CittaMaps, Indirizzo } from './accounts/indirizzo'
import { SubAgente } from './accounts/subAgente'
import { Utente } from './accounts/utente'
import { Categoria, CategoriaLingua, VCategoria } from './catalogue/categoria'
import { CategoriaProdotto, CategorieProdottoLingue, VCategoriaProdotto } from './catalogue/categoriaProdotto'
import {
  CategoriaOpzione,
  CategoriaOpzioniLingua,
  Opzione,
  OpzioneLingua,
  VCategoriaOpzioni,
  VOpzione,
} from './catalogue/opzione'
import { Prodotto, ProdottoLingua, ProdottoTag } from './catalogue/prodotto'
import { VProdotto } from './catalogue/vProdotto'
import { Carrello } from './orders/carrello'
import { ModalitaPagamento, ModalitaPagamentoLingua, VModPagameto } from './orders/modalitaPagamento'
import { Ordine } from './orders/ordine'
import { OrdineDettaglio } from './orders/ordineDettaglio'
import { OrdineNegozio } from './orders/ordineNegozio'
import { PuntoOrdine } from './orders/puntoOrdine'
import { StoricoStatoOrdine } from './orders/storicoStatoOrdine'
import { Banner, BannerLingua, VBanner } from './promotions/banner'
import { Coupon, CouponLingua, VCoupon } from './promotions/coupon'
import { News, NewsLingua, VNews } from './promotions/news'
import { Notifica, NotificaLingua, VNotifica } from './promotions/notifica'
import { Offerta, OffertaLingua, VOfferta } from './promotions/offerta'
import { Premio, PremioLingua, VPremio } from './promotions/premio'
import { CategoriaNegozio, CategoriaNegozioLingua, VCategoriaNegozio } from './shops/categoriaNegozio'
import { ChiusuraNegozio } from './shops/chiusuraNegozio'
import { FasciaOraria, FasciaOrariaLingua, VFasceOrarie } from './shops/fasciaOraria'
import { Negozio } from './shops/negozio'
import { NegozioLingua } from './shops/negozioLingua'
import { NegozioTipoConsegna } from './shops/negozioTipoConsegna'
import { OrarioConsegnaNegozio } from './shops/orarioConsegnaNegozio'
import { Scaglione, ScaglioneDistanza } from './shops/scaglione'
import { Tag, NegozioTag } from './shops/tag'
import { ZonaConsegna, ZoneConsegnaApp } from './shops/zonaConsegna'
import { Agenzia } from './tenants/agenzia'
import { AppTesto } from './tenants/appTesto'
import { Appl } from './tenants/appl'
import { Config } from './tenants/config'
import { Generico } from './tenants/generico'
import { Icona } from './tenants/icona'
import { Lingua, AppLingua } from './tenants/lingua'
import { Log } from './tenants/log'

const classes = {
  Cliente,
  Dispositivo,
  Esercente,
  GestoreApp,
  CittaMaps,
  Indirizzo,
  SubAgente,
  Utente,
  Categoria,
  CategoriaLingua,
  VCategoria,
  CategoriaProdotto,
  CategorieProdottoLingue,
  VCategoriaProdotto,
  CategoriaOpzione,
  CategoriaOpzioniLingua,
  Opzione,
  OpzioneLingua,
  VCategoriaOpzioni,
  VOpzione,
  Prodotto,
  ProdottoLingua,
  ProdottoTag,
  VProdotto,
  Carrello,
  ModalitaPagamento,
  ModalitaPagamentoLingua,
  VModPagameto,
  Ordine,
  OrdineDettaglio,
  OrdineNegozio,
  PuntoOrdine,
  StoricoStatoOrdine,
  Banner,
  BannerLingua,
  VBanner,
  Coupon,
  CouponLingua,
  VCoupon,
  News,
  NewsLingua,
  VNews,
  Notifica,
  NotificaLingua,
  VNotifica,
  Offerta,
  OffertaLingua,
  VOfferta,
  Premio,
  PremioLingua,
  VPremio,
  CategoriaNegozio,
  CategoriaNegozioLingua,
  VCategoriaNegozio,
  ChiusuraNegozio,
  FasciaOraria,
  FasciaOrariaLingua,
  VFasceOrarie,
  Negozio,
  NegozioLingua,
  NegozioTipoConsegna,
  OrarioConsegnaNegozio,
  Scaglione,
  ScaglioneDistanza,
  Tag,
  NegozioTag,
  ZonaConsegna,
  ZoneConsegnaApp,
  Agenzia,
  AppTesto,
  Appl,
  Config,
  Generico,
  Icona,
  Lingua,
  AppLingua,
  Log,
}

type ByName = { [Name in keyof typeof classes as `ZOVIR.${Name}`]: InstanceType<(typeof classes)[Name]> }

declare module '../../do/documentSchema' {
  interface DocumentClasses extends ByName {}
}

export function registerDataClasses(application: Application): void {
  registerDocuments(application, [...Object.values(classes), Allegato, EsitoFx, Parametri])
}
