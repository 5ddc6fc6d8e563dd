// While people edit a screen, the app in it must not react to what they do.

import type { Client } from '../client'
import { isInPopup } from './nodes'

export type Handlers = { [Name in keyof HTMLElementEventMap]?: (event: HTMLElementEventMap[Name]) => void }

const KEPT_FROM_APP = [
  'pointerdown pointermove pointerup pointerover pointerout pointerenter pointerleave',
  'mousedown mousemove mouseup mouseover mouseout mouseenter mouseleave',
  'touchstart touchmove touchend touchcancel click dblclick auxclick contextmenu',
  'keydown keypress keyup beforeinput paste cut',
  'dragstart drag dragenter dragover dragleave drop dragend',
].flatMap((names) => names.split(' ')) as (keyof HTMLElementEventMap)[]

/** Only popups still get what people do: a question must have its answer, and whatever is below it can't be seen. */
export function listen(client: Client, handlers: Handlers, signal: AbortSignal): void {
  const { ownerDocument: page } = client.root
  for (const name of KEPT_FROM_APP) {
    const handle = handlers[name] as ((event: Event) => void) | undefined
    page.defaultView!.addEventListener(
      name,
      (event) => {
        if (isInPopup(client, event.target)) return
        event.stopPropagation()
        // Links, switches and fields react to a click by themselves.
        if (event.type === 'click' || event.type === 'beforeinput') event.preventDefault()
        handle?.(event)
      },
      { capture: true, passive: false, signal },
    )
  }
}
