// The charts' library. It is loaded when the first chart is seen.

import { Chart, registerables } from 'chart.js'
import type { ChartSettings } from './chart'

Chart.register(...registerables)

export function createChart(
  node: HTMLElement,
  { type, data, options, onClick }: Partial<ChartSettings>,
  isStill: boolean,
): Chart {
  const canvas = document.createElement('canvas')
  node.replaceChildren(canvas)
  // Only the defaults reach the texts and lines of the axes.
  const { color, fontFamily } = getComputedStyle(node)
  Chart.defaults.color = color
  Chart.defaults.scale.grid.color = `color-mix(in srgb, ${color} 14%, transparent)`
  Chart.defaults.font.family = fontFamily
  const chart = new Chart(canvas, {
    type: type ?? 'bar',
    data: data ?? { datasets: [] },
    options: {
      maintainAspectRatio: false,
      ...(isStill && { animation: false }),
      onClick: (_event, [hit]) => onClick?.({ dataset: hit?.datasetIndex, pos: hit?.index }),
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
