// Applies an element's `style` property: single styles, or the node's whole inline style as text.

import { inverse, transStyleMap } from '../../common/protocol'
import { unCamelCase } from '../../common/texts'
import { isRecord, parseJson } from '../../common/values'
import { absStyle, requireAbs } from '../browser/addresses'
import type { Client } from '../client'
import type { Element } from './element'
import { changeStyles } from './visibility'

const IMPORTANT = '!important'
/** Descriptions of new elements have short names for the most common styles. */
const STYLES = inverse(transStyleMap)

/** An animation's styles go to the outermost node, because that is the one that moves. */
export function applyStyle(element: Element, style: unknown, fromAnimation = false): void {
  const node = fromAnimation ? element.getRootObject() : element.domObj
  // Other texts are plain CSS.
  const styles = typeof style === 'string' && style.startsWith('{') ? parseJson(style) : style
  changeStyles(element, node, () => {
    if (isRecord(styles)) setStyles(element.client, node, styles)
    else node.style.cssText = typeof style === 'string' ? style : ''
  })
  // Plain CSS has taken the place of all styles, also of those that put a row where it belongs.
  if (!isRecord(styles) && element.rownum !== undefined) element.updateListPosition()
}

function setStyles(client: Client, { style }: HTMLElement, styles: Record<string, unknown>): void {
  for (const short in styles) {
    const name = STYLES.get(short) ?? short
    const given = styles[short]
    const value = typeof given === 'string' && requireAbs(client, name) ? absStyle(client, given) : given
    if (typeof value === 'string' && value.indexOf(IMPORTANT) > 0) {
      style.setProperty(dashed(name), value.replace(IMPORTANT, '').trim(), 'important')
    } else if (name.includes('-')) {
      style.setProperty(name, value as string | null)
    } else {
      ;(style as unknown as Record<string, unknown>)[name] = value
    }
  }
}

/** `webkitMaskImage` gives "-webkit-mask-image". */
function dashed(name: string): string {
  return unCamelCase(name).replace(/^(?=(?:webkit|moz|ms)-)/, '-')
}
