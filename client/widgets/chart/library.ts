// The charts' library. It is loaded when the first chart is seen.

import { Chart, registerables } from 'chart.js'
import type { ChartData, ChartOptions, ChartType, Color, FontSpec } from 'chart.js'
import { describe } from './chartData'

Chart.register(...registerables)

// By itself the library uses the font and the colour of a chart only for some of its texts.
const fontOf = ({ chart }: { chart: Chart }): Partial<FontSpec> => chart.options.font as Partial<FontSpec>
Chart.defaults.scale.ticks.font = fontOf
Chart.defaults.scale.ticks.color = ({ chart }) => chart.options.color as Color
Chart.defaults.plugins.legend.labels.font = fontOf

/** The library's settings, those of each series, and those of the only scale. */
export type SentOptions = ChartOptions & { datasets?: unknown; scale?: object }

interface ChartParts {
  type: ChartType
  data: ChartData
  options: ChartOptions
  isStill: boolean
  onClick: (event: Event, dataset: number | undefined, pos: number | undefined) => void
}

export function createChart(node: HTMLElement, { type, data, options, isStill, onClick }: ChartParts): Chart {
  const canvas = document.createElement('canvas')
  node.replaceChildren(canvas)
  describe(canvas, data)
  // Unless its options say otherwise, a chart looks like the page around it.
  const { color, fontFamily } = getComputedStyle(node)
  Chart.defaults.color = color
  Chart.defaults.scale.grid.color = `color-mix(in srgb, ${color} 14%, transparent)`
  Chart.defaults.font.family = fontFamily
  const chart = new Chart(canvas, {
    type,
    data,
    options: {
      maintainAspectRatio: false,
      ...(isStill && { animation: false }),
      onClick: ({ native }, [hit]) => native && onClick(native, hit?.datasetIndex, hit?.index),
      ...options,
    },
  })
  // A drawn text doesn't change by itself when its font has come.
  document.fonts.ready.then(
    () => canvas.isConnected && chart.update('none'),
    () => undefined,
  )
  return chart
}

/** Gives each series its own settings: a label, colours. */
export function styled(data: ChartData, { datasets: looks }: SentOptions): ChartData {
  if (!Array.isArray(looks)) return data
  return { ...data, datasets: data.datasets.map((series, at) => ({ ...series, ...(looks[at] as object) })) }
}
