// What somebody types while the app moves the focus to the field that shows his record now.

/** Milliseconds after which nobody expects the focus any more. */
const LONGEST_WAIT = 1000

/** Keeps the letters until a field has the focus, and enters them there. */
export function keepKeys(): void {
  let typed = ''
  const wait = new AbortController()
  const { signal } = wait
  const timer = setTimeout(() => wait.abort(), LONGEST_WAIT)
  const keep = (event: KeyboardEvent): void => {
    if (event.key.length > 1 || event.ctrlKey || event.metaKey) return
    event.preventDefault()
    typed += event.key
  }
  const enter = (): void => {
    clearTimeout(timer)
    wait.abort()
    // The only way that the field also takes for typing.
    if (typed) document.execCommand('insertText', false, typed)
  }
  window.addEventListener('keydown', keep, { capture: true, signal })
  window.addEventListener('focusin', enter, { signal })
}
