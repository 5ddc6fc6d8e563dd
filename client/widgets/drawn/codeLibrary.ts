// The library for QR codes. It is loaded when the first code is seen.

import { encode } from 'uqr'
import type { CodeSettings } from './qrCode'

const SVG = 'http://www.w3.org/2000/svg'
const SIZE = 256
/** Readers need so many light dots around the code. */
const MARGIN = 4

/** Throws when the text is too long for a code. */
export function drawCode({ text = ' ', width, height, dark, light, level = 'H' }: CodeSettings): SVGElement {
  const { data, size } = encode(text, { ecc: level, border: MARGIN })
  const dots = data.flatMap((row, y) => row.flatMap((isDark, x) => (isDark ? [`M${x},${y}h1v1h-1z`] : [])))
  const picture = document.createElementNS(SVG, 'svg')
  const [back, code] = ['rect', 'path'].map((tag) => document.createElementNS(SVG, tag))
  set(picture, { viewBox: `0 0 ${size} ${size}`, width: width ?? SIZE, height: height ?? SIZE })
  set(picture, { 'shape-rendering': 'crispEdges' })
  set(back!, { width: size, height: size, fill: light ?? '#fff' })
  set(code!, { d: dots.join(''), fill: dark ?? '#000' })
  picture.append(back!, code!)
  return picture
}

function set(node: Element, attributes: Readonly<Record<string, string | number>>): void {
  for (const [name, value] of Object.entries(attributes)) node.setAttribute(name, String(value))
}
