// The caret of a text field.

type TextField = HTMLInputElement | HTMLTextAreaElement

/** Start of the selection, which is the caret when nothing is selected; -1 for a field without one, like a number. */
export function getCursorPos(field: TextField): number {
  try {
    return field.selectionStart ?? -1
  } catch {
    return -1
  }
}

/** Puts the caret there, with nothing selected; nothing happens in a field without a selection. */
export function setCursorPos(field: TextField, position: number): void {
  try {
    field.select()
    field.setSelectionRange(position, position)
  } catch {
    // The field has no text selection.
  }
}

/** A text that is rewritten while the user types keeps the caret before the same letters. */
export function holdCaret(field: HTMLElement, rewrite: () => void): void {
  const isText = field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement
  const caret = isText && document.activeElement === field ? getCursorPos(field) : -1
  if (!isText || caret < 0) {
    rewrite()
    return
  }
  const behind = field.value.length - caret
  rewrite()
  setCursorPos(field, Math.max(0, field.value.length - behind))
}
