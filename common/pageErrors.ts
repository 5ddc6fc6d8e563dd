// Errors that browsers report of a page.

/** Some are only notices: something is drawn one frame later. Nothing has failed. */
export function isFailure(message: string): boolean {
  return !message.startsWith('ResizeObserver loop')
}
