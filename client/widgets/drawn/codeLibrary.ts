// The library for QR codes. It is loaded when the first code is seen.

import '../kit/shared'
import { encode } from 'uqr'
import { createSvg } from '../../widget'
import type { CodeSettings } from './qrCode'

const SIZE = 256
/** Readers need so many light dots around the code. */
const MARGIN = 4

/** Throws when the text is too long for a code. */
export function drawCode({ text = ' ', width, height, dark, light, level = 'H' }: CodeSettings): SVGElement {
  const { data, size } = encode(text, { ecc: level, border: MARGIN })
  const dots = data.flatMap((row, y) => row.flatMap((isDark, x) => (isDark ? [`M${x},${y}h1v1h-1z`] : [])))
  return createSvg(
    'svg',
    {
      viewBox: `0 0 ${size} ${size}`,
      width: width ?? SIZE,
      height: height ?? SIZE,
      'shape-rendering': 'crispEdges',
    },
    createSvg('rect', { width: size, height: size, fill: light ?? '#fff' }),
    createSvg('path', { d: dots.join(''), fill: dark ?? '#000' }),
  )
}
