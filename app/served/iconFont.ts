// Makes the icon font from its drawings, in all formats that browsers need.

import { Readable } from 'node:stream'
import { text } from 'node:stream/consumers'
import svg2ttf from 'svg2ttf'
import { SVGIcons2SVGFontStream } from 'svgicons2svgfont'
import ttf2eot from 'ttf2eot'
import ttf2woff from 'ttf2woff'
import type { ICON_FONT_FORMATS } from '../resMap'
import { BACK, GLYPHS, MENU } from '../style/iconFont'
import { drawGlyph } from '../../tools/styles/iconSets'

type Format = (typeof ICON_FONT_FORMATS)[number]

export async function buildIconFont(): Promise<Record<Format, Uint8Array | string>> {
  const stream = new SVGIcons2SVGFontStream({
    fontName: 'icomoon',
    fontHeight: 1024,
    normalize: true,
  })
  const font = text(stream)
  for (const [name, { code, icon }] of [...GLYPHS, ['back', BACK] as const, ['menu', MENU] as const]) {
    const metadata = { name, unicode: [String.fromCodePoint(code)] }
    stream.write(Object.assign(Readable.from([drawGlyph(icon)]), { metadata }))
  }
  stream.end()
  const svg = await font
  // Without a fixed time, the same drawings would give a different file each time.
  const ttf = svg2ttf(svg, { ts: 0 }).buffer
  return { svg, ttf, eot: ttf2eot(ttf), woff: ttf2woff(ttf) }
}
