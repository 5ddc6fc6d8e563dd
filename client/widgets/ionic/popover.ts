// Puts a small box beside its element. On Android it covers the element, on an iPhone it points to it, unless the app says
// whether it should.

import type { DialogReference } from '../../../common/screens'
import type { Client } from '../../widget'
import { create } from '../kit/create'
import { placeBeside } from '../kit/placement'
import { platformOf } from '../kit/platform'

type Wishes = Omit<DialogReference, 'id'>

export function placePopover(client: Client, reference: HTMLElement, box: HTMLElement, wishes: Wishes): void {
  const { position: side, whisker, whiskerSize } = wishes
  const isIos = platformOf(client) === 'ios'
  const covers = whisker === undefined && !isIos
  // Where the box points to its element only because this is an iPhone, the offset was meant for one that covers it.
  const offset = whisker === undefined && isIos ? 0 : wishes.offset
  const distance = offset ?? (covers ? -reference.offsetHeight : 0)
  if (!(whisker ?? isIos)) {
    placeBeside(reference, box, { side, distance })
    return
  }
  const pointer = create('div', 'popover-arrow')
  if (whiskerSize) pointer.style.setProperty('--whisker', `${whiskerSize}px`)
  box.before(pointer)
  placeBeside(reference, box, { side, distance: distance + pointer.offsetHeight, pointer })
}
