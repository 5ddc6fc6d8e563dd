/*
 * Describes the diagram widget for `wrappedWidget`: how to load it, shape its settings and remove
 * it.
 */
import { diagramWidgets } from '../../../common/widgets/diagram'
import { givenRecord } from '../kit/givenRecord'
import { wrappedWidget } from '../kit/wrappedWidget'

export interface DiagramSettings {
  value?: string
  options?: object
}

export const Mermaid = wrappedWidget<typeof diagramWidgets.Mermaid, () => void, DiagramSettings>(
  diagramWidgets.Mermaid,
  {
    async load() {
      const { drawDiagram } = await import('./library')
      return (node, settings) => drawDiagram(node, settings)
    },
    // What `drawDiagram` gave back is itself the function that removes the diagram.
    destroy: (remove) => remove(),
    live: {},
    settings: {
      value: (value) => ({ value }),
      // Options that can't be taken as a record become an empty one.
      options: (options) => ({ options: givenRecord(options) ?? {} }),
    },
    methods: {},
  },
)
