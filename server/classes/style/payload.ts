// What the renderer gets of the app's look. The sheet itself is written in the `.scss` files beside this one.

import type { StylePayload } from '../../session/sessionStyle'
import sheet from './app.scss?inline'
import { iconFontRules } from './iconFont'

/** The styles of widgets come with the widgets; required is only what the renderer draws its own icons with. */
export function createStylePayload(): StylePayload {
  return { css: sheet + iconFontRules(), req: { 'svgdefs.svg': { type: 'svg', name: 'svgdefs.svg' } } }
}
