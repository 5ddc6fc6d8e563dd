// Names of pressed keys, as activation keys use them: "CTRL-S", "SHIFT-F13", "ENTER".

export type KeyPress = Pick<KeyboardEvent, 'keyCode' | 'shiftKey' | 'ctrlKey' | 'metaKey' | 'altKey'>

const NAMED_KEYS: ReadonlyMap<number, string> = new Map([
  [27, 'ESC'],
  [13, 'ENTER'],
  [46, 'DEL'],
  [8, 'BACK'],
])
const F1 = 112
const F12 = 123

export function getKey(event: KeyPress): string {
  const control = event.ctrlKey || event.metaKey
  const prefixes = (control ? 'CTRL-' : '') + (event.altKey ? 'ALT-' : '') + (event.shiftKey ? 'SHIFT-' : '')
  return prefixes + keyPart(event.keyCode, event.shiftKey, control)
}

function keyPart(code: number, shift: boolean, control: boolean): string {
  // Modifiers give the twelve function keys further numbers, up to F48.
  if (code >= F1 && code <= F12) return `F${code - F1 + 1 + (shift ? 12 : 0) + (control ? 24 : 0)}`
  return NAMED_KEYS.get(code) ?? String.fromCharCode(code)
}

/** The browser closes it with Escape by itself. An old one has no such menus, and `:is` forgives what it doesn't know. */
export function hasOpenMenu(around: ParentNode): boolean {
  return around.querySelector(':is(:popover-open)') !== null
}
