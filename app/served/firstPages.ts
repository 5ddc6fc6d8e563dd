// Writes the pages into which the host puts the first look of a town, one for iPhones and iPads and one for all others.
// Each has the style rules of the first look with it, so that the browser can show it before anything else has come.

import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import postcss from 'postcss'
import type { ChildNode, Container } from 'postcss'
import subsetFont from 'subset-font'
import { getThemeColor } from '../../client/widgets/kit/themeColours'
import { replaceNames } from '../../common/texts'
import { COLOURS } from '../../common/widgetTable'
import { resMap } from '../resMap'
import { homeLook } from '../screens/catalogue/homeLook'
import { iconFontRules } from '../style/iconFont'
import { THEME } from '../style/theme'
import { createTheme } from '../../runtime/device/theme'
import { currentSheet } from '../../tools/styles/sheets'

const theme = { ...createTheme(), ...THEME }
const PLATFORMS = { ios: 'platform-ios', md: 'platform-android' }
const SHOP = {
  nome: 'x',
  nomeBreve: 'x',
  immagine: 'x',
  indirizzo: 'x',
  indicazioni: 'x',
  orari: 'x',
  apertura: 'x',
  chiuso: true,
  consegne: (['Domicilio', 'Asporto', 'Prenotazione'] as const).map((tipo) => ({ tipo, costo: 'x' })),
  categorie: [{ nome: 'x', icona: 'x' }],
  vuoto: 'x',
}
const ICON_FONTS = { icomoon: resMap.get('icomoon-woff')!, Ionicons: 'ionic/ionicons-common.woff2' }
/** A home screen that has everything. */
const EXAMPLE = {
  logo: 'x',
  categorie: [{ titolo: 'x', icona: 'x' }],
  negozi: [SHOP],
  banner: [{ nome: 'x', descrizione: 'x', immagine: 'x', apre: true }],
  rows: '',
}

/** The rules of each platform with the sheet that they come from. Choosing them takes longer than all the rest. */
const made = new Map<string, { sheet: string; rules: string }>()

/** Must be called when the page and the sheets of the widgets have been written. */
export async function writeFirstPages(publicFolder: string): Promise<void> {
  const folder = join(publicFolder, '../pages')
  const [page, own, { css }] = await Promise.all([
    readFile(join(publicFolder, 'index.html'), 'utf8'),
    readFile('client/firstLook/firstLook.css', 'utf8'),
    currentSheet('app/style/app.scss'),
    mkdir(folder, { recursive: true }),
  ])
  for (const [platform, word] of Object.entries(PLATFORMS) as ['ios' | 'md', string][]) {
    const kit = await readFile(join(publicFolder, `client/ionic/${platform}.css`), 'utf8')
    const sheet = [
      kit.replaceAll('url(ionicons', 'url(ionic/ionicons'),
      replaceNames(css, '$', theme, '\\b'),
      iconFontRules(),
    ].join('\n')
    const body = (
      look: string,
    ): string => `<div id="app-ui" class="dark-mode ${word}" style="visibility: hidden">
      <div id="first-look"><style>${themeColours()}</style>${look}</div>
    </div>`
    const markup = `<html><body>${body(homeLook(EXAMPLE, platform))}`
    const last = made.get(platform)
    const rules =
      last?.sheet === sheet ? last.rules : await withOwnIcons(usedRules(sheet, markup), publicFolder)
    made.set(platform, { sheet, rules })
    await writeFile(
      join(folder, `first-${platform}.html`),
      page
        .replace('<title>', () => `<style>${rules}${own}</style>\n    <title>`)
        .replace(/<div id="app-ui".*<\/div>/, () => body('<!-- first look -->')),
    )
  }
}

/** The few icons are part of the page, so that they never show as empty boxes. */
async function withOwnIcons(css: string, publicFolder: string): Promise<string> {
  const escapes = /\\([0-9a-f]{4})/g
  const letters = css.replace(escapes, (_, code: string) => String.fromCodePoint(Number.parseInt(code, 16)))
  const icons = [...new Set(letters.match(/[\uE000-\uF8FF]/g))].join('')
  const rules = Object.entries(ICON_FONTS).map(async ([family, path]) => {
    const font = await readFile(join(publicFolder, 'client', path))
    const data = Buffer.from(await subsetFont(font, icons, { targetFormat: 'woff2' })).toString('base64')
    // Where the network is slow, browsers show the boxes all the same, unless the font forbids it.
    return `@font-face{font-family:${family};src:url(data:font/woff2;base64,${data});font-display:block}`
  })
  return [css, ...(await Promise.all(rules))].join('')
}

/** The rules that may concern the markup: all names in their selectors occur in it. */
function usedRules(css: string, markup: string): string {
  const words = new Set(markup.match(/[\w-]+/g))
  const concerns = (selector: string): boolean =>
    (selector.replace(/::?[\w-]+(\((\([^)]*\)|[^()])*\))?|"[^"]*"/g, '').match(/[a-z][\w-]*/gi) ?? []).every(
      (name) => words.has(name),
    )
  const sheet = postcss.parse(css)
  sheet.walkComments((comment) => void comment.remove())
  // Other letters come with the app, and the icons are added later.
  sheet.walkAtRules('font-face', (rule) => {
    if (!rule.toString().includes('montserrat-basic')) rule.remove()
  })
  sheet.walkRules((rule) => {
    if (rule.parent?.type === 'atrule' && /keyframes/.test((rule.parent as { name?: string }).name ?? ''))
      return
    const selectors = rule.selectors.filter(concerns)
    if (selectors.length > 0) rule.selectors = selectors
    else rule.remove()
  })
  const text = (): string => sheet.toString()
  sheet.walkAtRules(/keyframes/, (rule) => {
    if (!new RegExp(String.raw`animation[^;}]*\b${rule.params}\b`).test(text())) rule.remove()
  })
  removeEmpty(sheet)
  return text()
}

function removeEmpty(container: Container): void {
  container.each((node: ChildNode) => {
    if (!('nodes' in node) || !node.nodes) return
    removeEmpty(node)
    if (node.nodes.length === 0) node.remove()
  })
}

/** As the page sets them when the theme has come. They go with the look, so that a light theme doesn't keep them. */
function themeColours(): string {
  const colours = [...COLOURS, 'focus'].map((name) => `--${name}:${getThemeColor(theme, name, true)}`)
  return `:root{${colours.join(';')}}`
}
