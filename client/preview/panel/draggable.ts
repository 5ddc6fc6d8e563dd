// Lets people drag something from the panel onto the app, with the mouse or a finger.

import { FingerDrag } from '../../viewEditor/fingers'
import type { Preview } from '../preview'

export function makeDraggable(
  node: HTMLElement,
  data: Readonly<Record<string, string>>,
  { frame }: Preview,
  /** The drag has begun, or ended. */
  onDrag?: (isRunning: boolean) => void,
): void {
  node.draggable = true
  node.addEventListener('dragstart', ({ dataTransfer }) => {
    for (const [type, value] of Object.entries(data)) dataTransfer?.setData(type, value)
    onDrag?.(true)
  })
  node.addEventListener('dragend', () => onDrag?.(false))

  // Made at the first movement, so a mere tap starts no drag and reports none to onDrag.
  let drag: FingerDrag | undefined
  let last = { clientX: 0, clientY: 0 }
  node.addEventListener(
    'touchmove',
    (event) => {
      const touch = event.changedTouches[0]!
      // Keeps the page from scrolling under the finger, which is why the listener can't be
      // passive.
      event.preventDefault()
      if (!drag) {
        drag = new FingerDrag(frame.window)
        for (const [type, value] of Object.entries(data)) drag.dataTransfer.setData(type, value)
        onDrag?.(true)
      }
      // The touch is measured from the preview's page, but the drag needs places within the frame.
      // With the frame at 120, 40, a finger at 500, 300 becomes 380, 260.
      const { left, top } = frame.node.getBoundingClientRect()
      last = { clientX: touch.clientX - left, clientY: touch.clientY - top }
      drag.move(last)
    },
    { passive: false },
  )
  node.addEventListener('touchend', () => {
    drag?.end(last)
    if (drag) onDrag?.(false)
    drag = undefined
  })
}
