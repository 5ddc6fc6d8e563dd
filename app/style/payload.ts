// The app's look as the renderer gets it. The `.scss` files in this folder contain the style sheet.

import type { Session, StylePayload } from '../../runtime'
import sheet from './app.scss?inline'
import { iconFontRules } from './iconFont'

/** The renderer's icon for a lost connection to its session. It must be there before. */
const SPRITES: StylePayload['req'] = { 'svgdefs.svg': { type: 'svg', name: 'svgdefs.svg' } }

/** Widgets bring their own styles. */
export function createStylePayload(session: Pick<Session, 'runsLocally'>): StylePayload {
  return { css: sheet + iconFontRules(), req: session.runsLocally() ? {} : SPRITES }
}
