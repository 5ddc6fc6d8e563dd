// The widgets of the Bootstrap set.

import type { WidgetRows } from '../widgetTable'

const KINDS = ['default', 'primary', 'success', 'info', 'warning', 'danger'] as const
const SIZES = ['lg', 'sm', 'xs'] as const

export const bootstrapWidgets = {
  BSButton: {
    tag: 'button',
    words: 'btn btn-default',
    properties: {
      btnstyle: { words: 'btn-', values: [...KINDS, 'link'], usual: 'default' },
      height: { words: 'btn-', values: SIZES },
      block: { word: 'btn-block' },
      active: { word: 'active' },
      label: { own: 'text' },
    },
  },
  BSPanel: {
    tag: 'div',
    words: 'panel panel-default',
    properties: { type: { words: 'panel-', values: KINDS, usual: 'default' } },
  },
  BSPanelSection: {
    tag: 'div',
    words: 'panel-body',
    properties: { type: { words: 'panel-', values: ['heading', 'body', 'footer'], usual: 'body' } },
  },
} as const satisfies WidgetRows
