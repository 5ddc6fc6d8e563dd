// The font with the app's own icons. Screens use them like all other icons: "vyk-bag".

import { resMap } from '../resMap'

interface Glyph {
  code: number
  /** The name of the drawing in the build's line icons. */
  icon: string
}

/** The icons of the navigation bar have separate code points. */
export const BACK: Glyph = { code: 0xe91a, icon: 'arrow-left' }
export const MENU: Glyph = { code: 0xe919, icon: 'list' }

/** All other drawings, in the order of their code points. */
const DRAWINGS = {
  'vyk-bag': 'handbag',
  'vyk-calendario': 'calendar-blank',
  'vyk-calendario-foglio': 'calendar',
  'vyk-camion': 'truck',
  'vyk-carrello': 'shopping-cart',
  'vyk-cartellinoeuro': 'tag',
  'vyk-cestino': 'trash',
  'vyk-chiave': 'key',
  'vyk-codice': 'barcode',
  'vyk-condividi': 'share-network',
  'vyk-consegnacibo': 'moped',
  'vyk-documento': 'file-text',
  'vyk-email': 'envelope',
  'vyk-home': 'house',
  'vyk-info1': 'info',
  'vyk-info2': 'info',
  'vyk-link': 'link',
  'vyk-logout': 'sign-out',
  'vyk-lucchetto': 'lock',
  'vyk-luna': 'moon',
  'vyk-megafono': 'megaphone',
  'vyk-negozio': 'storefront',
  'vyk-occhio-aperto': 'eye',
  'vyk-occhio-chiuso': 'eye-closed',
  'vyk-orologio1': 'clock',
  'vyk-orologio2': 'clock-clockwise',
  'vyk-pin-mappa': 'map-pin',
  'vyk-portafoglio': 'wallet',
  'vyk-prenotazione': 'calendar-check',
  'vyk-regalo': 'gift',
  'vyk-sconto': 'seal-percent',
  'vyk-sole': 'sun',
  'vyk-telefono': 'phone',
  'vyk-user': 'user',
}
const FIRST_CODE = 0xe920

export const GLYPHS: ReadonlyMap<string, Glyph> = new Map(
  Object.entries(DRAWINGS).map(([name, icon], index) => [name, { code: FIRST_CODE + index, icon }]),
)

/**
 * Style rules that load the font and connect each icon name with its character, for both platforms of the mobile
 * widgets.
 */
export function iconFontRules(): string {
  const names = [...GLYPHS].map(([name, { code }]) => {
    const selectors = [`.${name}`, `.ion-md-${name}`, `.ion-ios-${name}`].map(
      (selector) => `${selector}::before`,
    )
    return `${selectors.join(',')}{font-family:icomoon!important;content:"\\${code.toString(16)}"}`
  })
  const woff = resMap.get('icomoon-woff')
  return `@font-face{font-family:icomoon;src:url("${woff}") format("woff");font-display:block}${names.join('')}`
}
