// Shows markup that others have written. The launcher's page has all rights of the phone, so nothing in it may act.

import { inBackground } from './background'

/** A missing text shows as empty. */
export function showMarkup(element: HTMLElement, markup = ''): void {
  // Most of these texts are plain.
  if (/[<&]/.test(markup)) inBackground(showCleaned(element, markup))
  else element.textContent = markup
}

async function showCleaned(element: HTMLElement, markup: string): Promise<void> {
  const { default: purify } = await import('dompurify')
  element.innerHTML = purify.sanitize(markup)
}
