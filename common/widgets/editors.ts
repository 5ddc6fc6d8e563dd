// Editors for formatted texts and for code.

import { answers, does, given, told } from '../widgetMembers'
import type { WidgetRows } from '../widgetTable'

export interface Completion {
  value: string
  caption?: string
  meta?: string
  score?: number
}

export interface CompletionQuestion {
  prefix: string
  pos: { row: number; column: number }
  line: string
  /** The name before the cursor, with its dots. */
  token: string
}

export const editorWidgets = {
  AceEditor: {
    tag: 'div',
    words: 'code-editor',
    reports: { value: 'input' },
    shows: 'value',
    properties: {
      /** Settings of the editor's library. */
      options: given<object>(),
      theme: { own: 'text' },
      /** The language: "javascript", "sql". */
      mode: { own: 'text' },
      value: { own: 'text' },
      disabled: { own: 'flag' },
      basicAutocompletion: { own: 'flag' },
      liveAutocompletion: { own: 'flag' },
      snippets: { own: 'flag' },
      /** Of the names in the text, only those are offered that stand here, too. "§§" leaves out properties. */
      localFilter: { own: 'text' },
    },
    events: {
      onInput: told<object>(),
      onChange: told(),
      onBlur: told(),
      /** Its handler gives its own completions with `setCompletionList`. */
      onCompleter: told<CompletionQuestion>(),
    },
    methods: {
      getValue: answers<string>(),
      getSelectedText: answers<string>(),
      insertText: does<[text: string]>(),
      gotoLine: does<[line: number]>(),
      find: does<[text: string]>(),
      findAll: does<[text: string]>(),
      setCompletionList: does<[list: readonly Completion[]]>(),
    },
  },
  HtmlEditor: {
    tag: 'div',
    words: 'html-editor',
    reports: { value: 'input' },
    shows: 'value',
    properties: {
      value: { own: 'text' },
      disabled: { own: 'flag' },
      /** Groups of buttons: "strong,em;link". */
      btns: { own: 'text' },
      /** False shows the names of the buttons beside their signs. */
      hideButtonTexts: { own: 'flag' },
      /** Marks what is important, not what is bold: "strong" instead of "b". */
      semantic: { own: 'flag' },
      resetCss: { own: 'flag' },
      removeformatPasted: { own: 'flag' },
      autogrowOnEnter: { own: 'flag' },
      autogrow: { own: 'flag' },
      imageWidthModalEdit: { own: 'flag' },
    },
    events: { onInput: told(), onChange: told() },
    methods: {
      getSelectedText: answers<string>(),
      /** Between the formatted text and its source. */
      switchMode: does(),
      replaceSelection: does<[html: string]>(),
    },
  },
} as const satisfies WidgetRows
