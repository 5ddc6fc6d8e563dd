// Sets the theme's colours as custom properties of the page. The style sheets make all other colours from them. In dark
// mode the colours are lighter, unless the theme names dark ones.

import { COLOURS } from '../../../common/widgetTable'

export type Theme = Readonly<Record<string, unknown>>

const USUAL: ReadonlyMap<string, string> = new Map([
  ['primary', '#387EF5'],
  ['secondary', '#32DB64'],
  ['danger', '#F53D3D'],
  ['light', '#F4F4F4'],
  ['dark', '#222222'],
  ['bright', '#FFC125'],
  ['vibrant', '#663399'],
  ['focus', '#3d81f8'],
])
const USUAL_SHARE = 0.3

export function setThemeColours(page: HTMLElement, theme: Theme, isDark: boolean): void {
  for (const name of [...COLOURS, 'focus']) {
    const colour = getThemeColor(theme, name, isDark)
    if (colour) page.style.setProperty(`--${name}`, colour)
    else page.style.removeProperty(`--${name}`)
  }
}

/** Nothing when the style sheet's own colour is used. */
export function getThemeColor(theme: Theme, name: string, isDark: boolean): string | undefined {
  const colour = textOf(theme[name])
  if (!isDark) return colour
  const dark = textOf(theme[`dark${name.charAt(0).toUpperCase()}${name.slice(1)}`])
  if (dark) return dark
  const share = theme.darkPercent === undefined ? USUAL_SHARE : Number(theme.darkPercent)
  return shadeRGBColor(colour ?? USUAL.get(name) ?? '', share)
}

/**
 * Makes a colour such as "#3d81f8" or "rgb(61, 129, 248)" lighter. `share`: the part of the way to white; below 0, to
 * black.
 */
export function shadeRGBColor(colour: string, share: number): string {
  const isHex = colour.startsWith('#')
  const parts = isHex
    ? colour.match(/[\da-f]{2}/gi)?.map((pair) => parseInt(pair, 16))
    : colour.match(/\d+/g)?.map(Number)
  if (parts?.length !== 3 || Number.isNaN(share)) return colour
  const target = share < 0 ? 0 : 255
  const shaded = parts.map((part) => part + Math.round((target - part) * Math.abs(share)))
  return isHex
    ? `#${shaded.map((part) => part.toString(16).padStart(2, '0')).join('')}`
    : `rgb(${shaded.join(', ')})`
}

function textOf(value: unknown): string | undefined {
  return typeof value === 'string' && value !== '' ? value : undefined
}
