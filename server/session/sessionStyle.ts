// The app's look as the device of this session gets it.

import { transStyleMap } from '../../common/protocol'
import type { RequirementList } from '../../common/screens'
import type { Session } from './session'
import { firstStatementValue, replaceKeys, replaceNoDollarParams, replaceParameters } from './styleStatements'

/** What an app says of its look. "$" and the name of a theme entry stand for its value in the style sheet. */
export interface StylePayload {
  css: string
  /** SVG documents to place in the page. */
  svg?: readonly string[]
  /** Files that the renderer loads first. */
  req?: RequirementList
}

/** Sends style and viewport, which the page needs to show anything, unless this renderer has them. */
export function sendStyle(session: Session): void {
  if (session.styleDefined) return
  session.styleDefined = true
  const { css = '', svg = [], req = {} } = session.stylePayload?.() ?? {}
  const { theme } = session
  const content = { css: session.customizeStyle(css), svg, req: replaceKeys(req, theme), theme: { ...theme } }
  session.sendCommands([{ id: 'loadStyle', cnt: content }])
  session.device.sendViewport()
}

/** Takes over theme entries. Any change, and a call without entries, sends the style sheet again. */
export function updateTheme(session: Session, entries?: Readonly<Record<string, unknown>>): void {
  Object.assign(session.theme, entries)
  session.sendCommands([{ id: 'updateTheme', cnt: { theme: { ...session.theme } } }])
  if (entries && Object.keys(entries).length === 0) return
  session.styleDefined = false
  session.defineStyle()
}

export function customizeStyle({ style, theme, device }: Session, css: string): string {
  const texts = Object.entries(theme).filter(
    (entry): entry is [string, string] => typeof entry[1] === 'string',
  )
  return replaceParameters(replaceNoDollarParams(css, style, device), new Map(texts), device)
}

/** The name under which the device knows a style property; nothing when none of its alternatives applies. */
export function findStylePropValue(
  { style, device }: Session,
  property: string,
  shortNames: boolean,
): string | undefined {
  const alternatives = style.get(property)
  if (alternatives === undefined) return (shortNames && transStyleMap.get(property)) || property
  return firstStatementValue(alternatives, device) ?? undefined
}
