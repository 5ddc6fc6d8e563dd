// The app's files by name: pictures, icons and fonts. Screens and stored data use the name. The page loads the file
// from its path, which is relative to the page. The build puts the files there.

import { CATEGORY_ICONS, ICONS } from './resourceIcons'

/** Pictures of the folder `served/pictures/`. */
export const FILES = {
  // Pictures named after kinds of shop.
  pizzeria: 'pizzeria.jpg',
  piante: 'piante.jpg',
  pasticceria: 'pasticceria.jpg',
  gelateria: 'gelateria.jpg',
  wine: 'wine.jpg',
  stampa: 'stampa.jpg',
  sushi: 'sushi.jpg',
  artigiana: 'artigiana.jpg',
  gourmet: 'gourmet.jpg',
  gusto: 'gusto.jpg',
  cocktail: 'cocktail.jpg',
  cornetto: 'cornetto.jpg',
  // Pictures of single merchants.
  'da-gino': 'da-gino.jpg',
  'forno-bianchi': 'forno-bianchi.jpg',
  'fioreria-conti': 'fioreria-conti.jpg',
  'enoteca-gallo': 'enoteca-gallo.jpg',
  'gelateria-moretti': 'gelateria-moretti.jpg',
  // The app's own pictures.
  logo: 'logo.jpg',
  'logo-text': 'logo-text.jpg',
  'logo-white': 'logo-white.png',
  'logo-text-white': 'logo-text-white.png',
  shareImgDefault: 'shareImgDefault.jpg',
  'pindro-logo': 'pindro-logo.jpg',
  'verdil-logo': 'verdil-logo.png',
  'verdil-logo-white': 'verdil-logo-white.png',
  'zentaro-logo': 'zentaro-logo.png',
  'american-express': 'american-express.png',
  'master-card': 'master-card.png',
  visa: 'visa.png',
} as const

/** Templates of mails. */
export const MAIL_TEMPLATES = {
  templateEmailUtente: 'htm',
  emailOrdine: 'htm',
  emailOrdinePrenotazione: 'html',
  emailEsitoPrenotazione: 'html',
} as const

/** Different browsers need different formats of the icon font. */
export const ICON_FONT_FORMATS = ['eot', 'svg', 'ttf', 'woff'] as const

/** Names of category icons begin like this. */
export const CATEGORY_ICON_PREFIX = 'icons8-'

export const resMap: ReadonlyMap<string, string> = new Map([
  ...Object.entries(FILES).map(([name, file]) => entry(name, file.slice(file.lastIndexOf('.') + 1))),
  ...Object.entries(MAIL_TEMPLATES).map(([name, extension]) => entry(name, extension)),
  ...ICON_FONT_FORMATS.map((format) => entry(`icomoon-${format}`, format)),
  ...Object.keys(ICONS).map((name) => entry(name, 'svg')),
  ...Object.keys(CATEGORY_ICONS).map((name) => entry(CATEGORY_ICON_PREFIX + name, 'svg')),
])

function entry(name: string, extension: string): [name: string, path: string] {
  return [name, `../resources/${identifier(name)}.${extension}`]
}

/** The same name always gives the same identifier, because mails that were sent long ago still load their pictures. */
function identifier(name: string): string {
  const digits = [1, 2, 3, 4].map((seed) => hash(name, seed).toString(16).padStart(8, '0')).join('')
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
}

function hash(text: string, seed: number): number {
  let value = Math.imul(seed, 0x9e3779b1)
  for (const char of text) {
    value = Math.imul(value ^ char.codePointAt(0)!, 0x85ebca6b)
    value ^= value >>> 13
  }
  return (Math.imul(value, 0xc2b2ae35) ^ (value >>> 16)) >>> 0
}
