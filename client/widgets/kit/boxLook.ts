// Questions and messages get their look from the sheet of the mobile widgets. In pages without it they would stand as plain text
// below the app, which waits for an answer that nobody sees.

let isChecked = false

/** `node`: the outermost one of a box that has just been added to the page. */
export function ensureLook(node: HTMLElement): void {
  if (isChecked) return
  isChecked = true
  if (getComputedStyle(node).position !== 'static') return
  import('./plainBoxes').catch((error: unknown) => {
    isChecked = false
    console.error('The look of questions did not load:', error)
  })
}
