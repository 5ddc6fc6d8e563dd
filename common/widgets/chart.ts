// Charts. The first column names the points, and each further one is a line, a set of bars or the parts of a pie.

import type { ChartOptions } from 'chart.js'
import { given, told } from '../widgetMembers'
import type { Plain } from '../widgetMembers'
import type { WidgetRows } from '../widgetTable'

export const chartWidgets = {
  ChartJs: {
    tag: 'div',
    words: 'chartjs-container',
    properties: {
      type: { own: ['line', 'bar', 'radar', 'polarArea', 'pie', 'doughnut'] },
      options: given<Plain<ChartOptions>>(),
    },
    events: { onClick: told<{ dataset?: number; pos?: number }>() },
  },
} as const satisfies WidgetRows
