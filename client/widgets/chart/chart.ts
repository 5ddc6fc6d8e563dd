/*
 * Draws the rows of a list with Chart.js and turns taps on the drawing into events for the app.
 * What a screen sends is first read into ChartSettings. The function that `load` gives makes a
 * chart from them, and `live` tries to fit newer rows into the chart that stands. The two share
 * `columnsOf`: the names left there at drawing decide later whether the rows still fit. `live`
 * answers false for other columns, another number of series, or a change of more than the rows.
 */
import type { Chart, ChartOptions, ChartType } from 'chart.js'
import { chartWidgets } from '../../../common/widgets/chart'
import { wantsLessMotion } from '../../widget'
import { givenRecord } from '../kit/givenRecord'
import { editorMethods, wrappedWidget } from '../kit/wrappedWidget'
import type { Wrapped } from '../kit/wrappedWidget'
import { dataOf, describe, rowAt } from './chartData'
import type { ChartRows } from './chartData'
import type { SentOptions } from './library'

export interface ChartSettings {
  type?: ChartType | 'horizontalBar'
  options?: SentOptions
  rows?: ChartRows
}

/** The names of the columns that each chart was drawn with. Its series may have others, from the options. */
const columnsOf = new WeakMap<Chart, string>()

export const ChartWidget = wrappedWidget<typeof chartWidgets.ChartJs, Chart, ChartSettings>(
  chartWidgets.ChartJs,
  {
    async load() {
      // The other imports from the library are of types only, so this one alone loads it. A static
      // import of a value from there would bring it in with the widgets.
      const { createChart, styled } = await import('./library')
      return (node, { type = 'bar', options = {}, rows = { columns: [], rows: [] } }, element) => {
        // The library has no horizontalBar. It is drawn as a bar with 'y' as its index axis, which
        // the sent options can still override.
        const chart = createChart(node, {
          type: type === 'horizontalBar' ? 'bar' : type,
          data: styled(type, dataOf(type, rows), options),
          options: { ...(type === 'horizontalBar' && { indexAxis: 'y' }), ...chartOptions(type, options) },
          isStill: wantsLessMotion(),
          onClick: (event, dataset, pos) => tell(element, type, { event, dataset, pos }),
        })
        columnsOf.set(chart, rows.columns.join())
        return chart
      }
    },
    destroy: (chart) => chart.destroy(),
    /** New rows change the chart that stands, so that its bars move. */
    live(chart, changes) {
      const { rows } = changes
      if (!rows || Object.keys(changes).length > 1) return false
      if (rows.columns.join() !== columnsOf.get(chart)) return false
      // The chart's own config knows a horizontalBar as 'bar', which makes no difference to
      // dataOf().
      const { datasets, labels } = dataOf('type' in chart.config ? chart.config.type : 'bar', rows)
      // The series of points come from the groups in the rows, so their number can change under
      // the same columns: a first row of group 2 makes three.
      if (datasets.length !== chart.data.datasets.length) return false
      // Only the numbers are replaced, so the labels and colours that styled() gave each series
      // remain.
      for (const [at, { data }] of datasets.entries()) chart.data.datasets[at]!.data = data
      chart.data.labels = labels
      chart.update()
      // update() redraws the picture only. The table inside the canvas has to be written as well,
      // or it would keep the old numbers.
      describe(chart.canvas, chart.data)
      return true
    },
    settings: {
      type: (type) => ({ type }),
      options: (options) => ({ options: readOptions(givenRecord(options)) }),
    },
    rows: ({ columns, rows, single }) => ({ rows: { columns, rows, single } }),
    methods: editorMethods,
  },
)

interface Hit {
  event: Event
  dataset: number | undefined
  pos: number | undefined
}

/** A tap on a point also makes its row the list's current one. */
function tell(element: Wrapped, type: string, { event, dataset, pos }: Hit): void {
  // A tap beside the points has no dataset and no position, so it moves nothing in the list, but
  // onClick below is still sent.
  if (dataset !== undefined && pos !== undefined && element.asked.has('onNavigate')) {
    const row = rowAt(type, element.rows.rows, dataset, pos)
    element.sendEvent('onNavigate', { cmd: 'goToPos', pos: row, type: 'navigate' })
  }
  if (element.asked.has('onClick'))
    element.sendEvent('onClick', { dataset, pos, event: element.saveEvent(event) })
}

/** Screens may write settings under the library's earlier names. */
function readOptions(given: Readonly<Record<string, unknown>> = {}): SentOptions {
  const { defaultFontColor, defaultFontFamily, defaultFontSize, defaultFontStyle, ...options } = given
  const font = { family: defaultFontFamily, size: defaultFontSize, style: defaultFontStyle }
  // Parts that weren't sent are left out: a defaultFontSize of 14 alone gives { font: { size: 14 }
  // }. A `font` under today's name replaces this one whole.
  const named = Object.entries(font).filter(([, value]) => value)
  return {
    ...(defaultFontColor ? { color: defaultFontColor } : {}),
    ...(named.length > 0 && { font: Object.fromEntries(named) }),
    ...options,
  }
}

/** Charts whose only scale goes from the middle to the edge. The library can't draw others with it. */
const ROUND = new Set(['polarArea', 'radar'])

function chartOptions(type: string, sent: SentOptions): ChartOptions {
  // Neither of the two is passed on as it is: styled() reads `datasets` from the sent options, and
  // `scale` becomes scales.r for round charts and is dropped for others.
  const { datasets: _, scale, ...options } = sent
  return { ...(scale && ROUND.has(type) ? { scales: { r: scale } } : {}), ...options }
}
