// The app's look as the renderer gets it. The `.scss` files in this folder contain the style sheet.

import type { StylePayload } from '../../runtime'
import sheet from './app.scss?inline'
import { iconFontRules } from './iconFont'

/** Widgets bring their own styles. */
export function createStylePayload(): StylePayload {
  return { css: sheet + iconFontRules() }
}
