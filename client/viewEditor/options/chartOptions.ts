// The options of a chart: those of all charts, of its type, and of each series.

import { Chart, registerables } from 'chart.js'
import type { ChartType } from 'chart.js'
import { plainText } from '../../../common/texts'
import { isRecord } from '../../../common/values'
import { CHART_TYPES } from '../../../common/widgets/chartTypes'
import { dataOf } from '../../widgets/chart/chartData'
import { givenRecord } from '../../widgets/kit/givenRecord'
import type { Rows } from '../../widgets/kit/rows'
import { Draft, valueAt } from './draft'
import { makeChoice } from './panel'
import type { Section, Tab, WidgetOption } from './panel'
import type { WidgetEditor } from './widgetEditors'

// Fills Chart.defaults and Chart.overrides with what the types, scales and plugins bring. The
// sections, axesOf and fitting read from there, so this has to come first.
Chart.register(...registerables)

type Settings = Readonly<Record<string, unknown>>

/** The widget in the page of the app, as far as its editor reads it. */
interface ShownChart {
  readonly rows: Rows
  readonly component: { readonly current?: Pick<Chart, 'data'> }
}

/**
 * Title of a section, and the path of its record in Chart.defaults. The path also begins the names
 * of its options, as in 'plugins.legend.display'. The empty one means the defaults themselves.
 */
const GLOBAL: Readonly<Record<string, string>> = {
  '': '',
  Animation: 'animation',
  Title: 'plugins.title',
  Legend: 'plugins.legend',
  Tooltip: 'plugins.tooltip',
  Font: 'font',
  Point: 'elements.point',
  Line: 'elements.line',
  Bar: 'elements.bar',
  Segment: 'elements.arc',
}
const OF_SCALE: Readonly<Record<string, unknown>> = {
  display: true,
  beginAtZero: false,
  reverse: false,
  stacked: false,
  min: '',
  max: '',
  'title.display': false,
  'title.text': '',
  'grid.display': true,
}
/**
 * Chart.js names the axes of bars and lines by their role. Other names, such as r, stay as they
 * are.
 */
const AXES: Readonly<Record<string, string>> = { _index_: 'x', _value_: 'y' }
const OF_SERIES: Readonly<Record<string, unknown>> = {
  label: '',
  backgroundColor: '',
  borderColor: '',
  borderWidth: 0,
}
/** The library needs these of a type as they are. */
const NOT_SET = /ElementType$|^indexAxis$/
const COLOURS = /^(background|border)Color$/

export const chartEditor: WidgetEditor = ({ element, propertyOf, change, showSample, refresh }) => {
  const shown = element as unknown as ShownChart
  const options = givenRecord(propertyOf('options') ?? {}) ?? {}
  const series = Array.isArray(options.datasets) ? (options.datasets as readonly unknown[]) : []
  const before = plainText(propertyOf('type') ?? 'bar')
  let type = before
  let drafts = new Map<string, Draft>()
  /** What has been edited for another type is no longer meant. */
  const draftOf = (part: string, settings: Settings): Draft => {
    // With the type in the key, 'bar chart' and 'line chart' are separate drafts, and whoever
    // returns to the first type finds the edits made there. The settings count only when a draft
    // is made.
    const key = `${type} ${part}`
    if (!drafts.has(key)) drafts.set(key, new Draft(settings))
    return drafts.get(key)!
  }
  const ofChart = (): Draft => draftOf('chart', options)
  const ofSeries = (at: number): Draft => draftOf(`series ${at}`, isRecord(series[at]) ? series[at] : {})
  const show = (chosen: string): void => {
    type = chosen
    showSample(type)
    // Draws the chart with the options from before, not with the edits in the drafts. Those leave
    // the editor through confirm alone.
    element.updateElement({ type, options: type === before ? options : fitting(options, type) })
  }
  // Made once, outside of tabs, so that the same select with its value goes into each new tab bar.
  const choice = makeChoice(CHART_TYPES, type)
  choice.id = 'chart-types'
  choice.ariaLabel = 'Chart type'
  choice.addEventListener('change', () => {
    show(choice.value)
    refresh('chart-type')
  })
  // What the library holds for this series at present. Without a chart it is an empty record.
  const drawn = (at: number): Settings => ({ ...shown.component.current?.data.datasets[at] })
  const seriesTab = ({ label }: { label?: unknown }, at: number): Tab => ({
    id: `chart-dataset-${at}`,
    label: `Serie ${at + 1} ${plainText(label ?? '')}`,
    draft: () => ofSeries(at),
    sections: () => [{ title: 'General options', options: scalarsOf({ ...OF_SERIES, ...drawn(at) }) }],
  })
  return {
    component: 'Chart.js',
    help: 'https://www.chartjs.org/docs/',
    first: 'chart-type',
    tabs: () => [
      { id: 'chart-global-options', label: 'Global settings', draft: ofChart, sections: globalSections },
      {
        id: 'chart-type',
        label: 'Chart type',
        control: choice,
        draft: ofChart,
        sections: () => sectionsOfType(type),
      },
      ...dataOf(type, shown.rows).datasets.map(seriesTab),
    ],
    confirm() {
      // Makes drafts also for series whose tab nobody has opened, so each one in the data gets its
      // entry.
      const edited = dataOf(type, shown.rows).datasets.map((_, at) => ofSeries(at))
      // The library colours only charts in which no series has a colour of its own.
      const isColoured = edited.some((draft) => draft.isEdited(COLOURS))
      // When somebody colours the first of two series, the second is stored with the colours it is
      // drawn in. The draft's settings come later and win over these.
      const datasets = edited.map(({ settings }, at) => ({
        ...(isColoured && coloursOf(drawn(at))),
        ...settings,
      }))
      // Stored series beyond those in the data are kept: with three stored and two in the data,
      // the third follows the two. With none stored and none edited, no list of series is added.
      const hasSeries = series.length > 0 || edited.some((draft) => draft.isEdited())
      change('cst_type', type)
      change(
        'cst_options',
        JSON.stringify({
          ...(type === before ? ofChart().settings : fitting(ofChart().settings, type)),
          ...(hasSeries && { datasets: [...datasets, ...series.slice(edited.length)] }),
        }),
      )
    },
    cancel() {
      // Only a change of type has touched the chart, so only that is taken back.
      if (type !== before) show(before)
    },
  }
}

function coloursOf(series: Settings): Settings {
  return Object.fromEntries(Object.entries(series).filter(([name]) => COLOURS.test(name)))
}

function globalSections(): Section[] {
  return Object.entries(GLOBAL).map(([title, path]) => {
    // For an empty path valueAt would look for a property with an empty name, so the defaults are
    // taken directly.
    const record = path ? valueAt(Chart.defaults, path) : Chart.defaults
    return { title, options: scalarsOf(record, path && `${path}.`) }
  })
}

const libraryType = (type: string): ChartType => (type === 'horizontalBar' ? 'bar' : type) as ChartType

/**
 * 'bar' gives x and y, 'radar' gives r, and 'pie' has no scales and gives an empty list.
 */
const axesOf = (type: string): string[] =>
  Object.keys(Chart.overrides[libraryType(type)].scales ?? {}).map((name) => AXES[name] ?? name)

/** The settings without what only other types have. The library would draw their axes, too, or fail. */
function fitting(settings: Settings, type: string): Settings {
  const { datasets, ...all } = Chart.defaults
  const [own, axes] = [datasets[libraryType(type)], axesOf(type)]
  const others = new Set(Object.values(datasets).flatMap((defaults) => Object.keys(defaults)))
  // Drops a name only if some type has it, but neither this one nor the general defaults. From
  // doughnut to bar, cutout goes, while animation stays because the general defaults have it.
  const fits = ([name]: [string, unknown]): boolean => !others.has(name) || name in own || name in all
  const { scales, ...flat } = settings
  // Only x, y and r are checked against the type. An axis with another name, such as y2, stays.
  const kept = isRecord(scales)
    ? Object.entries(scales).filter(([name]) => !/^[xyr]$/.test(name) || axes.includes(name))
    : []
  return {
    ...Object.fromEntries(Object.entries(flat).filter(fits)),
    ...(kept.length > 0 && { scales: Object.fromEntries(kept) }),
  }
}

function sectionsOfType(type: string): Section[] {
  return [
    { title: '', options: scalarsOf(Chart.defaults.datasets[libraryType(type)]) },
    ...axesOf(type).map((axis) => ({
      title: `Scale ${axis}`,
      options: scalarsOf(OF_SCALE, `scales.${axis}.`),
    })),
  ]
}

/** Records, lists and functions have no row. */
function scalarsOf(record: unknown, path = ''): WidgetOption[] {
  // Null goes, too, since its typeof is 'object'. The record itself has to exist, as
  // Object.entries throws on undefined.
  return Object.entries(record as object)
    .filter(([name, value]) => ['string', 'number', 'boolean'].includes(typeof value) && !NOT_SET.test(name))
    .map(([name, usual]) => ({ name: path + name, usual }))
}
