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
  const { lang } = document.documentElement
  const chart = new Chart(canvas, {
    type,
    data,
    options: {
      ...(lang && { locale: lang }),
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

/** The library's own, of one series after the other. */
const COLOURS = [
  '54, 162, 235',
  '255, 99, 132',
  '255, 159, 64',
  '255, 205, 86',
  '75, 192, 192',
  '153, 102, 255',
  '201, 203, 207',
]
/** Each part of these has a colour of its own. */
const IN_PARTS = new Set(['doughnut', 'pie', 'polarArea'])
/** One colour is enough to see these. */
const OF_LINES = new Set(['line', 'radar', 'scatter'])

/** Gives each series its own settings: a label, colours. */
export function styled(type: string, data: ChartData, options: SentOptions): ChartData {
  const { datasets: looks, elements, backgroundColor, borderColor } = options
  if (!Array.isArray(looks)) return data
  const datasets = data.datasets.map((series, at) => ({ ...series, ...(looks[at] as object) }))
  // Once anything has a colour, the library leaves all the rest in a grey that can hardly be seen.
  const isColoured = datasets.some((series) => series.backgroundColor || series.borderColor)
  if (!isColoured || elements || backgroundColor || borderColor) return { ...data, datasets }
  return {
    ...data,
    datasets: datasets.map((series, at) =>
      series.borderColor && OF_LINES.has(type) ? series : { ...coloursOf(type, at), ...series },
    ),
  }
}

function coloursOf(type: string, at: number): object {
  if (IN_PARTS.has(type)) return { backgroundColor: COLOURS.map((colour) => `rgb(${colour})`) }
  const colour = COLOURS[at % COLOURS.length]
  return { backgroundColor: `rgba(${colour}, 0.5)`, borderColor: `rgb(${colour})` }
}
