// A list that shows only its first rows. It asks for more when the user comes near the last of them.

import { isShown } from '../../browser/shown'
import type { Container } from './container'
import { findScroller } from './scrolling'

/** Milliseconds in which new rows arrive. Only then the list looks where they end. */
const ARRIVAL = 30
/** Half a screen before the end of the rows. Being far below it counts as well. */
const NEAR = '1000000px 0px 50% 0px'

export class ListPaging {
  private timer: ReturnType<typeof setTimeout> | undefined
  private observer: IntersectionObserver | undefined
  /** Waits for a list that is hidden. */
  private appearance: ResizeObserver | undefined
  /** Shows the user that more rows follow. */
  private mark: HTMLElement | undefined

  constructor(private readonly list: Container) {}

  /** `lastId`: the last element, after which more rows will follow. Nothing when the list is complete. */
  update(lastId: string | null): void {
    this.stop()
    if (lastId) this.timer = setTimeout(() => this.watch(lastId), ARRIVAL)
  }

  stop(): void {
    clearTimeout(this.timer)
    this.observer?.disconnect()
    this.appearance?.disconnect()
    this.hideMark()
  }

  /** New rows are added at the end, where the mark is. */
  hideMark(): void {
    this.mark?.remove()
    this.mark = undefined
  }

  private watch(lastId: string): void {
    const { client, domObj } = this.list
    // Which node scrolls a hidden list can't be seen before it is shown.
    if (!isShown(domObj)) {
      this.appearance = new ResizeObserver(() => isShown(domObj) && this.update(lastId))
      this.appearance.observe(domObj)
      return
    }
    this.mark = document.createElement('div')
    this.mark.className = 'more-rows'
    domObj.append(this.mark)
    const last = client.eleMap.get(lastId)
    const scroller = findScroller(domObj, client.root)
    this.observer = new IntersectionObserver(
      (entries) => {
        if (entries.some(({ isIntersecting }) => isIntersecting)) this.ask(scroller)
      },
      { root: scroller, rootMargin: NEAR },
    )
    const row = last && 'domObj' in last ? (last.domObj as HTMLElement) : undefined
    // A hidden row would never come into sight.
    this.observer.observe(row && isShown(row) ? row : this.mark)
  }

  private ask(scroller: HTMLElement): void {
    // Asks only once for each page. The application side tells when to look again.
    this.observer?.disconnect()
    const { client, id } = this.list
    const pos = scroller.scrollTop
    client.mainFrame.sendEvents([
      this.list.changeEvent('scrollTop', pos),
      { obj: id, id: 'onNextPage', content: { pos } },
    ])
  }
}
