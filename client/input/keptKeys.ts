// What somebody types while the app moves the focus to the field that shows his record now.

/** Milliseconds after which nobody expects the focus any more. */
const LONGEST_WAIT = 1000

/** Keeps the letters until a field has the focus, and enters them there. `begun`: what comes before them. */
export function keepKeys(begun: string): void {
  const keys = begun ? [begun] : []
  const wait = new AbortController()
  const { signal } = wait
  const stop = (): void => wait.abort()
  const timer = setTimeout(stop, LONGEST_WAIT)
  const keep = (event: KeyboardEvent): void => {
    const { key, ctrlKey, metaKey } = event
    if (ctrlKey || metaKey || (key.length > 1 && key !== 'Backspace' && key !== 'Tab')) return
    event.preventDefault()
    // It would bring the letters into the next field, which may show another record.
    if (key !== 'Tab') keys.push(key)
  }
  const enter = (): void => {
    clearTimeout(timer)
    stop()
    const isNumber = document.activeElement?.matches('[type=number]')
    for (const key of keys) {
      // A number field can't replace a comma itself while it takes a command.
      const text = isNumber && key === ',' ? '.' : key
      // The only way that the field also takes for typing.
      document.execCommand(key === 'Backspace' ? 'delete' : 'insertText', false, text)
    }
  }
  window.addEventListener('keydown', keep, { capture: true, signal })
  window.addEventListener('focusin', enter, { signal })
  // Whoever taps another field means that one.
  window.addEventListener('pointerdown', stop, { capture: true, signal })
}
