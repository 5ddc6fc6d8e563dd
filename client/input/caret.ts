// The caret of a text field.

type TextField = HTMLInputElement | HTMLTextAreaElement

/** The start of the selection. Without a selection it is the caret; -1 for a field that has none, like a date. */
export function getCursorPos(field: TextField): number {
  try {
    return field.selectionStart ?? -1
  } catch {
    return -1
  }
}

/** Puts the caret there and selects nothing. Does nothing in a field without a caret. */
export function setCursorPos(field: TextField, position: number): void {
  try {
    field.select()
    field.setSelectionRange(position, position)
  } catch {
    // The field has no text selection.
  }
}

/** Keeps the caret before the same letters while the text is rewritten, and a selection: its user is about to replace it. */
export function holdCaret(field: HTMLElement, rewrite: () => void): void {
  const isText = field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement
  const caret = isText && document.activeElement === field ? getCursorPos(field) : -1
  if (!isText || caret < 0) {
    rewrite()
    return
  }
  const end = field.selectionEnd!
  const behind = field.value.length - end
  rewrite()
  const newEnd = Math.max(0, field.value.length - behind)
  if (end > caret) field.setSelectionRange(caret, newEnd)
  else setCursorPos(field, newEnd)
}
