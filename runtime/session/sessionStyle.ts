// The app's look as the device of this session gets it.

import { transStyleMap } from '../../common/protocol'
import type { RequirementList } from '../../common/screens'
import type { Session } from './session'
import { styleEntries } from '../view/elementWrapper'
import { RemElem } from '../view/remElem'
import {
  firstStatementValue,
  replaceKeys,
  replaceNoDollarParams,
  replaceParameters,
} from '../view/styleStatements'

/**
 * What an app says of its look. In the style sheet, "$" with the name of a theme entry stands for the entry's value.
 */
export interface StylePayload {
  css: string
  /** SVG documents to place in the page. */
  svg?: readonly string[]
  /** Files that the renderer loads first. */
  req?: RequirementList
}

/** The renderer's icon for a lost connection to its session. It must be there before. */
const LOST_SIGN: RequirementList = { 'svgdefs.svg': { type: 'svg', name: 'svgdefs.svg' } }

/**
 * Sends the style and the viewport, which the page needs before it can show anything. A renderer that has them is left
 * alone.
 */
export function sendStyle(session: Session): void {
  if (session.styleDefined) return
  session.styleDefined = true
  const { css = '', svg = [], req = {} } = session.stylePayload?.() ?? {}
  const { theme } = session
  const files = replaceKeys(session.runsLocally() ? req : { ...LOST_SIGN, ...req }, theme)
  const content = { css: session.customizeStyle(css), svg, req: files, theme: { ...theme } }
  session.sendCommands([{ id: 'loadStyle', cnt: content }])
  session.device.sendViewport()
}

/** Takes theme entries. The style sheet is sent again after any change, and after a call without entries. */
export function updateTheme(session: Session, entries?: Readonly<Record<string, unknown>>): void {
  Object.assign(session.theme, entries)
  session.sendCommands([{ id: 'updateTheme', cnt: { theme: { ...session.theme } } }])
  if (entries && Object.keys(entries).length === 0) return
  session.styleDefined = false
  session.defineStyle()
  renewStyles(session, entries ?? session.theme)
}

/** Elements whose own styles name these entries get the new values, too. */
function renewStyles({ eleMap, elementChanges }: Session, entries: Readonly<Record<string, unknown>>): void {
  const isNamed = (value: unknown): boolean =>
    typeof value === 'string' && Object.hasOwn(entries, value.replace('$', ''))
  for (const element of eleMap.values()) {
    if (!(element instanceof RemElem) || !element.obs) continue
    const style = styleEntries(element) ?? {}
    const names = Object.keys(style).filter((name) => isNamed(style[name]))
    if (names.length > 0) elementChanges.add(element, 'style', names)
  }
}

export function customizeStyle({ style, theme, device }: Session, css: string): string {
  const texts = Object.entries(theme).filter(
    (entry): entry is [string, string] => typeof entry[1] === 'string',
  )
  return replaceParameters(replaceNoDollarParams(css, style, device), new Map(texts), device)
}

/** The name of a style property on this device. Nothing when none of its alternatives applies. */
export function findStylePropValue(
  { style, device }: Session,
  property: string,
  shortNames: boolean,
): string | undefined {
  const alternatives = style.get(property)
  if (alternatives === undefined) return (shortNames && transStyleMap.get(property)) || property
  return firstStatementValue(alternatives, device) ?? undefined
}
