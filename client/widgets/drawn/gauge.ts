// A dial or a bar whose needle shows a number.

import { drawnWidgets } from '../../../common/widgets/drawn'
import type { Highlight } from '../../../common/widgets/drawn'
import type { PropertiesOf } from '../../../common/widgetTable'
import { wantsLessMotion } from '../../widget'
import { asGiven, wrappedWidget } from '../kit/wrappedWidget'
import type { Gauge } from './gaugeLibrary'

/**
 * The entry of the table that types this widget: its properties, and through them the settings
 * below.
 */
type Row = typeof drawnWidgets.CanvasGauge
/**
 * The same settings as the table has, except that highlights are already read into ranges when
 * they arrive.
 */
export type GaugeSettings = Omit<PropertiesOf<Row>, 'highlights'> & {
  highlights?: readonly Highlight[]
}

export const CanvasGauge = wrappedWidget<Row, Gauge, GaugeSettings>(drawnWidgets.CanvasGauge, {
  async load() {
    const { Gauge } = await import('./gaugeLibrary')
    // The wish for less motion is read once, when the gauge is built.
    return (node, settings, element) => new Gauge(node, element.domObj, settings, wantsLessMotion())
  },
  destroy: (gauge) => gauge.destroy(),
  // The answer is false when the gauge can't take the changes in place.
  live: (gauge, changes) => gauge.change(changes),
  resize: (gauge) => gauge.resize(),
  settings: {
    ...asGiven<Row, GaugeSettings>(drawnWidgets.CanvasGauge),
    // Ranges that come as a list pass through, and only a text has to be read.
    highlights: (ranges) => ({ highlights: typeof ranges === 'string' ? readHighlights(ranges) : ranges }),
  },
  methods: {},
})

/** "0 50 green, 50 100 red" */
function readHighlights(text: string): Highlight[] {
  // Commas part the ranges and blanks the three parts of each, so a colour must be written without
  // either. "0 50" gives from 0, to 50 and an empty colour.
  return text.split(',').map((range) => {
    const [from, to, color = ''] = range.trim().split(/\s+/)
    return { from: Number(from), to: Number(to), color }
  })
}
