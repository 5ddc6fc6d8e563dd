/*
 * Builds four widgets from one table; `canvasGauge` and `qRCode` are exported as `gauge` and
 * `qrCode`.
 */
import { drawnWidgets } from '../../../common/widgets/drawn'
import { widgetSet } from './widgetSet'

export const { canvasGauge: gauge, progressBar, qRCode: qrCode, signaturePad } = widgetSet(drawnWidgets)
