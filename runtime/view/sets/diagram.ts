/*
 * Builds the diagram set, whose key `mermaid` is exported under the library-neutral name
 * `diagram`.
 */
import { diagramWidgets } from '../../../common/widgets/diagram'
import { widgetSet } from './widgetSet'

export const { mermaid: diagram } = widgetSet(diagramWidgets)
