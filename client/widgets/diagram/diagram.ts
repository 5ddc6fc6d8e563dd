import { diagramWidgets } from '../../../common/widgets/diagram'
import { isRecord } from '../../../common/values'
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
    destroy: (remove) => remove(),
    live: {},
    settings: {
      value: (value) => ({ value: value.replaceAll('\\n', '\n') }),
      options: (options) => ({ options: typeof options === 'string' ? parse(options) : options }),
    },
    methods: {},
  },
)

function parse(text: string): object {
  try {
    const record: unknown = JSON.parse(text)
    return isRecord(record) ? record : {}
  } catch {
    return {}
  }
}
