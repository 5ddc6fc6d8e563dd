// The lists of the widgets: values that screens give to their properties, one record for each widget class.
// Our screens write most of these values themselves. Applications and design tools find them here.

import { LAYOUTS } from '../../common/screens'
import { CALENDAR_THEMES, CALENDAR_VIEWS } from '../../common/widgets/calendarViews'
import { CHART_TYPES } from '../../common/widgets/chartTypes'
import { bilingual, nameList, valueList } from './valueList'

/** Sizes of a device that a screen is designed for. */
const phone = { devicetype: 'smartphone', devicesize: { w: 360, h: 640 }, position: { l: 0, t: 0 } }
/**
 * Width and height stay those of the upright device in the horizontal templates too: iPadH still
 * has w 768 and h 1024, and only its orientation differs.
 */
const tablet = { devicetype: 'tablet', devicesize: { w: 768, h: 1024 }, position: { l: 0, t: 0 } }

/**
 * A lookup needs exactly the same JSON text, with the keys in the order in which the spread and
 * the literal give them: devicetype, devicesize, position, orientation, color. Reordering them
 * changes the value. The value of None is just {"devicetype":"none"}.
 */
export const themeLists = {
  /** Viewport templates, as JSON texts. */
  Devices: valueList({
    iPhone5V: {
      v: JSON.stringify({ ...phone, orientation: 'vertical', color: '#FFFFFF' }),
      src: 'icon-device-smartphone-portrait',
    },
    iPhone5H: {
      v: JSON.stringify({ ...phone, orientation: 'horizontal', color: '#FFFFFF' }),
      n: bilingual(
        'Modello per il viewport di tipo smartphone',
        'Template for the viewport of the smartphone type',
      ),
      src: 'icon-device-smartphone-landscape',
    },
    iPadV: {
      v: JSON.stringify({ ...tablet, orientation: 'vertical', color: '#FFFFFF' }),
      src: 'icon-device-tablet-portrait',
    },
    iPadH: {
      v: JSON.stringify({ ...tablet, orientation: 'horizontal', color: '#FFFFFF' }),
      n: bilingual('Modello per il viewport di tipo tablet', 'Template for the viewport of the tablet type'),
      src: 'icon-device-tablet-landscape',
    },
    None: { v: JSON.stringify({ devicetype: 'none' }), src: 'icon-device-desktop' },
  }),
}

/**
 * The layouts come from the shared array, so a change there changes this list too. 'none' is added
 * after them and therefore comes last in a picker.
 */
export const containerLists = { Layouts: nameList(...LAYOUTS, 'none') }

/**
 * Without an `n` the member's name is the text: the item of 'device' is { n: 'DeviceDependant', v:
 * 'device' }, with no `on`.
 */
export const splitViewLists = {
  VisibilityStatus: valueList({ Auto: 'auto', Never: 'never', Always: 'always', DeviceDependant: 'device' }),
}

/**
 * The text holds both languages in one string. These members have no `id`, so makeItem returns
 * before translating, and a reader of either language gets the whole string. The member's name
 * moves to `on`: the item of 'r' has `on` 'read'.
 */
export const chatViewLists = {
  Permissions: valueList({
    read: { v: 'r', n: bilingual('Accesso in sola lettura', 'Read-only access') },
    readWrite: { v: 'rw', n: bilingual('Accesso in lettura e scrittura', 'Read and write access') },
  }),
}

/**
 * Members are lower case and values upper case, and a lookup goes by the value: getText('HYBRID')
 * gives the description, getText('hybrid') an empty text.
 */
export const gmapLists = {
  mapType: valueList({
    roadmap: {
      v: 'ROADMAP',
      n: bilingual('Strade senza immagini satellitari', 'Streets without satellite pictures'),
    },
    satellite: {
      v: 'SATELLITE',
      n: bilingual('Immagini satellitari senza strade', 'Satellite pictures without streets'),
    },
    terrain: { v: 'TERRAIN', n: bilingual('Livelli del terreno e strade', 'Terrain levels and streets') },
    hybrid: { v: 'HYBRID', n: bilingual('Immagini satellitari e strade', 'Satellite pictures and streets') },
  }),
}

export const chartJsLists = {
  chartType: nameList(...CHART_TYPES),
}

/**
 * Values such as 'LineChart' and 'TreeMap' are class names of the Google Charts library, so their
 * spelling matters, capitals included. 'DonutChart' is not one of them: the library draws a donut
 * as a pie chart with a hole.
 */
export const googleChartsLists = {
  chartType: valueList({
    line: 'LineChart',
    bar: 'BarChart',
    pie: 'PieChart',
    geo: 'GeoChart',
    scatter: 'ScatterChart',
    column: 'ColumnChart',
    histogram: 'Histogram',
    combo: 'ComboChart',
    gauge: 'Gauge',
    area: 'AreaChart',
    steppedArea: 'SteppedAreaChart',
    bubble: 'BubbleChart',
    donut: 'DonutChart',
    org: 'OrgChart',
    treemap: 'TreeMap',
    table: 'Table',
    timeline: 'Timeline',
    candlestick: 'CandlestickChart',
    sankey: 'Sankey',
    gantt: 'Gantt',
  }),
}

export const canvasGaugeLists = { gaugeType: valueList({ Linear: 'linear', Radial: 'Radial' }) }

/**
 * Both lists are built from the calendar's shared arrays, whose order is also the order of the
 * items. Each name is its own value.
 */
export const calendarLists = {
  views: nameList(...CALENDAR_VIEWS),
  themes: nameList(...CALENDAR_THEMES),
}

/**
 * The picker types are described only to carry a text, as their values equal their names. A
 * format's value differs from its name by more than case: Hex is 'hexa'.
 */
export const colorPickerLists = {
  pickerTypes: valueList({
    basic: {
      v: 'basic',
      n: bilingual('Selettore semplice con le funzioni di base', 'A simpler picker with the basic functions'),
    },
    full: {
      v: 'full',
      n: bilingual(
        'Selettore completo con alcune funzioni avanzate',
        'A complete picker with some advanced functions',
      ),
    },
  }),
  pickerThemes: valueList({ Monolith: 'monolith', Classic: 'classic', Nano: 'nano' }),
  pickerFormats: valueList({ Hex: 'hexa', Rgba: 'rgba' }),
}

/**
 * The types keep their capitals while the easings begin in lower case. Custom is the one type
 * whose value is another word, 'Path'.
 */
export const progressBarLists = {
  progressType: valueList({ Line: 'Line', Circle: 'Circle', SemiCircle: 'SemiCircle', Custom: 'Path' }),
  progressEasing: valueList({
    Linear: 'linear',
    EaseOut: 'easeOut',
    EaseIn: 'easeIn',
    EaseInOut: 'easeInOut',
    Bounce: 'bounce',
  }),
}

/** The values are the two bits by which a QR code names its level. */
export const qrCodeLists = { errorLevels: valueList({ Low: 1, Medium: 0, High: 3, Highest: 2 }) }

/**
 * The numbers work as bits: both is 3, which is vertical 1 and horizontal 2 together. A new
 * direction that should combine with these would need 4.
 */
export const scrollContainerLists = { scrollDirections: valueList({ vertical: 1, horizontal: 2, both: 3 }) }

/**
 * The value of Accepted is 'queued', so getText('queued') gives 'Accepted' and getText('accepted')
 * gives an empty text.
 */
export const dropZoneLists = {
  Status: valueList({
    Added: 'added',
    Accepted: 'queued',
    Uploading: 'Uploading',
    Canceled: 'canceled',
    Error: 'error',
    Success: 'success',
  }),
}

/**
 * The numbers of Edges only count up and can't be combined like scroll directions: top 1 and left
 * 2 would add up to 3, which is bottom.
 */
export const interactableLists = {
  acceptedElements: nameList('parent', 'siblings', 'children', 'view'),
  axis: nameList('x', 'y'),
  invertValues: nameList('none', 'negate', 'reposition'),
  dragTypes: nameList('drag', 'move', 'copy'),
  Edges: valueList({ top: 1, left: 2, bottom: 3, right: 4 }),
}

/**
 * Only some members have a description, so a picker shows the two kinds side by side: 'fade'
 * appears under its name, 'flip' with its bilingual text.
 */
export const swiperLists = {
  paginationTypes: valueList({
    none: 'none',
    bullets: 'bullets',
    dynbullets: { v: 'dynbullets', n: bilingual('Punti dinamici', 'Dynamic bullets') },
    fraction: 'fraction',
    progressbar: { v: 'progressbar', n: bilingual('Barra di avanzamento', 'Progress bar') },
  }),
  effects: valueList({
    slide: 'slide',
    fade: 'fade',
    cube: 'cube',
    coverflow: 'coverflow',
    flip: { v: 'flip', n: bilingual('Le pagine si girano come carte', 'Pages turn over like cards') },
  }),
}

export const ionMenuLists = { menuTypes: nameList('reveal', 'overlay') }

export const ionButtonsLists = { buttonPositions: nameList('start', 'end') }

/**
 * A placement can be its own name. The layouts have hyphens in their values, which can't follow a
 * dot in code, so iconTop stands for 'icon-top'.
 */
export const ionTabsLists = {
  tabsPlacement: nameList('top', 'bottom'),
  tabsLayout: valueList({
    iconTop: 'icon-top',
    iconBottom: 'icon-bottom',
    iconLeft: 'icon-left',
    iconRight: 'icon-right',
    iconHide: 'icon-hide',
    titleHide: 'title-hide',
  }),
}

/**
 * These are short names and not all of them CSS keywords: CSS writes 'space-around' where this
 * list has 'around'.
 */
export const ionRowLists = {
  Alignment: nameList('start', 'center', 'end', 'stretch', 'baseline'),
  Justification: nameList('start', 'center', 'end', 'around', 'between'),
}

/**
 * The prefix "c" also keeps the order. JavaScript lists keys such as "1" before other names, so
 * bare numbers would push auto and fluid to the end. The sizes are numbers: decodeValue(6) finds
 * c6, decodeValue('6') nothing.
 */
export const ionColLists = {
  Sizes: valueList({
    auto: 'auto',
    fluid: 'fluid',
    c1: 1,
    c2: 2,
    c3: 3,
    c4: 4,
    c5: 5,
    c6: 6,
    c7: 7,
    c8: 8,
    c9: 9,
    c10: 10,
    c11: 11,
    c12: 12,
  }),
}

export const ionCardSectionLists = {
  SectionTypes: valueList({ Content: 'content', Header: 'header', Title: 'title' }),
}

export const ionTextLists = {
  IonTextTypes: nameList('h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'p', 'span'),
  IonAlignment: nameList('left', 'center', 'right'),
}

export const ionItemLists = {
  detailType: nameList('none', 'push'),
  ItemType: nameList('default', 'header', 'divider', 'button'),
}

export const ionButtonLists = {
  iconPositions: nameList('left', 'right', 'only'),
  fabPositions: nameList('top', 'bottom'),
  fabAlignments: nameList('left', 'center', 'right'),
}

/**
 * None is 0, a real value that counts as false in a condition. Code that asks whether a type is
 * set has to compare with undefined.
 */
export const ionInputLists = {
  labelPositions: nameList('fixed', 'stacked', 'floating', 'hidden'),
  numPadType: valueList({ None: 0, MobileOnly: 1, Always: 2 }),
}

/**
 * The same numbers as numPadType, but 0 has another name, so a text must come from the right list:
 * getText(0) gives 'Never' here and 'None' there.
 */
export const ionDateTimeLists = { usePickerList: valueList({ Never: 0, MobileOnly: 1, Always: 2 }) }

/**
 * The label positions repeat those of ionInputLists in a separate list. A position added to one
 * doesn't appear in the other.
 */
export const ionAutoCompleteLists = {
  labelPositions: nameList('fixed', 'stacked', 'floating', 'hidden'),
  backdropPosition: nameList('none', 'combo', 'all'),
}

/**
 * The icon positions differ from those of ionButtonLists: 'top' is here and 'right' is not, so the
 * two lists can't replace each other.
 */
export const ionSwipeLists = {
  swipeSide: nameList('left', 'right'),
  iconPositions: nameList('left', 'top', 'only'),
}

/**
 * The underscore in ios_small is only in the member's name, which is also its text. The value has
 * a hyphen.
 */
export const ionSpinnerLists = {
  Types: valueList({
    ios: 'ios',
    ios_small: 'ios-small',
    bubbles: 'bubbles',
    circles: 'circles',
    crescent: 'crescent',
    dots: 'dots',
  }),
}

/** Values that widgets of every kind share. */
export const styleLists = {
  Colors: nameList('primary', 'secondary', 'danger', 'light', 'dark', 'bright', 'vibrant'),
  Sizes: nameList('small', 'medium', 'large'),
  Paddings: valueList({
    full: 'padding',
    horizontal: 'padding-horizontal',
    vertical: 'padding-vertical',
    top: 'padding-top',
    bottom: 'padding-bottom',
    left: 'padding-left',
    right: 'padding-right',
  }),
}
