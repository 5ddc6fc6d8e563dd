/*
 * Makes the diagram widget known to a client by joining its shared description with its
 * implementation.
 */
import '../kit/shared'
import { diagramWidgets } from '../../../common/widgets/diagram'
import type { Client } from '../../widget'
import { registerRows } from '../kit/tableWidgets'
import { Mermaid } from './diagram'

export function installDiagrams(client: Client): void {
  registerRows(client, diagramWidgets, { Mermaid })
}
