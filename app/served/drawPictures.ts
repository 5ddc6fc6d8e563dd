// Draws the town's pictures and icons from icons and its font: `tsx app/served/drawPictures.ts`. Names after the command draw only
// these.

import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { appIcons, drawPictures, ground, icon } from '../../tools/drawPictures'
import type { Picture } from '../../tools/drawPictures'

/**
 * For each picture, the colours of its ground and its icons. The first icon is large, and the others stand around it.
 */
const SHOPS: Record<string, [colours: string, ...icons: string[]]> = {
  pizzeria: ['#f6d365, #e8743b', 'pizza', 'tomato', 'cheese-wedge', 'herb'],
  piante: ['#d4f1c5, #5aa469', 'potted-plant', 'seedling', 'tulip', 'sunflower'],
  pasticceria: ['#fde2e4, #e59aa8', 'shortcake', 'cupcake', 'doughnut', 'cookie'],
  gelateria: ['#d7f0fa, #79b8d6', 'soft-ice-cream', 'ice-cream', 'strawberry', 'cherries'],
  wine: ['#ead1dc, #7b2d43', 'wine-glass', 'grapes', 'cheese-wedge', 'clinking-glasses'],
  stampa: ['#e3e8f1, #6f83a8', 'printer', 'framed-picture', 'camera', 'artist-palette'],
  sushi: ['#fbe3d0, #d96c4e', 'sushi', 'rice-ball', 'fried-shrimp', 'chopsticks'],
  artigiana: ['#efe1cb, #b58a5a', 'hammer-and-wrench', 'thread', 'amphora', 'basket'],
  gourmet: ['#f2eadf, #8a7b5c', 'pot-of-food', 'brown-mushroom', 'olive', 'wine-glass'],
  gusto: ['#fff0c2, #e2a032', 'spaghetti', 'tomato', 'garlic', 'hot-pepper'],
  cocktail: ['#fcd5ce, #d1495b', 'tropical-drink', 'cocktail-glass', 'lemon', 'olive'],
  cornetto: ['#f8e6cf, #c98b4b', 'croissant', 'hot-beverage', 'baguette-bread', 'honey-pot'],
  'da-gino': ['#ffe3b3, #d9480f', 'pizza', 'hot-pepper', 'olive', 'beer-mug'],
  'forno-bianchi': ['#f7ead8, #b9814a', 'bread', 'baguette-bread', 'pretzel', 'sheaf-of-rice'],
  'fioreria-conti': ['#e6f5d0, #c2477f', 'bouquet', 'rose', 'tulip', 'hyacinth'],
  'enoteca-gallo': ['#eddbe4, #5c1a33', 'grapes', 'wine-glass', 'bottle-with-popping-cork', 'cheese-wedge'],
  'gelateria-moretti': ['#dff3f5, #e08fa7', 'ice-cream', 'shaved-ice', 'cherries', 'mango'],
}

/**
 * Stands in both logos with text and in the picture for sharing, so one change here reaches all
 * three once they are drawn again.
 */
const NAME = 'Consegne in città'
/**
 * This and the constants around it must stand above PICTURES, whose entries are built while the
 * module loads. The functions further down may stand below, since declarations of functions are
 * hoisted.
 */
const BAG = 'shopping-bags'
/** Only lines, so that it can be recognised in a single colour. */
const PLAIN_BAG = 'line:shopping-bag'

/**
 * The keys are the names of the files that are written, and also what the command line takes. Each
 * shop becomes a .jpg by way of scene(); the rest are laid out one by one. White drawings have a
 * transparent ground, for which they must be .png, as JPEG knows no transparency.
 */
const PICTURES: Record<string, Picture> = {
  ...Object.fromEntries(
    Object.entries(SHOPS).map(([name, [colours, ...icons]]) => [`${name}.jpg`, scene(colours, icons)]),
  ),
  'logo.jpg': { width: 512, height: 512, html: ground('#ffc700', icon(BAG, 320)) },
  'logo-text.jpg': {
    width: 900,
    height: 300,
    html: ground('#ffffff', icon(BAG, 160) + words(NAME, 64, '#222')),
  },
  'logo-white.png': { width: 512, height: 512, html: ground('transparent', white(icon(PLAIN_BAG, 440))) },
  'logo-text-white.png': {
    width: 900,
    height: 300,
    html: ground('transparent', white(icon(PLAIN_BAG, 170)) + words(NAME, 64, '#fff')),
  },
  'shareImgDefault.jpg': {
    width: 1200,
    height: 630,
    html: ground('linear-gradient(135deg, #ffc700, #f08a24)', icon(BAG, 260) + words(NAME, 84, '#222')),
  },
  'pindro-logo.jpg': {
    width: 1080,
    height: 1920,
    html: ground('linear-gradient(#2f3b52, #151b28)', words('Pindro', 170, '#fff')),
  },
  'verdil-logo.png': { width: 600, height: 200, html: ground('transparent', words('Verdil', 120, '#222')) },
  'verdil-logo-white.png': {
    width: 600,
    height: 200,
    html: ground('transparent', words('Verdil', 120, '#fff')),
  },
  'zentaro-logo.png': { width: 600, height: 200, html: ground('transparent', words('Zentaro', 110, '#222')) },
  'american-express.png': card('#006fcf', 'brand:americanexpress'),
  'master-card.png': card('#2b2b2b', 'brand:mastercard'),
  'visa.png': card('#1a1f71', 'brand:visa'),
}

/**
 * The first icon is drawn at 320 in the middle part, the others at 130 around it. For 'pizzeria'
 * that is a large pizza, with the tomato at the top left, the cheese at the top right and the herb
 * at the bottom right.
 */
function scene(colours: string, [main = '', ...others]: string[]): Picture {
  // One place for each small icon, in their order. There are three, so a shop may name at most
  // four icons; a fifth would need another place here.
  const places = ['left: 60px; top: 40px', 'right: 70px; top: 70px', 'right: 110px; bottom: 40px']
  const around = others.map(
    (name, i) => `<div style="position: absolute; ${places[i]}; opacity: .9">${icon(name, 130)}</div>`,
  )
  return {
    width: 900,
    height: 500,
    html: ground(`linear-gradient(135deg, ${colours})`, icon(main, 320) + around.join('')),
  }
}

/**
 * The logo is turned white whatever its own colour, so the ground must be dark enough to show it.
 */
function card(colour: string, brand: string): Picture {
  return { width: 240, height: 150, html: ground(colour, white(icon(brand, 110)), 20) }
}

function white(drawing: string): string {
  // The first filter makes every colour black, the second turns black into white, and transparent
  // parts stay transparent. A drawing with filled areas would become a mere white patch, which is
  // why the white logos use the bag made of lines.
  return `<div style="filter: brightness(0) invert(1)">${drawing}</div>`
}

/**
 * The text goes into the markup as it stands, so a name with < or & would have to be escaped by
 * the caller. The typeface and its weight come from STYLE.
 */
function words(text: string, size: number, colour: string): string {
  return `<b style="font-size: ${size}px; color: ${colour}">${text}</b>`
}

/**
 * Found the way Node finds packages, starting from this module, so it doesn't matter where the
 * package folder lies.
 */
const font = createRequire(import.meta.url).resolve(
  '@fontsource/montserrat/files/montserrat-latin-800-normal.woff2',
)
/**
 * The font is put into the style as base64, so the page that is drawn needs no file or network for
 * it. The weight in the body must be the 800 that the font is declared with.
 */
const STYLE = `
  @font-face { font-family: Montserrat; font-weight: 800; src: url(data:font/woff2;base64,${readFileSync(font, 'base64')}) }
  body { font: 800 20px Montserrat }
`

/**
 * The first two arguments are the program and the script; names start at the third.
 */
const names = process.argv.slice(2)
/**
 * Without names everything is drawn. Names must be those of the files with their ending:
 * 'pizzeria.jpg' draws that one, while 'pizzeria' fits nothing and raises no error here. The same
 * names are applied to the icons and to the pictures.
 */
const wanted = (pictures: Record<string, Picture>): Record<string, Picture> =>
  names.length === 0
    ? pictures
    : Object.fromEntries(Object.entries(pictures).filter(([file]) => names.includes(file)))
// The folders are relative, so the command must be run from the top of the project. The icons hold
// no words and therefore go without STYLE.
await drawPictures('app/served/icons', wanted(appIcons((size) => icon(BAG, size), '#ffc700')))
await drawPictures('app/served/pictures', wanted(PICTURES), STYLE)
