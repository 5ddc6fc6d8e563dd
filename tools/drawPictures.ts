// Draws the pictures in `resources/` and the icons of phones from icons and the app's font: `tsx tools/drawPictures.ts`. The
// pictures are kept with the sources, because mails, shared links and the projects for phones need real picture files. Names
// after the command draw only these.

import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { basename, join } from 'node:path'
import { chromium } from 'playwright-core'
import type { Page } from 'playwright-core'
import { findChromium } from '../common/programs'
import { drawIcon } from './styles/iconSets'

interface Picture {
  width: number
  height: number
  html: string
}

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

const NAME = 'Consegne in città'
const BAG = 'shopping-bags'
/** Only lines, so that it can be recognised in a single colour. */
const PLAIN_BAG = 'line:shopping-bag'

/** In the projects for phones. iPhones want no transparent corner. Of Android's, only the middle third is sure to be seen. */
const PHONE_ICONS: Record<string, Picture> = {
  'ios.png': { width: 1024, height: 1024, html: ground('#ffc700', icon(BAG, 560)) },
  'android.png': { width: 432, height: 432, html: ground('transparent', icon(BAG, 200)) },
  'splash.png': { width: 1366, height: 1366, html: ground('#ffc700', icon(BAG, 200)) },
}

const PICTURES: Record<string, Picture> = {
  ...Object.fromEntries(
    Object.entries(PHONE_ICONS).map(([name, picture]) => [`../shell/icons/${name}`, picture]),
  ),
  ...Object.fromEntries(
    Object.entries(SHOPS).map(([name, [colours, ...icons]]) => [`${name}.jpg`, scene(colours, icons)]),
  ),
  'logo.jpg': { width: 512, height: 512, html: ground('#ffc700', icon(BAG, 320)) },
  // Phones cut it to a circle or a square with round corners.
  'app-icon.png': { width: 512, height: 512, html: ground('#ffc700', icon(BAG, 280)) },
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

function scene(colours: string, [main = '', ...others]: string[]): Picture {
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

function card(colour: string, brand: string): Picture {
  return { width: 240, height: 150, html: ground(colour, white(icon(brand, 110)), 20) }
}

function ground(background: string, content: string, corner = 0): string {
  return `<main style="background: ${background}; border-radius: ${corner}px">${content}</main>`
}

function icon(name: string, size: number): string {
  return drawIcon(name).replace('<svg ', `<svg width="${size}" height="${size}" `)
}

function white(drawing: string): string {
  return `<div style="filter: brightness(0) invert(1)">${drawing}</div>`
}

function words(text: string, size: number, colour: string): string {
  return `<b style="font-size: ${size}px; color: ${colour}">${text}</b>`
}

async function draw(page: Page, file: string, { width, height, html }: Picture): Promise<void> {
  await page.setViewportSize({ width, height })
  await page.setContent(`<!doctype html><style>${STYLE}</style>${html}`)
  await page.evaluate(() => document.fonts.load('800 20px Montserrat').then(() => document.fonts.ready))
  const kind = file.endsWith('.jpg')
    ? ({ type: 'jpeg', quality: 82 } as const)
    : ({ omitBackground: true } as const)
  await page.screenshot({ path: join('resources', file), ...kind })
}

const font = createRequire(import.meta.url).resolve(
  '@fontsource/montserrat/files/montserrat-latin-800-normal.woff2',
)
const STYLE = `
  @font-face { font-family: Montserrat; font-weight: 800; src: url(data:font/woff2;base64,${readFileSync(font, 'base64')}) }
  body { margin: 0; font: 800 20px Montserrat }
  main { position: relative; display: flex; gap: 32px; align-items: center; justify-content: center; height: 100vh }
`

const browser = await chromium.launch({ executablePath: findChromium() })
const page = await browser.newPage()
const wanted = process.argv.slice(2)
for (const [file, picture] of Object.entries(PICTURES))
  if (wanted.length === 0 || wanted.includes(basename(file))) await draw(page, file, picture)
await browser.close()
