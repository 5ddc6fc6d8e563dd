// Tells the application side how far the user has scrolled a container.

import type { ClientEvent } from '../../../common/protocol'
import type { Client } from '../../client'
import type { Container } from './container'

/** A scroll that follows so soon comes from the position that the application side has set. */
const ECHO_TIME = 100

/** A recorded test, and everybody in a shared session, follow the scrolling of every container. */
export function reportsAlways({ isTestAuto, clientType }: Client): boolean {
  return isTestAuto || clientType !== undefined
}

export function reportScrolling(container: Container): void {
  let top = container.getScrollTop()
  let left = container.getScrollLeft()
  container.domObj.onscroll = (event) => {
    const { scrollSetTime } = container
    if (scrollSetTime !== undefined && performance.now() - scrollSetTime <= ECHO_TIME) return
    const events: ClientEvent[] = []
    if (container.getScrollTop() !== top) {
      top = container.getScrollTop()
      events.push(container.changeEvent('scrollTop', top))
    }
    if (container.getScrollLeft() !== left) {
      left = container.getScrollLeft()
      events.push(container.changeEvent('scrollLeft', left))
    }
    events.push({ obj: container.id, id: 'onScroll', content: container.saveEvent(event) })
    container.client.mainFrame.sendEvents(events)
  }
}
