// The look of the app: a style sheet, SVG symbols and the options of the theme.

import type { RequirementList } from '../../common/screens'
import { absStyle } from './addresses'
import { addSprites } from '../loading/fileLoaders'
import type { MainFrame } from '../mainFrame'

export interface StylePayload {
  css?: string
  svg?: string[]
  req?: RequirementList
  theme?: Record<string, unknown>
}

export function loadStyle(frame: MainFrame, { css, svg, req, theme }: StylePayload): void {
  if (!frame.loadRequirements(req)) return
  if (css) replaceStyle(frame, css)
  for (const text of svg ?? []) addSprites(frame.client, text)
  frame.theme = { ...theme }
  frame.device.updateAppuiClasses()
}

/** Changes options of the theme. Before the first style there is no theme, and nothing happens. */
export function updateTheme(frame: MainFrame, options: Record<string, unknown>): void {
  if (!frame.theme) return
  Object.assign(frame.theme, options)
  frame.device.updateAppuiClasses()
}

function replaceStyle(frame: MainFrame, css: string): void {
  const style = document.createElement('style')
  style.textContent = absStyle(frame.client, css)
  // The app's style comes last, so that it wins over the style sheets of libraries.
  document.head.append(style)
  frame.mystyle?.remove()
  frame.mystyle = style
  frame.addedObjects.push(style)
}
