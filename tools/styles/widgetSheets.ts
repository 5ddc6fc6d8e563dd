// Writes the style sheets of the mobile widgets, one for each platform, and the icons that both use: two fonts, and the
// symbols of a newer set for themes that ask for it.

import { transform } from 'esbuild'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import subsetFont from 'subset-font'
import { platformSheet } from './platformSheet'
import type { Platform } from './platformSheet'
import { currentSheet } from './sheets'

const OWN_SHEET = 'client/widgets/ionic/style/ionic.scss'
const COMMON_ICONS = new Set([
  'add',
  'arrow-back',
  'arrow-down',
  'arrow-dropdown',
  'arrow-forward',
  'checkmark',
  'checkmark-circle',
  'close',
  'close-circle',
  'home',
  'list',
  'menu',
  'more',
  'remove',
  'search',
  'star',
])
const PLATFORMS: readonly Platform[] = ['ios', 'md']

export async function writeWidgetSheets(publicFolder: string): Promise<void> {
  const folder = join(publicFolder, 'client/ionic')
  await mkdir(folder, { recursive: true })
  const [kit, own, icons] = await Promise.all([
    readFile(join(packageFolder('ionic-angular'), 'css/ionic.css'), 'utf8'),
    currentSheet(OWN_SHEET),
    writeIconFonts(folder),
    writeSymbols(join(folder, 'icons.svg')),
  ])
  await Promise.all(
    PLATFORMS.map((platform) =>
      writeSheet(join(folder, `${platform}.css`), icons + platformSheet(kit, platform) + own.css),
    ),
  )
}

/**
 * Writes two icon fonts and returns their rules. The small font is enough for most screens. The whole one is loaded when
 * another icon is first needed.
 */
async function writeIconFonts(folder: string): Promise<string> {
  const icons = join(packageFolder('ionicons'), 'dist')
  const [css, font] = await Promise.all([
    readFile(join(icons, 'css/ionicons.css'), 'utf8'),
    readFile(join(icons, 'fonts/ionicons.woff2')),
  ])
  const letters = [...css.matchAll(/\.(ion-[\w-]+):before\s*\{\s*content:\s*"(.)"/gu)].map(
    ([, name = '', letter = '']) => ({ name, letter }),
  )
  const common = letters.filter(({ name }) => COMMON_ICONS.has(name.replace(/^ion-((ios|md)-)?/, '')))
  const sheet = `@font-face{font-family:Ionicons;src:url(ionicons.woff2) format("woff2");font-display:block}
@font-face{font-family:Ionicons;src:url(ionicons-common.woff2) format("woff2");font-display:block;
unicode-range:${common.map(({ letter }) => `U+${letter.codePointAt(0)!.toString(16)}`).join()}}
ion-icon::before{font-family:Ionicons;font-style:normal;font-weight:normal;line-height:1;display:inline-block}
${letters.map(({ name, letter }) => `.${name}::before{content:"${letter}"}`).join('\n')}`
  const text = common.map(({ letter }) => letter).join('')
  const commonFont = await subsetFont(font, text, { targetFormat: 'woff2' })
  await Promise.all([
    writeFile(join(folder, 'ionicons-common.woff2'), commonFont),
    writeFile(join(folder, 'ionicons.woff2'), font),
  ])
  return sheet
}

interface IconCollection {
  readonly icons: Readonly<Record<string, Icon>>
  /** The size of an icon that names none. */
  readonly width: number
}

interface Icon {
  readonly body: string
  readonly width?: number
  readonly height?: number
  readonly hidden?: boolean
}

/** The collection also has the icons of older sets, as hidden ones. */
async function writeSymbols(path: string): Promise<void> {
  const file = join(packageFolder('@iconify-json/ion'), 'icons.json')
  const { icons, width: usual } = JSON.parse(await readFile(file, 'utf8')) as IconCollection
  const symbols = Object.entries(icons)
    .filter(([, { hidden }]) => !hidden)
    .map(
      ([name, { body, width = usual, height = usual }]) =>
        `<symbol id="${name}" viewBox="0 0 ${width} ${height}">${body}</symbol>`,
    )
  await writeFile(path, `<svg xmlns="http://www.w3.org/2000/svg" display="none">${symbols.join('')}</svg>`)
}

async function writeSheet(path: string, css: string): Promise<void> {
  const { code } = await transform(css, { loader: 'css', minify: true })
  await writeFile(path, code)
}

function packageFolder(name: string): string {
  return dirname(createRequire(import.meta.url).resolve(`${name}/package.json`))
}
