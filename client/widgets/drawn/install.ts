// Widgets that draw.

import '../kit/shared'
import { drawnWidgets } from '../../../common/widgets/drawn'
import type { Client } from '../../widget'
import { addSheet } from '../../browser/sheet'
import { registerRows } from '../kit/tableWidgets'
import css from './drawn.scss?inline'
import { CanvasGauge } from './gauge'
import { ProgressBar } from './progress'
import { QRCode } from './qrCode'
import { SignaturePad } from './signature'

/**
 * Adds the style sheet of these widgets, then registers them. The keys of the last object have to
 * be the names that they have in drawnWidgets.
 */
export function installDrawn(client: Client): void {
  addSheet(css)
  registerRows(client, drawnWidgets, { CanvasGauge, ProgressBar, QRCode, SignaturePad })
}
