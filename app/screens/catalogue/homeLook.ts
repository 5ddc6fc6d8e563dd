// The markup of the home screen as a guest sees it at first. The page shows it while its scripts load, and the real screen
// takes its place. So both must look the same: test/browser/firstLook.test.ts lays one over the other.

import type { FirstLooks } from '../../../common/hostProtocol'
import { htmlEscape } from '../../../common/texts'
import { inItalian } from '../../library/translation'
import { accountButton, background, FIRST_SCREEN, iconOn, menuButton } from './lookPieces'
import { shopLook } from './shopLook'
import type { ShopLook } from './shopLook'

/**
 * What homeLook needs to draw the screen, as plain texts and addresses without any session.
 * homeLook.cloud.ts fills it from the same rows that the real screen loads, and cuts shops and
 * categories to a limit.
 */
export interface HomeLook {
  /** Addresses of pictures. */
  readonly logo: string | undefined
  /**
   * Either text may be empty: a missing title or an unknown icon arrives as '' and not as
   * undefined.
   */
  readonly categorie: readonly { readonly titolo: string; readonly icona: string }[]
  /**
   * Each shop brings its whole own look, since homeLook also writes the screen behind the tile.
   */
  readonly negozi: readonly ShopLook[]
  readonly banner: readonly Banner[]
  /** JSON with the rows of the real screen, if they come with the page. */
  readonly rows: string
}

/**
 * Unlike the titles, the picture may be undefined. Then background adds no attribute at all.
 */
interface Banner {
  readonly nome: string
  readonly descrizione: string
  readonly immagine: string | undefined
  /** Whether a tap opens anything. */
  readonly apre: boolean
}

/**
 * Builds one string for one platform, ios or md, which differ here in the icon classes and in what
 * shopLook returns. The result follows the tree of Home for a town that isn't an agency, so it has
 * neither the address box nor the badge of featured shops.
 */
export function homeLook(home: HomeLook, platform: keyof FirstLooks, translate = inItalian): string {
  const search = translate({ t: 'Cerca prodotti' })
  const icon = iconOn(platform)
  // The widths 6, 4 and 3 repeat the xs, md and lg of tplNegozio in Home. The look of the shop's
  // own screen lies in a template element, which browsers neither draw nor load pictures from
  // until a script takes its content out.
  const negozio = (shop: ShopLook): string =>
    `<ion-col class="col" col-6 col-md-4 col-lg-3><div class="picture box-with-gradient shop-tile" tabindex="0" role="button"` +
    `${background(shop.immagine)}><h5>${htmlEscape(shop.nomeBreve)}</h5>` +
    `<template>${shopLook(shop, platform, translate)}</template></div></ion-col>`
  // Without banners the footer is left out, where the real screen hides it. The rows stand behind
  // the page element, so they survive as a separate piece, and an empty text adds no script.
  return `<ion-page class="show-page in-columns" ${FIRST_SCREEN}><ion-header class="with-search">
<ion-navbar class="toolbar show-navbar bg-transparent custom-nav" no-border-bottom>
<div class="toolbar-background"></div>
${menuButton(platform)}
<div class="toolbar-content"><div class="town-logo"${background(home.logo)}></div></div>
<ion-buttons class="show-page" end>${accountButton(platform)}</ion-buttons>
</ion-navbar>
<div class="search-field"><ion-searchbar class="searchbar-left-aligned searchbar-show-cancel">
<div class="searchbar-input-container"><div class="searchbar-search-icon"></div>
<input type="search" enterkeyhint="search" class="searchbar-input" placeholder="${search}" aria-label="${search}">
</div></ion-searchbar></div>
</ion-header>
<ion-content><scroll-content>
<div class="slider-categorie">${home.categorie.map(categoria).join('')}</div>
<div><div class="d-flex justify-content-between align-items-center px-3"><h6>${translate({ t: 'Attività in evidenza' })}</h6>
<button type="button" class="disable-hover button button-clear-default button-clear button-small mr-n3">
<span class="button-inner">${translate({ t: 'Vedi tutto' })}</span></button></div>
<ion-grid class="grid shop-tiles"><ion-row class="row">${home.negozi.map(negozio).join('')}</ion-row></ion-grid></div>
</scroll-content></ion-content>
${home.banner.length > 0 ? banners(home.banner, icon('close'), translate({ t: 'Chiudi' })) : ''}</ion-page>${rows(home.rows)}`
}

/**
 * The address waits in data-src, so the browser doesn't fetch the picture by itself. The width of
 * 34 is that of the icon in Home.
 */
const categoria = ({ titolo, icona }: HomeLook['categorie'][number]): string =>
  `<div class="box-categoria cursor-pointer" tabindex="0" role="button"><div class="category-circle">` +
  `<img alt="" width="34" data-src="${htmlEscape(icona)}"></div>` +
  `<p class="line-clamp-2 font-weight-bold font-13 mt-2">${htmlEscape(titolo)}</p></div>`

/**
 * The banners stand side by side in one wrapper, in the order of the rows. The icon and the word
 * for closing are made once by homeLook and repeated in each banner.
 */
const banners = (all: readonly Banner[], cross: string, close: string): string =>
  `<ion-footer><div class="swiper"><div class="swiper-wrapper">` +
  `${all.map((one) => banner(one, cross, close)).join('')}</div></div></ion-footer>`

/**
 * Only a banner that opens something can be focused and counts as a button. An empty description
 * yields '' from the && and so no span, just as Home hides that text.
 */
const banner = ({ nome, descrizione, immagine, apre }: Banner, cross: string, close: string): string =>
  `<div class="picture box-with-darkoverlay banner swiper-slide"${background(immagine)}>` +
  `<div class="banner-link"${apre ? ' tabindex="0" role="button"' : ''}>` +
  `<h3>${htmlEscape(nome)}</h3>${descrizione && `<span>${htmlEscape(descrizione)}</span>`}</div>` +
  `<button type="button" title="${close}" class="disable-hover button button-clear-default button-clear button-icon-only">` +
  `<span class="button-inner">${cross}</span></button></div>`

/** A text can't end the script here. */
const rows = (json: string): string =>
  json && `<script type="application/json">${json.replaceAll('<', String.raw`\u003c`)}</script>`
