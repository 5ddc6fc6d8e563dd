// The page of the development preview, which may stand around this one.

/** It is served with the app: other pages around this one have no business with its messages. */
export function postToPreview(message: unknown): void {
  if (window.parent !== window) window.parent.postMessage(message, location.origin)
}
