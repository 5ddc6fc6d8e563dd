// Makes a published kit's sheet fit into a page that has others. Its rules reach only the nodes of its own widgets, and its
// greys follow the dark look.

import postcss from 'postcss'
import type { ChildNode, Rule } from 'postcss'
import { isGrey, ourGrey } from './platformSheet'

const COLOUR = /#[\da-f]{3,6}\b|rgba?\([^)]*\)|\b(white|black)\b/gi
const NAMED: ReadonlyMap<string, string> = new Map([
  ['white', '#fff'],
  ['black', '#000'],
])
/** Pseudo-elements stay at the end of a selector. */
const LAST = /(::?(before|after|placeholder|selection|-(moz|ms|webkit)-[\w-]+))?$/

/** `kit`: the name that the widgets' nodes carry. */
export function kitSheet(css: string, kit: string): string {
  const sheet = postcss.parse(css)
  sheet.walkAtRules(/^(font-face|charset)$/, (rule) => void rule.remove())
  sheet.walkRules((rule) => {
    if (rule.parent && 'name' in rule.parent && /keyframes/.test(rule.parent.name)) return
    rule.selectors = rule.selectors.map((selector) => ownNodes(selector, kit))
    if (isInLayer(rule, 'kit')) followLook(rule)
  })
  return sheet.toString()
}

/** Links that lead nowhere are buttons here. */
const LINKS = /([> ] ?li) ?> ?a(?![\w-])/g

/** A rule for a bare tag holds for widgets alone, one with a class word also for the nodes inside them. */
function ownNodes(selector: string, kit: string): string {
  const inside = selector.includes('.') ? `,[kit=${kit}] :not([id])` : ''
  return selector.replace(LINKS, '$1>:is(a,button,span)').replace(LAST, `:where([kit=${kit}]${inside})$1`)
}

/** Our own rules, and the colours that designs choose, are in another layer. */
function isInLayer({ parent }: ChildNode, name: string): boolean {
  if (!parent || parent.type === 'root') return false
  const isLayer = 'name' in parent && parent.name === 'layer' && parent.params === name
  return isLayer || isInLayer(parent as ChildNode, name)
}

function followLook(rule: Rule): void {
  let isColoured = false
  rule.walkDecls(/^background/, ({ value }) => {
    isColoured ||= (value.match(COLOUR) ?? []).some((colour) => !isGrey(NAMED.get(colour) ?? colour))
  })
  rule.walkDecls(/color|background|border|fill/, (declaration) => {
    const isText = declaration.prop === 'color'
    if (isText && isColoured) return
    declaration.value = declaration.value.replace(COLOUR, (found) => {
      const colour = NAMED.get(found) ?? found
      return isGrey(colour) ? ourGrey(colour, isText) : found
    })
  })
}
