// Drawings from the icon packages, as SVG documents.

import { createRequire } from 'node:module'

interface IconSet {
  icons: Record<string, { body: string; width?: number; height?: number }>
  width?: number
  height?: number
}

const load = createRequire(import.meta.url)
const sets = {
  colourful: load('@iconify-json/fluent-emoji-flat/icons.json') as IconSet,
  line: load('@iconify-json/ph/icons.json') as IconSet,
  brand: load('@iconify-json/simple-icons/icons.json') as IconSet,
}

const LINE_COLOUR = '#c8553d'
const BRAND_COLOURS: Record<string, string> = { android: '#3ddc84', whatsapp: '#25d366' }

/** The icon of a resource: "pizza", "line:washing-machine" or "brand:android". */
export function drawIcon(icon: string): string {
  const [name = '', set] = icon.split(':').reverse()
  if (set === 'line') return drawing('line', `${name}-duotone`, LINE_COLOUR)
  if (set === 'brand') return drawing('brand', name, BRAND_COLOURS[name] ?? '#000')
  return drawing('colourful', name)
}

/** A plain icon of lines, in the form that a font needs. */
export function drawGlyph(name: string): string {
  return drawing('line', name, '#000')
}

/** A document with several icons. The page shows them by their ids, in the colour of the surrounding text. */
export function drawSprites(icons: ReadonlyMap<string, string>): string {
  const symbols = [...icons].map(([id, name]) => {
    const { viewBox, body } = findIcon('line', name)
    return `<symbol id="${id}" viewBox="${viewBox}">${body}</symbol>`
  })
  return `<svg xmlns="http://www.w3.org/2000/svg" style="display: none">${symbols.join('')}</svg>`
}

function drawing(set: keyof typeof sets, name: string, colour = ''): string {
  const { viewBox, body } = findIcon(set, name)
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${viewBox}">${body.replaceAll('currentColor', colour)}</svg>`
}

function findIcon(set: keyof typeof sets, name: string): { viewBox: string; body: string } {
  const { icons, ...size } = sets[set]
  const icon = icons[name]
  if (!icon) throw new Error(`The ${set} icons have no "${name}"`)
  const { width = size.width ?? 16, height = size.height ?? 16, body } = icon
  return { viewBox: `0 0 ${width} ${height}`, body }
}
