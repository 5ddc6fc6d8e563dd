// Tells the application side how far the user has scrolled a container.

import type { ClientEvent } from '../../../common/protocol'
import type { Client } from '../../client'
import type { Container } from './container'

/** A scroll within so many milliseconds was caused by the application side, and isn't reported. */
const ECHO_TIME = 100

/** Shared sessions need to know how every container is scrolled. */
export function reportsAlways({ clientType }: Client): boolean {
  return clientType !== undefined
}

/** Others see the container, too, and begin where its user is. */
export function shareScrolling(container: Container): void {
  const { client, rowCount, scroller } = container
  const moved = (['scrollTop', 'scrollLeft'] as const).filter((side) => scroller[side] > 0)
  if (moved.length > 0 && rowCount === undefined)
    client.mainFrame.sendEvents(moved.map((side) => container.changeEvent(side, scroller[side])))
  reportScrolling(container)
}

export function reportScrolling(container: Container): void {
  const { scroller, scrollPause } = container
  let { scrollTop: top, scrollLeft: left } = scroller
  let timer: ReturnType<typeof setTimeout> | undefined
  const report = (event: Event): void => {
    timer = undefined
    const events: ClientEvent[] = []
    if (scroller.scrollTop !== top) events.push(container.changeEvent('scrollTop', scroller.scrollTop))
    if (scroller.scrollLeft !== left) events.push(container.changeEvent('scrollLeft', scroller.scrollLeft))
    ;({ scrollTop: top, scrollLeft: left } = scroller)
    events.push({ obj: container.id, id: 'onScroll', content: container.saveEvent(event) })
    container.client.mainFrame.sendEvents(events)
  }
  scroller.addEventListener('scroll', (event) => {
    const { scrollSetTime } = container
    if (timer || (scrollSetTime !== undefined && performance.now() - scrollSetTime <= ECHO_TIME)) return
    if (scrollPause > 0) timer = setTimeout(() => report(event), scrollPause)
    else report(event)
  })
}
