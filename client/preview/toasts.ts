// Errors and warnings of the app pop up beside it. When several come at once, they are only counted.

const SHOWN_FOR = 5000
/** Milliseconds in which it moves in and out. */
const [ENTRY, EXIT] = [10, 500]

/**
 * Keeps one toast open and reuses it: the first message shows its text, and from the second on a
 * count and the kinds replace it. Each message restarts the time until closing, which also resets
 * the counters.
 */
export class Toasts {
  private open: HTMLElement | undefined
  private closing: ReturnType<typeof setTimeout> | undefined
  private errors = 0
  private warnings = 0

  notifyError(text: string, isWarning = false): void {
    if (isWarning) this.warnings++
    else this.errors++
    const classes = `notification notification-${this.errors > 0 ? 'negative' : 'alert'}`
    if (this.open) {
      const count = document.createElement('b')
      count.textContent = String(this.errors + this.warnings)
      // One error and two warnings give "3 Errors / Warnings".
      this.open.replaceChildren(count, ` ${this.kinds()}`)
      this.open.className = `${classes} visible`
    } else {
      const toast = document.createElement('div')
      toast.className = classes
      toast.textContent = text
      document.getElementById('preview-container-element')!.append(toast)
      this.open = toast
      // Added later, so that the element can first be drawn without the class and a transition has
      // a state to start from.
      setTimeout(() => toast.classList.add('visible'), ENTRY)
    }
    clearTimeout(this.closing)
    this.closing = setTimeout(() => this.close(), SHOWN_FOR)
  }

  private kinds(): string {
    if (this.errors === 0) return 'Warnings'
    return this.warnings === 0 ? 'Errors' : 'Errors / Warnings'
  }

  private close(): void {
    const { open } = this
    // Cleared before the element is gone, so a message during the exit opens a new toast instead
    // of joining the leaving one.
    this.open = undefined
    this.errors = this.warnings = 0
    open?.classList.remove('visible')
    setTimeout(() => open?.remove(), EXIT)
  }
}
