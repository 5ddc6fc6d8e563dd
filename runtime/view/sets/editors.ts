/*
 * Builds two editors from one table; `aceEditor` is exported as `codeEditor`, while `htmlEditor`
 * keeps its key.
 */
import { editorWidgets } from '../../../common/widgets/editors'
import { widgetSet } from './widgetSet'

export const { aceEditor: codeEditor, htmlEditor } = widgetSet(editorWidgets)
