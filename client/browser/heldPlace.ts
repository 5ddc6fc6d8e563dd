// Keeps what the user reads at its place while rows come and go above it. Most browsers do that by themselves, but not
// those of iPhones. A list that gets another order stays scrolled as it is: all would follow one of its rows far away.

import type { MainFrame } from '../mainFrame'

/** Must be called before the page is changed. The function that it gives must be called afterwards. */
export function holdPlace({ lastScrollEvent }: MainFrame): () => void {
  const scroller = lastScrollEvent?.srcElement
  if (!(scroller instanceof HTMLElement) || scroller.scrollTop <= 0) return () => undefined
  const { left, width, top } = scroller.getBoundingClientRect()
  const row = document.elementFromPoint(left + width / 2, top + 1)
  if (!row || row === scroller || !scroller.contains(row)) return () => undefined
  // Where the row stands in the content, whoever scrolls.
  const place = (): number => row.getBoundingClientRect().top + scroller.scrollTop
  const before = place()
  const isInOrder = noteOrder(row, scroller)
  return () => {
    if (!isInOrder()) stay(scroller)
    else if (row.isConnected && !CSS.supports('overflow-anchor', 'auto'))
      scroller.scrollTop += place() - before
  }
}

/** Whether the row, or the next one if it has gone, still has one of its neighbours. New ones may stand between them. */
function noteOrder(row: Element, scroller: Element): () => boolean {
  const around: [Element, Element[], number][] = []
  for (let at = row; at !== scroller; at = at.parentElement!) {
    const siblings = [...at.parentElement!.children]
    around.push([at.parentElement!, siblings, siblings.indexOf(at)])
  }
  return () =>
    around.every(([parent, siblings, place]) => {
      // Most changes leave it at that, and a list may be long.
      if (siblings[place]!.nextElementSibling === siblings[place + 1]) return true
      const before = siblings.filter((one) => one.parentElement === parent)
      const known = new Set(before)
      const now = [...parent.children].filter((one) => known.has(one))
      const next = siblings.slice(place).find((one) => known.has(one))!
      const [from, to] = [before.indexOf(next), now.indexOf(next)]
      return before[from - 1] === now[to - 1] || before[from + 1] === now[to + 1]
    })
}

/** The browser lays the page out while it follows nothing. */
function stay(scroller: HTMLElement): void {
  const { overflowAnchor } = scroller.style
  scroller.style.overflowAnchor = 'none'
  scroller.getBoundingClientRect()
  scroller.style.overflowAnchor = overflowAnchor
}
