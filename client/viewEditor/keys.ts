// Keys belong to the environment while its user edits.

import type { Editor } from './editor'
import { keysOf } from './messages'

/** The browser must not do with these what it does otherwise: undo, redo, save, find, select all. */
const WITH_CONTROL = new Set(['z', 'y', 's', 'f', 'a'])
const ALONE = new Set(['F1', 'F5'])

export function keyHandler(editor: Editor, event: KeyboardEvent): void {
  const keys = keysOf(event)
  const isCommand = keys.ctr ? WITH_CONTROL.has(event.key.toLowerCase()) : !/^F\d+$/.test(event.key)
  if (editor.readOnly || isCommand || ALONE.has(event.key)) event.preventDefault()
  if (!editor.readOnly) editor.send({ key: event.keyCode, c: 'keydown', ...keys })
}
