// Makes the style sheet of one platform from the published kit's common one. It replaces the kit's class names by ours
// and its colours by those of our theme. A grey becomes a mixture of the text's colour and the surface's. Dark mode
// needs nothing else.

import postcss from 'postcss'
import type { Declaration, Rule } from 'postcss'

export type Platform = 'ios' | 'md'

/**
 * Parts of the kit that aren't needed: other widgets, icons that have their own sheet, and colours that are calculated
 * from others.
 */
const UNUSED =
  /\.ion-(md|ios|logo)-|swiper|(\.|ion-)slide|hairlines|fab\b|infinite|reorder|statusbar|pane-side:not|ion-(img|footer::|header::)|\[(push|pull|text-[^w]|margin)|\bwp\b|rtl|:host|::?-m|-(primary|secondary|danger|light|dark)(?![a-z])/

/** The kit finds these elements by a class. Ours only have the tag. */
const TAGS =
  'alert action-sheet loading modal popover backdrop page header footer content title list list-header label note badge item-divider split-pane tabs tabbar card card-content card-header card-title ' +
  'chip checkbox radio toggle range input select datetime searchbar segment'

const OUR_WORDS: ReadonlyMap<string, string> = new Map([
  ...TAGS.split(' ').flatMap((name): [string, string][] => [
    [`.${name}`, `ion-${name}`],
    [`.ion-${name}`, `ion-${name}`],
  ]),
  ['.picker', 'ion-picker-cmp'],
  ['.bar-buttons', 'ion-buttons'],
  ['.button-effect', 'ion-button-effect'],
  ['.scroll-content', 'scroll-content'],
  ['.tab-highlight', 'tab-highlight'],
  ['.item-block', '.item'],
  ['.menu-enabled', ''],
  ['.alert-button-group-vertical', '.alert-button-group.vertical'],
  ['[expandable]', '.button-expandable'],
  ['[icon-only]', '.button-icon-only'],
  ['[icon-start]', '.button-icon-left'],
  ['[icon-end]', '.button-icon-right'],
  ['.bar-button-icon-start', '.bar-button-icon-left'],
  ['.bar-button-icon-end', '.bar-button-icon-right'],
])

/** Most selectors of the kit begin with the app's node, its direction or the platform. */
const PREFIX = /^(\[dir="?ltr"?\]|ion-app(\.\w+)?|\.(md|ios|toast(-\w+)?)) /
/** Most class names of the kit end with the platform's name. */
const ENDING = /(\.(?!spinner|searchbar-\w+-cancel)[\w-]+?)-(md|ios)(?!\w)/g

/** The rules are in a layer. So those of our widgets win over them, and the app's own win over both. */
export function platformSheet(css: string, platform: Platform): string {
  const other = new RegExp(String.raw`\.(?!spinner)[\w-]*\b${platform === 'md' ? 'ios' : 'md'}\b`)
  const sheet = postcss.parse(css)
  sheet.walkAtRules(/font-face|charset|-webkit/, (rule) => void rule.remove())
  sheet.walkRules((rule) => {
    if (rule.parent && 'name' in rule.parent && rule.parent.name === 'keyframes') return
    const selectors = rule.selectors.filter((selector) => !UNUSED.test(selector) && !other.test(selector))
    if (selectors.length === 0) rule.remove()
    else {
      rule.selectors = selectors.map(inOurWords)
      translateColours(rule)
    }
  })
  return `@layer kit,widgets;@layer kit{${sheet.toString()}}`
}

function inOurWords(selector: string): string {
  return selector
    .replace(PREFIX, '')
    .replace(ENDING, '$1')
    .replace(/\.[\w-]+|\[(icon-\w+|expandable)\]/g, (word) => OUR_WORDS.get(word) ?? word)
    .replace('.bar-button.button-icon', '.bar-button-icon')
    .replace(/ion-toggle\.toggle-checked( \.toggle-icon)?/, '.toggle-checked')
}

function translateColours(rule: Rule): void {
  const isOnTint = rule.toString().includes('#327eff') || /checked .*inner/.test(rule.selector)
  rule.walkDecls((declaration) => {
    const { prop, value } = declaration
    // The kit changes the page's unit for text, which would affect all other sheets. It also repeats rules for old
    // browsers.
    if (value === '62.5%' || /^-(webkit-[^at]|m)/.test(prop) || /^-[wm]/.test(value)) declaration.remove()
    else declaration.value = translated(declaration, isOnTint && !rule.selector.includes('backdrop'), rule)
  })
}

function translated({ prop, value }: Declaration, isOnTint: boolean, { selector }: Rule): string {
  const sized = value
    .replace(/([\d.]+)rem/g, (_, size: string) => `${Number(size) / 1.6}rem`)
    .replace(/(?<=inset.*)#327eff/, 'var(--tint)')
  const isColour = /^(color|fill|stroke|background|border)/.test(prop) && !value.includes('url')
  if (!isColour || selector.includes('backdrop')) return sized
  return sized
    .replace('white', '#fff')
    .replace(/#\w{3,6}|rgba?\([^)]*\)/g, (colour) => ourColour(colour, prop === 'color', isOnTint))
}

/** With a smaller part of the text's colour, the contrast would be less than 4.5 to 1. */
const READABLE = 65

function ourColour(colour: string, isText: boolean, isOnTint: boolean): string {
  const [red, , blue] = partsOf(colour) as [number, number, number]
  if (!isGrey(colour)) {
    if (red > blue) return 'var(--danger)'
    return isText ? 'var(--tint-text)' : 'var(--tint)'
  }
  return isOnTint && red === 255 ? 'var(--on-tint)' : ourGrey(colour, isText)
}

export function isGrey(colour: string): boolean {
  const parts = partsOf(colour).slice(0, 3)
  return Math.max(...parts) - Math.min(...parts) <= 40
}

/** The grey as a mixture of the text's colour and the surface's, which follows the dark look. */
export function ourGrey(colour: string, isText: boolean): string {
  const [red, green, blue, alpha] = partsOf(colour) as [number, number, number, number | undefined]
  const share = Math.round((alpha ?? 1 - (red + green + blue) / 765) * 100)
  const shown = isText && share > 12 ? Math.max(share, READABLE) : share
  const [from, to] = alpha ? [red > 200 ? 'surface' : 'text', 'transparent'] : ['text', 'var(--surface)']
  return `color-mix(in srgb, var(--${from}) ${shown}%, ${to})`
}

function partsOf(colour: string): number[] {
  if (!colour.startsWith('#')) return (colour.match(/[\d.]+/g) ?? []).map(Number)
  const digits = colour.length === 4 ? colour.replace(/\w/g, '$&$&') : colour
  return (digits.match(/\w\w/g) ?? []).map((pair) => parseInt(pair, 16))
}
