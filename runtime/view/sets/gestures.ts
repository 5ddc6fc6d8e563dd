import type { ClientEvent } from '../../../common/protocol'
import { asRecord } from '../../../common/values'
import { gestureWidgets } from '../../../common/widgets/gestures'
import { widgetOfSet } from '../description'
import { designWith } from '../design'
import { fromRows } from '../widgets/fromRows'

class Interactable extends fromRows(gestureWidgets).Interactable {
  /** The element that was dragged shows another record by now, so it goes back to its place. */
  override passOn(event: ClientEvent): ClientEvent | undefined {
    const { draggedElementId } = asRecord(event.content)
    if (event.id === 'onDrop' || event.id === 'onDragEnd') this.undoMovement(String(draggedElementId))
    return super.passOn(event)
  }
}

export const interactable = designWith<Interactable>({
  class: 'Interactable',
  [widgetOfSet]: Interactable,
})
