// Editors for formatted texts and for code.

import '../kit/shared'
import { editorWidgets } from '../../../common/widgets/editors'
import type { Client } from '../../widget'
import { addSheet } from '../../browser/sheet'
import { registerRows } from '../kit/tableWidgets'
import { AceEditor } from './code'
import css from './editors.scss?inline'
import { HtmlEditor } from './html'

/**
 * Adds the style sheet first, then registers both widgets with the rows of the table. HtmlEditor
 * is the name of its row there too.
 */
export function installEditors(client: Client): void {
  addSheet(css)
  registerRows(client, editorWidgets, { AceEditor, HtmlEditor })
}
