// Charts that a service outside draws. Its script is loaded when the first of them is seen.

import { chartWidgets } from '../../../common/widgets/chart'
import { CHART_SERVICE_VERSION } from '../../../common/widgets/chartTypes'
import { plainText } from '../../../common/texts'
import { withoutNulls } from '../kit/component'
import { givenRecord } from '../kit/givenRecord'
import type { Rows } from '../kit/rows'
import { vendorScript } from '../kit/vendorScript'
import { editorMethods, wrappedWidget } from '../kit/wrappedWidget'
import type { Wrapped } from '../kit/wrappedWidget'
import { ownWords } from '../kit/ownWords'

/** What we use of the service's library. */
interface Service {
  charts: {
    load(version: string, what: object): void
    setOnLoadCallback(ready: () => void): void
    Bar: NewerChart
    Line: NewerChart
  }
  visualization: {
    ChartWrapper: new (parts: object) => Wrapper
    arrayToDataTable(rows: unknown[][]): object
    events: { addListener(target: object, event: string, hear: (detail: never) => void): void }
  }
}

/** It calls its options otherwise. */
interface NewerChart {
  convertOptions(options: object): object
}

interface Wrapper {
  setChartType(type: string): void
  setDataTable(table: object): void
  setOptions(options: object): void
  draw(): void
  getChart(): ServiceChart | null
}

interface ServiceChart {
  getSelection(): { row?: number; column?: number }[]
  /**
   * Optional, so select() must ask whether the chart has it before calling.
   */
  setSelection?(none: []): void
  clearChart(): void
}

interface Settings {
  type?: string
  options?: object
  material?: boolean
  seriesNames?: readonly string[]
  version?: string
  rows?: Rows
}

const PACKAGES = ['corechart', 'sankey', 'gantt', 'bar', 'line']
/**
 * Only these types have a newer form, and only with `material`. Others, such as PieChart, are
 * drawn the usual way.
 */
const NEWER: Readonly<Record<string, 'Bar' | 'Line'>> = {
  BarChart: 'Bar',
  ColumnChart: 'Bar',
  LineChart: 'Line',
}
/**
 * The kinds of columns whose values are handed over as Date objects.
 */
const DATES = new Set(['da', 'dt', 'ti'])

export const GoogleCharts = wrappedWidget<typeof chartWidgets.GoogleCharts, Drawing, Settings>(
  chartWidgets.GoogleCharts,
  {
    load: () => Promise.resolve((node, settings, element) => new Drawing(node, settings, element)),
    destroy: (drawing) => drawing.close(),
    // Each change is taken by the standing drawing, as change() can only answer true.
    live: (drawing, changes) => drawing.change(changes),
    resize: (drawing) => drawing.draw(),
    settings: {
      type: (type) => ({ type }),
      options: (options) => ({ options: givenRecord(options) ?? {} }),
      material: (material) => ({ material }),
      seriesNames: (seriesNames) => ({ seriesNames }),
      version: (version) => ({ version }),
      // They come with the rows.
      data: () => ({}),
    },
    rows: (rows) => ({ rows }),
    methods: editorMethods,
  },
)

/**
 * Keeps the latest settings and the service's wrapper. A change merges its settings and calls
 * draw(), which does nothing until both the wrapper and the rows are there; load() calls it again
 * at its end. So the rows and the script may come in either order.
 */
class Drawing {
  /** The service's own object for the chart, once that has come. */
  wrapper: Wrapper | undefined
  /**
   * close() may come while the script is still loading. load() looks here afterwards, so that it
   * makes no chart in a node that was given up.
   */
  private isOpen = true

  constructor(
    private readonly node: HTMLElement,
    private settings: Settings,
    private readonly element: Wrapped,
  ) {
    // A constructor can't wait, so a failed load is caught here and told under this name.
    this.load().catch((error: unknown) => this.fail('constructor', error))
  }

  change(changes: Settings): true {
    // A null takes a setting away instead of storing it, so that draw() finds its default again:
    // after `type: null` the type is LineChart.
    this.settings = withoutNulls({ ...this.settings, ...changes })
    this.draw()
    return true
  }

  /** A chart without rows is drawn when the first ones come. */
  draw(): void {
    const { material, options = {}, rows, type = 'LineChart' } = this.settings
    if (!this.wrapper || !rows) return
    if (rows.rows.length === 0) {
      // No chart may have been drawn yet, in which case there is nothing to clear.
      this.wrapper.getChart()?.clearChart()
      return
    }
    try {
      const { charts, visualization } = serviceOf()
      // For a ColumnChart with `material` this is 'Bar', and the options must then go through
      // Bar's converter. For a type without a newer form it is undefined, and both type and
      // options stay as sent.
      const newer = material ? NEWER[type] : undefined
      this.wrapper.setChartType(newer ?? type)
      this.wrapper.setOptions(newer ? charts[newer].convertOptions(options) : options)
      this.wrapper.setDataTable(visualization.arrayToDataTable(tableOf(rows, this.settings.seriesNames)))
      this.wrapper.draw()
    } catch (error) {
      this.fail('initChart', error)
    }
  }

  close(): void {
    this.isOpen = false
    this.node.replaceChildren()
  }

  private async load(): Promise<void> {
    const { client } = this.element
    const address = plainText(client.mainFrame.theme?.chartsScriptUrl ?? '')
    if (!address) throw new Error('The server has no setting CHARTS_SCRIPT_URL')
    await vendorScript(client, address)
    // The global exists only once the script has run, so it can't be read before the wait above.
    const { charts } = serviceOf()
    charts.load(this.settings.version ?? CHART_SERVICE_VERSION, { packages: PACKAGES })
    // load() returns before the packages are there. Only after this callback can `visualization`
    // be used.
    await new Promise<void>((resolve) => charts.setOnLoadCallback(resolve))
    if (!this.isOpen) return
    const { visualization } = serviceOf()
    const wrapper = new visualization.ChartWrapper({ container: this.node })
    this.wrapper = wrapper
    // The listeners come before the first draw(), so that an error in it is heard too.
    visualization.events.addListener(wrapper, 'select', () => this.select(wrapper))
    visualization.events.addListener(wrapper, 'error', ({ message }: { message: string }) =>
      this.fail('initChart', new Error(message)),
    )
    // Rows that came during the loading were only kept, so they are drawn now.
    this.draw()
  }

  private select(wrapper: Wrapper): void {
    // Undoing a selection also calls this, with an empty list, and then nothing is told. Of
    // several chosen points only the first counts.
    const [chosen] = wrapper.getChart()?.getSelection() ?? []
    if (!chosen) return
    const { asked } = this.element
    // A tap on a legend chooses a whole series, which has a column but no row. The list then stays
    // where it is, while onSelect is still sent.
    if (asked.has('onNavigate') && chosen.row !== undefined)
      this.element.sendEvent('onNavigate', { cmd: 'goToPos', pos: chosen.row, type: 'navigate' })
    if (asked.has('onSelect')) this.element.sendEvent('onSelect', { row: chosen.row, column: chosen.column })
    // Otherwise a second tap on the same point would only undo the selection, and the app wouldn't
    // hear of it.
    wrapper.getChart()?.setSelection?.([])
  }

  private fail(location: string, error: unknown): void {
    // A script can throw anything, so other values are wrapped to have a name and a message.
    const { name, message } = error instanceof Error ? error : new Error(String(error))
    // An app that asked for errors shows them itself. Otherwise the details go to the console, and
    // a short text takes the place of the chart.
    if (this.element.asked.has('onError')) this.element.sendEvent('onError', { location, name, message })
    else {
      console.error(`A chart can't be drawn (${location}):`, error)
      this.node.textContent = ownWords('Il grafico non si può mostrare.', 'The chart can’t be shown.')
    }
  }
}

/**
 * A function and not a constant, because the global isn't there yet when this module is loaded.
 */
const serviceOf = (): Service => (window as unknown as { google: Service }).google

function tableOf({ columns, kinds, rows }: Rows, names: readonly string[] = []): unknown[][] {
  // Names may be fewer than columns: with one name for two columns only the first head changes.
  const heads = columns.map((name, at) => names[at] ?? name)
  // Null, empty and zero values pass as they are. Otherwise a missing date would be turned into a
  // Date object.
  return [heads, ...rows.map((row) => row.map((value, at) => (value ? valueOf(value, kinds[at]) : value)))]
}

/** The service knows no times without a day. */
function valueOf(value: unknown, kind = ''): unknown {
  if (!DATES.has(kind)) return value
  const text = plainText(value)
  // '19:30:00' alone can't be parsed as a date, so it becomes 1970-01-01T19:30:00, in local time
  // as it names no zone. A value of kind 'ti' that doesn't begin like a time is parsed as it came.
  return new Date(kind === 'ti' && /^\d\d:/.test(text) ? `1970-01-01T${text}` : text)
}
