// The sets of widgets that the app's own screens don't use. This list is loaded with the first screen that names one of
// them.

import type { WidgetSet } from '../widget'

/** By the names of their widgets, or by the two letters with which all of these begin. */
const sets: ReadonlyMap<string, () => Promise<WidgetSet>> = new Map([
  ['BS', () => import('./bootstrap/install').then(({ installBootstrap }) => installBootstrap)],
  ['MD', () => import('./material/install').then(({ installMaterial }) => installMaterial)],
  ['Calendar', () => import('./calendar/install').then(({ installCalendar }) => installCalendar)],
  ['DropZone', () => import('./files/install').then(({ installFiles }) => installFiles)],
  ['Video', () => import('./media/install').then(({ installMedia }) => installMedia)],
  ...each(['AppBanner', 'MenuItem', 'MenuList', 'RedSpan', 'SplitView'], () =>
    import('./panels/install').then(({ installPanels }) => installPanels),
  ),
  ...each(['Autocomplete', 'SwipeMenu'], () =>
    import('./ionic/rare').then(({ installRareWidgets }) => installRareWidgets),
  ),
  ...each(['IndexScrollbar', 'ListSorter', 'ScrollContainer'], () =>
    import('./lists/install').then(({ installLists }) => installLists),
  ),
  ['Interactable', () => import('./gestures/install').then(({ installGestures }) => installGestures)],
  ['WebRTC', () => import('./calls/install').then(({ installCalls }) => installCalls)],
  ['ChatView', () => import('./chat/install').then(({ installChat }) => installChat)],
  ['Mermaid', () => import('./diagram/install').then(({ installDiagrams }) => installDiagrams)],
  ...each(['ChartJs', 'GoogleCharts'], () =>
    import('./chart/install').then(({ installCharts }) => installCharts),
  ),
  ...each(['ClockPicker', 'ColorPicker', 'NoUiSlider', 'Switch'], () =>
    import('./inputs/install').then(({ installInputs }) => installInputs),
  ),
  ...each(['AceEditor', 'HtmlEditor'], () =>
    import('./editors/install').then(({ installEditors }) => installEditors),
  ),
  ...each(['CanvasGauge', 'ProgressBar', 'QRCode', 'SignaturePad'], () =>
    import('./drawn/install').then(({ installDrawn }) => installDrawn),
  ),
])

/** Nothing is installed for a name that no set has. */
export async function setOf(name: string): Promise<WidgetSet> {
  const load = sets.get(name) ?? sets.get(name.slice(0, 2))
  return load ? load() : () => undefined
}

function each(
  names: readonly string[],
  load: () => Promise<WidgetSet>,
): [string, () => Promise<WidgetSet>][] {
  return names.map((name) => [name, load])
}
