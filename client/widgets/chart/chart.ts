import type { Chart, ChartData, ChartOptions, ChartType } from 'chart.js'
import { chartWidgets } from '../../../common/widgets/chart'
import { wantsLessMotion } from '../../widget'
import type { Rows } from '../kit/rows'
import { wrappedWidget } from '../kit/wrappedWidget'

export interface ChartSettings {
  type: ChartType
  options: ChartOptions
  data: ChartData
  onClick: (place: { dataset?: number; pos?: number }) => void
}

export const ChartWidget = wrappedWidget<typeof chartWidgets.ChartJs, Chart, ChartSettings>(
  chartWidgets.ChartJs,
  {
    async load() {
      const { createChart } = await import('./library')
      return (node, settings) => createChart(node, settings, wantsLessMotion())
    },
    destroy: (chart) => chart.destroy(),
    live: {
      data(chart, data = { datasets: [] }) {
        chart.data = data
        chart.update()
      },
    },
    settings: { type: (type) => ({ type }), options: (options) => ({ options }) },
    rows: (rows) => ({ data: dataOf(rows) }),
    events: { onClick: 'onClick' },
    notice: (place: object) => place,
    methods: {},
  },
)

function dataOf({ columns, rows }: Rows): ChartData {
  const series = columns
    .slice(1)
    .map((label, index) => ({ label, data: rows.map((row) => Number(row[index + 1])) }))
  return { labels: rows.map(([label]) => label), datasets: series }
}
