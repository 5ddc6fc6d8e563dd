import type { MermaidConfig } from 'mermaid'
import { given } from '../widgetMembers'
import type { Plain } from '../widgetMembers'
import type { WidgetRows } from '../widgetTable'

export const diagramWidgets = {
  /** A diagram that its text describes: "graph LR; A --> B". */
  Mermaid: {
    tag: 'div',
    words: 'diagram',
    shows: 'value',
    properties: {
      value: { own: 'text' },
      /** Settings of the library. They hold for this diagram alone. */
      options: given<Plain<MermaidConfig> | string>(),
    },
  },
} as const satisfies WidgetRows
