/*
 * Joins the HtmlEditor row of the widget table with the TextEditor class, passing later settings
 * and method calls on to its instance. The class is imported above as a type only, so the library
 * arrives with load() and not with this module.
 */
import { editorWidgets } from '../../../common/widgets/editors'
import type { PropertiesOf } from '../../../common/widgetTable'
import { asGiven, wrappedWidget } from '../kit/wrappedWidget'
import type { TextEditor } from './htmlLibrary'

type Row = typeof editorWidgets.HtmlEditor
export type TextSettings = PropertiesOf<Row>

export const HtmlEditor = wrappedWidget<Row, TextEditor, TextSettings>(editorWidgets.HtmlEditor, {
  async load() {
    const { TextEditor } = await import('./htmlLibrary')
    return (node, settings, element) => new TextEditor(node, settings, element)
  },
  destroy: (editor) => editor.destroy(),
  live: (editor, changes) => editor.change(changes),
  settings: asGiven(editorWidgets.HtmlEditor),
  methods: {
    getSelectedText: (editor) => editor.selected,
    switchMode: (editor) => editor.switchMode(),
    replaceSelection: (editor, html) => editor.insert(html),
  },
})
