// What the renderer gets of the app's look. The sheet itself is written in the `.scss` files beside this one.

import type { StylePayload } from '../../session/sessionStyle'
import sheet from './app.scss?inline'
import { iconFontRules } from './iconFont'

export function createStylePayload(): StylePayload {
  return { css: sheet + iconFontRules() }
}
