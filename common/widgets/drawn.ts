// Widgets that draw: gauges, progress, a pad to sign on, and QR codes.

import { answers, does, given, told } from '../widgetMembers'
import type { WidgetRows } from '../widgetTable'

export interface Highlight {
  from: number
  to: number
  color: string
}

/** The gauge's own settings, which it takes as they come. */
const GAUGE_NUMBERS = [
  'minValue',
  'maxValue',
  'minorTicks',
  'numbersMargin',
  'valueInt',
  'valueDec',
  'majorTicksInt',
  'majorTicksDec',
  'animationDuration',
  'fontNumbersSize',
  'fontTitleSize',
  'fontUnitsSize',
  'fontValueSize',
  'needleStart',
  'needleEnd',
  'needleWidth',
  'needleCircleSize',
  'borderOuterWidth',
  'borderMiddleWidth',
  'borderInnerWidth',
  'borderShadowWidth',
  'valueBoxStroke',
  'valueBoxWidth',
  'valueBoxBorderRadius',
  'highlightsWidth',
  'barWidth',
  'barStrokeWidth',
  'barLength',
  'barBeginCircle',
  'barShadow',
  'borderRadius',
  'startAngle',
  'ticksAngle',
  'ticksWidth',
  'ticksWidthMinor',
  'ticksPadding',
  'width',
  'height',
] as const
const GAUGE_FLAGS = [
  'exactTicks',
  'strokeTicks',
  'animatedValue',
  'animateOnInit',
  'borders',
  'animation',
  'needle',
  'needleShadow',
  'needleCircleInner',
  'needleCircleOuter',
  'valueBox',
  'valueTextShadow',
  'barProgress',
  'useMinPath',
] as const
const GAUGE_TEXTS = [
  'units',
  'title',
  'valueText',
  'animationRule',
  'animationTarget',
  'barStartPosition',
  'needleType',
  'needleSide',
  'numberSide',
  'tickSide',
  'highlightsLineCap',
  'colorPlate',
  'colorPlateEnd',
  'colorMajorTicks',
  'colorMinorTicks',
  'colorStrokeTicks',
  'colorTitle',
  'colorUnits',
  'colorNumbers',
  'colorNeedle',
  'colorNeedleEnd',
  'colorNeedleShadowUp',
  'colorNeedleShadowDown',
  'colorNeedleCircleOuter',
  'colorNeedleCircleOuterEnd',
  'colorNeedleCircleInner',
  'colorNeedleCircleInnerEnd',
  'colorValueText',
  'colorValueTextShadow',
  'colorBorderShadow',
  'colorBorderOuter',
  'colorBorderOuterEnd',
  'colorBorderMiddle',
  'colorBorderMiddleEnd',
  'colorBorderInner',
  'colorBorderInnerEnd',
  'colorValueBoxRect',
  'colorValueBoxRectEnd',
  'colorValueBoxBackground',
  'colorValueBoxShadow',
  'colorBarStroke',
  'colorBar',
  'colorBarEnd',
  'colorBarProgress',
  'colorBarProgressEnd',
  'colorBarShadow',
  'fontNumbers',
  'fontTitle',
  'fontUnits',
  'fontValue',
  'fontNumbersStyle',
  'fontTitleStyle',
  'fontUnitsStyle',
  'fontValueStyle',
  'fontNumbersWeight',
  'fontTitleWeight',
  'fontUnitsWeight',
  'fontValueWeight',
] as const

const all = <Name extends string, Kind extends string>(
  names: readonly Name[],
  own: Kind,
): { readonly [N in Name]: { readonly own: Kind } } =>
  Object.fromEntries(names.map((name) => [name, { own }])) as { [N in Name]: { own: Kind } }

export const PROGRESS_TYPES = ['Line', 'Circle', 'SemiCircle', 'Path'] as const
export const PROGRESS_EASINGS = ['linear', 'easeOut', 'easeIn', 'easeInOut', 'bounce'] as const

export const drawnWidgets = {
  CanvasGauge: {
    tag: 'div',
    words: 'canvasgauge',
    role: 'meter',
    shows: 'value',
    properties: {
      type: { own: ['radial', 'linear'] },
      value: { own: 'number' },
      /** Makes the drawing up to five times as wide or high as its box, which cuts it. */
      zoomX: { own: 'number' },
      zoomY: { own: 'number' },
      /** Without them there are six, evenly between the least and the greatest value. */
      majorTicks: given<readonly (string | number)[]>(),
      /** Coloured ranges, also as a text: "0 50 green, 50 100 red". */
      highlights: given<readonly Highlight[] | string>(),
      ...all(GAUGE_NUMBERS, 'number'),
      ...all(GAUGE_FLAGS, 'flag'),
      ...all(GAUGE_TEXTS, 'text'),
    },
  },
  ProgressBar: {
    tag: 'div',
    words: 'progress-shape',
    role: 'progressbar',
    reports: { value: 'state' },
    shows: 'value',
    properties: {
      type: { own: PROGRESS_TYPES },
      value: { own: 'number' },
      maxValue: { own: 'number' },
      /** For the type "Path": the id of a picture in the page, whose first path is filled. */
      path: { own: 'text' },
      color: { own: 'text' },
      /** In hundredths of the shape's width. */
      strokeWidth: { own: 'number' },
      trailColor: { own: 'text' },
      trailWidth: { own: 'number' },
      fill: { own: 'text' },
      /** Milliseconds. */
      duration: { own: 'number' },
      easing: { own: PROGRESS_EASINGS },
      /** "@" stands for the value. */
      textValue: { own: 'text' },
      textColor: { own: 'text' },
      /** The shape's colour changes from one to the other while it fills. */
      fromColor: { own: 'text' },
      toColor: { own: 'text' },
    },
    events: { endAnimation: told<{ value: number; stopped: boolean }>() },
    methods: {
      /** Without a movement. */
      setValue: does<[value: number]>(),
      stop: does(),
    },
  },
  SignaturePad: {
    tag: 'div',
    words: 'signature-pad',
    takesFiles: true,
    properties: {
      dotSize: { own: 'number' },
      minWidth: { own: 'number' },
      maxWidth: { own: 'number' },
      velocityFilterWeight: { own: 'number' },
      backgroundColor: { own: 'text' },
      penColor: { own: 'text' },
    },
    events: { onBegin: told(), onEnd: told() },
    methods: {
      clear: does(),
      isEmpty: answers<boolean>(),
      toDataUrl: answers<string, [format?: SignatureFormat]>(),
      /** The picture arrives as the file of `onUpload`. */
      uploadSignature: does<[format?: SignatureFormat]>(),
    },
  },
  QRCode: {
    tag: 'div',
    words: 'qr-code',
    role: 'img',
    shows: 'text',
    properties: {
      text: { own: 'text' },
      /** The `text` of a design arrives as this. */
      innerText: { own: 'text' },
      width: { own: 'number' },
      height: { own: 'number' },
      colorDark: { own: 'text' },
      colorLight: { own: 'text' },
      /** As the codes write it: 1 is the lowest level, then 0, 3 and 2. */
      correctLevel: { own: [0, 1, 2, 3] },
    },
  },
} as const satisfies WidgetRows

export type SignatureFormat = 'png' | 'jpeg' | 'svg'
