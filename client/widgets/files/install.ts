// The area for files.

import '../kit/shared'
import { fileWidgets } from '../../../common/widgets/files'
import type { Client } from '../../widget'
import { registerRows } from '../kit/tableWidgets'
import { DropZone } from './dropZone'

/**
 * The key DropZone is also the name of the row in fileWidgets that the widget is built from.
 */
export function installFiles(client: Client): void {
  registerRows(client, fileWidgets, { DropZone })
}
