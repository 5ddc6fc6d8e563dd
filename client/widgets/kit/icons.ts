// Draws icons by their names. They are letters of the icon font, or symbols of the newer icon set if the theme or the name
// asks for it.

import { createSvg, loadSvg } from '../../widget'
import type { Client } from '../../widget'
import { newNames } from './iconNames'
import { platformOf } from './platform'

const SYMBOL = 'svg_'
const NEWER_SET = 'ionic/icons.svg'

export function getIconSet(client: Client): string {
  const { iconSet } = client.mainFrame.theme ?? {}
  return typeof iconSet === 'string' && iconSet !== '' ? iconSet : platformOf(client)
}

/** The class words that show the icon. A name that already is a list of class words is left as it is. */
function getIconClass(client: Client, name: string): string {
  if (name === '' || name.indexOf(' ') > 0) return name
  return /^(md|ios|logo)-/.test(name) ? `ion-${name}` : `ion-${getIconSet(client)}-${name}`
}

/** Shows the icon on the node. `words`: the icon's own class words. */
export function setIcon(client: Client, node: HTMLElement, name: string, words = ''): void {
  // The button or the text beside the icon says what it means.
  node.setAttribute('aria-hidden', 'true')
  node.className = [words, drawIcon(client, node, name)].filter(Boolean).join(' ')
}

/** The letters of the font that have an outlined form there, too. */
const OUTLINED =
  /^((ios|md)-)?((add|checkmark|close|help|information|remove)-circle|checkbox|cloud|notifications|square|star)$/

/**
 * Draws the icon, or its outline. Gives the class words that show it. A symbol is drawn into the node and needs none.
 */
export function drawIcon(client: Client, node: HTMLElement, name: string, isOutline = false): string {
  const symbol = symbolOf(client, name, isOutline)
  if (!symbol) {
    node.replaceChildren()
    if (!isOutline || name === '') return getIconClass(client, name)
    return OUTLINED.test(name)
      ? getIconClass(client, `${name}-outline`)
      : `${getIconClass(client, name)} hollow`
  }
  node.replaceChildren(createSvg('svg', {}, createSvg('use', { href: `#${symbol}` })))
  return ''
}

/** Whether the theme asks for the newer icon set, whose icons are symbols with other names. */
export function hasNewerIcons({ mainFrame }: Client): boolean {
  return mainFrame.theme?.ionIcons === '5'
}

const pagesWithSet = new WeakSet<Client>()

/** The icons that are drawn already appear with it. */
function loadNewerSet(client: Client): void {
  if (pagesWithSet.has(client)) return
  pagesWithSet.add(client)
  loadSvg(client, NEWER_SET).catch((error: unknown) => {
    console.error('The icons did not load:', error)
    // The next icon asks again.
    pagesWithSet.delete(client)
  })
}

function symbolOf(client: Client, name: string, isOutline: boolean): string | undefined {
  const { theme = {} } = client.mainFrame
  const isNewer = hasNewerIcons(client)
  let symbol = name.startsWith(SYMBOL) ? name.slice(SYMBOL.length) : undefined
  if (isNewer || symbol !== undefined) loadNewerSet(client)
  if (symbol === undefined && isNewer && name !== '' && !name.includes(' ')) {
    const swapped = theme[`icon-${name}`]
    const wanted = typeof swapped === 'string' && swapped !== '' ? swapped : name
    symbol = newNames.get(wanted) ?? wanted
  }
  // Logos have only one form.
  if (!symbol || /^logo-|-(sharp|outline)$/.test(symbol)) return symbol
  if (isOutline) return `${symbol}-outline`
  const set = getIconSet(client)
  return set === 'md' || set === 'ios' ? symbol : `${symbol}-${set}`
}
