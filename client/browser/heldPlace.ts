// Keeps what the user reads at its place while rows come and go above it. Most browsers do that by themselves, but not
// those of iPhones.

import type { MainFrame } from '../mainFrame'

/** Must be called before the page is changed. The function that it gives must be called afterwards. */
export function holdPlace({ lastScrollEvent }: MainFrame): () => void {
  const scroller = lastScrollEvent?.srcElement
  const isNeeded = scroller instanceof HTMLElement && scroller.scrollTop > 0
  if (!isNeeded || CSS.supports('overflow-anchor', 'auto')) return () => undefined
  const { left, width, top } = scroller.getBoundingClientRect()
  const row = document.elementFromPoint(left + width / 2, top + 1)
  if (!row || row === scroller || !scroller.contains(row)) return () => undefined
  // Where the row stands in the content, whoever scrolls.
  const place = (): number => row.getBoundingClientRect().top + scroller.scrollTop
  const before = place()
  return () => {
    if (row.isConnected) scroller.scrollTop += place() - before
  }
}
