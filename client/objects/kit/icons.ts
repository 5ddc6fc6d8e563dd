// Draws icons by name: as letters of the icon font, or as symbols of the newer icon set when the theme asks for it.

import type { Client } from '../../widget'
import { newNames } from './iconNames'
import { platformOf } from './platform'

const SYMBOL = 'svg_'
const SVG = 'http://www.w3.org/2000/svg'

export function getIconSet(client: Client): string {
  const { iconSet } = client.mainFrame.theme ?? {}
  return typeof iconSet === 'string' && iconSet !== '' ? iconSet : platformOf(client)
}

/** The class words that show the icon. A name that is a list of class words already stays as it is. */
export function getIconClass(client: Client, name: string): string {
  if (name === '' || name.indexOf(' ') > 0) return name
  return /^(md|ios|logo)-/.test(name) ? `ion-${name}` : `ion-${getIconSet(client)}-${name}`
}

/** Shows the icon on the node; `words` are class words of its own. */
export function setIcon(client: Client, node: HTMLElement, name: string, words = ''): void {
  // What an icon stands for is told by its button or its text.
  node.setAttribute('aria-hidden', 'true')
  node.className = [words, drawIcon(client, node, name)].filter(Boolean).join(' ')
}

/** Returns the class words with which the node shows the icon; a symbol is drawn into it and needs none. */
export function drawIcon(client: Client, node: HTMLElement, name: string): string {
  const symbol = symbolOf(client, name)
  if (!symbol) {
    node.replaceChildren()
    return getIconClass(client, name)
  }
  const svg = document.createElementNS(SVG, 'svg')
  const use = document.createElementNS(SVG, 'use')
  use.setAttribute('href', `#${symbol}`)
  svg.append(use)
  node.replaceChildren(svg)
  return ''
}

function symbolOf(client: Client, name: string): string | undefined {
  const { theme = {} } = client.mainFrame
  let symbol = name.startsWith(SYMBOL) ? name.slice(SYMBOL.length) : undefined
  if (symbol === undefined && theme.ionIcons === '5' && name !== '' && !name.includes(' ')) {
    const swapped = theme[`icon-${name}`]
    const wanted = typeof swapped === 'string' && swapped !== '' ? swapped : name
    symbol = newNames.get(wanted) ?? wanted
  }
  if (!symbol || /-(sharp|outline)$/.test(symbol)) return symbol
  const set = getIconSet(client)
  return set === 'md' || set === 'ios' ? symbol : `${symbol}-${set}`
}
