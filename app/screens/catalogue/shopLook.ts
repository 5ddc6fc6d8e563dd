// The markup of a shop's page as a guest sees it. A town's page brings it for the shops of its home screen, and shows it as
// soon as one is tapped there. In a town with only one shop, it is what the page shows first. The real screen takes its
// place, so both must look the same: test/browser/firstLook.test.ts lays one over the other.

import { htmlEscape } from '../../../common/texts'
import { inItalian } from '../../library/translation'
import { MERCHANT } from '../../session/firstLookCookies'
import { KINDS } from '../shared/deliveryKinds'
import type { Kind } from '../shared/deliveryKinds'
import { accountButton, background, FIRST_SCREEN, iconOn, menuButton } from './lookPieces'
import type { Platform } from './lookPieces'

const WITHOUT_CART = `data-cookie="${MERCHANT}" data-words="d-none"`

export interface ShopLook {
  readonly nome: string
  readonly nomeBreve: string
  /** The address of the picture. */
  readonly immagine: string | undefined
  readonly indirizzo: string
  /** The address of a page with the way to the shop. */
  readonly indicazioni: string
  readonly orari: string
  /** HTML. */
  readonly apertura: string
  readonly chiuso: boolean
  readonly consegne: readonly { readonly tipo: Kind; readonly costo: string }[]
  readonly categorie: readonly { readonly nome: string; readonly icona: string }[]
  /** HTML in their place, if there are none. */
  readonly vuoto: string
}

/** `isOnlyShop`: its page is the town's first screen. */
export function shopLook(
  shop: ShopLook,
  platform: Platform,
  translate = inItalian,
  isOnlyShop = false,
): string {
  const icon = iconOn(platform)
  const item = (start: string, text: string, words = ''): string =>
    `${start}<div class="item-inner"><div class="input-wrapper"><ion-label${words} item-left>${htmlEscape(text)}</ion-label></div></div>`
  const row = (name: string, text: string): string => item(icon(name).replace('>', ' item-left>'), text)
  const category = ({ nome, icona }: ShopLook['categorie'][number]): string =>
    `<button type="button" class="item" detail-none>${item(
      `<div class="category-circle my-1 mr-3 ml-0" item-left><img alt="" width="34" data-src="${htmlEscape(icona)}"></div>`,
      nome,
      ' class="font-weight-semibold"',
    )}</button>`
  const delivery = ({ tipo, costo }: ShopLook['consegne'][number]): string => {
    const [words, name] = KINDS[tipo]
    return (
      `<div class="delivery-kind">${icon(name).replace('>', ' primary>')}` +
      `<span class="for-readers">${translate({ t: words })}</span><span>${htmlEscape(costo)}</span></div>`
    )
  }
  const way = shop.indicazioni && ` data-address="${htmlEscape(shop.indicazioni)}"`
  return `<ion-page class="show-page in-columns" ${isOnlyShop ? FIRST_SCREEN : ''}><ion-header><ion-navbar class="toolbar show-navbar" no-border-bottom>
<div class="toolbar-background"></div>
${isOnlyShop ? menuButton(platform) : backButton(platform)}
<div class="toolbar-content"><ion-title><div class="toolbar-title"></div></ion-title></div>
<ion-buttons class="show-page" end>${isOnlyShop ? accountButton(platform) : ''}<div class="cart-button" ${WITHOUT_CART}><button type="button" title="${translate({ t: 'Carrello' })}" class="disable-hover button button-clear-default button-clear button-icon-only"><span class="button-inner">${icon('vyk-carrello')}</span></button></div></ion-buttons>
</ion-navbar></ion-header>
<ion-content><scroll-content><div class="pb-2 beside">
<div class="picture box-with-gradient shop-hero"${background(shop.immagine)}><h2 tabindex="-1">${htmlEscape(shop.nome)}</h2></div>
${shop.indirizzo && `<button type="button" class="item" detail-none${way}>${row('vyk-pin-mappa', shop.indirizzo)}</button>`}
<button type="button" class="item" detail-none>${row('vyk-info1', translate({ t: 'Info e costi' }))}</button>
${shop.orari && `<ion-item class="item">${row('vyk-orologio2', shop.orari)}</ion-item>`}
${shop.apertura && `<div class="shop-opening${shop.chiuso ? ' is-closed' : ''}">${icon('vyk-orologio2')}<span>${shop.apertura}</span></div>`}
<div class="delivery-kinds">${shop.consegne.map(delivery).join('')}</div></div>
<ion-list no-lines class="columns">${shop.categorie.map(category).join('')}</ion-list>
${shop.vuoto && `<h6 class="text-center p-4">${shop.vuoto}</h6>`}
</scroll-content></ion-content></ion-page>`
}

const backButton = (platform: Platform): string =>
  `<button type="button" aria-label="Indietro" class="back-button disable-hover bar-button bar-button-default show-back-button${platform === 'md' ? ' bar-button-icon-only' : ''}">` +
  `<span class="button-inner">${iconOn(platform)('arrow-back', 'back-button-icon ')}${platform === 'ios' ? '<span class="back-button-text"></span>' : ''}</span></button>`
