// Messages to the page of the development preview, which may stand around this one.

/** The preview has the same origin as the app. Other pages around this one must not get its messages. */
export function postToPreview(message: unknown): void {
  if (window.parent !== window) window.parent.postMessage(message, location.origin)
}
