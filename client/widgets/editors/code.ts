/*
 * Connects the code editor with its entry in the table of widgets. The settings go to the
 * constructor of CodeEditor first and to its change later, and the methods each pass a call on to
 * one member of it. The class is imported inside load, and above only as a type, so this module
 * doesn't pull the library in.
 */
import { editorWidgets } from '../../../common/widgets/editors'
import type { PropertiesOf } from '../../../common/widgetTable'
import { asGiven, wrappedWidget } from '../kit/wrappedWidget'
import type { CodeEditor } from './codeLibrary'

type Row = typeof editorWidgets.AceEditor
export type CodeSettings = PropertiesOf<Row>

export const AceEditor = wrappedWidget<Row, CodeEditor, CodeSettings>(editorWidgets.AceEditor, {
  async load() {
    const { CodeEditor } = await import('./codeLibrary')
    return (node, settings, element) => new CodeEditor(node, settings, element)
  },
  destroy: (editor) => editor.destroy(),
  live: (editor, changes) => editor.change(changes),
  resize: (editor) => editor.resize(),
  settings: asGiven(editorWidgets.AceEditor),
  methods: {
    getValue: (editor) => editor.text,
    getSelectedText: (editor) => editor.selected,
    insertText: (editor, text) => editor.insert(text),
    gotoLine: (editor, line) => editor.goTo(line),
    // The last argument chooses between the next match and all of them.
    find: (editor, text) => editor.find(text, false),
    findAll: (editor, text) => editor.find(text, true),
    setCompletionList: (editor, list) => editor.complete(list),
  },
})
