// The widgets of the Material set.

import type { WidgetRows } from '../widgetTable'

const HUES = [
  'red',
  'pink',
  'purple',
  'indigo',
  'blue',
  'teal',
  'green',
  'orange',
  'brown',
  'grey',
  'white',
  'black',
] as const

/** What every widget of the set understands. */
const common = {
  shadow: { words: 'mdl-shadow--', values: [2, 3, 4, 6, 8, 16], end: 'dp' },
  backColor: { words: 'mdl-color--', values: HUES },
  textColor: { words: 'mdl-color-text--', values: HUES },
} as const

export const materialWidgets = {
  MDCard: { tag: 'div', words: 'mdl-card', properties: common },
  MDCardSection: {
    tag: 'div',
    properties: {
      ...common,
      secType: { words: 'mdl-card__', values: ['title', 'media', 'supporting-text', 'actions', 'menu'] },
      border: { word: 'mdl-card--border' },
      expand: { word: 'mdl-card--expand' },
    },
  },
} as const satisfies WidgetRows
