// Charts. The first column names the points, and each further one is a line, a set of bars or the parts of a pie.

import type { ChartOptions } from 'chart.js'
import { does, given, told } from '../widgetMembers'
import type { Plain } from '../widgetMembers'
import type { WidgetRows } from '../widgetTable'
import { CHART_TYPES } from './chartTypes'

/** Settings under their earlier names. */
interface OldOptions {
  readonly defaultFontColor?: string
  readonly defaultFontFamily?: string
  readonly defaultFontSize?: number
  readonly defaultFontStyle?: string
  /** Of a chart that has only one. */
  readonly scale?: object
}

export const chartWidgets = {
  ChartJs: {
    tag: 'div',
    words: 'chartjs-container',
    properties: {
      type: { own: CHART_TYPES },
      /**
       * Settings of the chart's library, and of each series in `datasets`. They replace the earlier ones, since a page
       * that is loaded again gets only the last.
       */
      options: given<
        (Plain<ChartOptions> & OldOptions & { datasets?: readonly object[] | object }) | string
      >(),
    },
    events: { onClick: told<{ dataset?: number; pos?: number; event?: object }>() },
    /** Opens the panel of options on the development page. */
    methods: { showEditor: does() },
  },
  /** Drawn by a service, whose loader the server's settings name. */
  GoogleCharts: {
    tag: 'div',
    words: 'service-chart',
    properties: {
      /** "LineChart", "PieChart", "Sankey" and the service's others. */
      type: { own: 'text' },
      options: given<object | string>(),
      /** The newer look, which lines, bars and columns have. */
      material: { own: 'flag' },
      /** In place of the columns' names. */
      seriesNames: given<readonly string[]>(),
      version: { own: 'text' },
      /** Of a chart without a list. The first row has the names of the columns. */
      data: given<readonly (readonly unknown[])[]>(),
    },
    events: {
      onSelect: told<{ row?: number; column?: number }>(),
      onError: told<{ location: string; name: string; message: string }>(),
    },
    methods: { showEditor: does() },
  },
} as const satisfies WidgetRows
