// Shows and hides boxes in the middle of the screen.

import { move } from '../../../widget'
import type { Client } from '../../../widget'
import type { Overlay } from '../../kit/overlay'
import { platformOf } from '../../kit/platform'

const MOTION = { duration: 200 }
const DIMMED = { ios: '0.3', md: '0.5' }

export function showBox(client: Client, { backdrop }: Overlay, box: HTMLElement, dims = true): void {
  const away = { opacity: '0.01', transform: 'scale(1.1)' }
  move(box, [away, { opacity: '1', transform: 'scale(1)' }], MOTION)
  if (dims) move(backdrop, [{ opacity: '0.01' }, { opacity: DIMMED[platformOf(client)] }], MOTION)
}

/** Removes the overlay from the page. It must have ended already. */
export function hideBox({ node, backdrop }: Overlay, box: HTMLElement, onGone?: () => void): void {
  const shown = { opacity: '1', transform: 'scale(1)' }
  move(backdrop, [{ opacity: backdrop.style.opacity }, { opacity: '0' }], MOTION)
  move(box, [shown, { opacity: '0', transform: 'scale(0.9)' }], MOTION, () => {
    node.remove()
    onGone?.()
  })
}
