// A list that shows only its first rows asks for more when the user comes near the last of them.

import type { Container } from './container'
import { findScroller } from './scrolling'

/** Milliseconds in which the new rows arrive before the list looks at where they end. */
const ARRIVAL = 30
/** Half a screen before the last row shows; rows that are above the screen count as well. */
const NEAR = '1000000px 0px 50% 0px'

export class ListPaging {
  private timer: ReturnType<typeof setTimeout> | undefined
  private observer: IntersectionObserver | undefined
  /** Tells the user that the list goes on. */
  private mark: HTMLElement | undefined

  constructor(private readonly list: Container) {}

  /** `lastId`: the element behind which the rows are to go on; nothing when the list is complete. */
  update(lastId: string | null): void {
    this.stop()
    if (lastId) this.timer = setTimeout(() => this.watch(lastId), ARRIVAL)
  }

  stop(): void {
    clearTimeout(this.timer)
    this.observer?.disconnect()
    this.hideMark()
  }

  /** New rows come to the end of the list, where the mark stands. */
  hideMark(): void {
    this.mark?.remove()
    this.mark = undefined
  }

  private watch(lastId: string): void {
    const { client, domObj } = this.list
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
    this.observer.observe(last && 'domObj' in last ? (last.domObj as HTMLElement) : this.mark)
  }

  private ask(scroller: HTMLElement): void {
    // Once for each page: the application side says when to look again.
    this.observer?.disconnect()
    const { client, id } = this.list
    const pos = scroller.scrollTop
    client.mainFrame.sendEvents([
      this.list.changeEvent('scrollTop', pos),
      { obj: id, id: 'onNextPage', content: { pos } },
    ])
  }
}
