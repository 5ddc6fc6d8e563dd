// A panel for a field, with wheels or a keypad. On a phone it slides up from the bottom. Elsewhere it stands beside the
// field and points to it.

import { move } from '../../widget'
import type { Client } from '../../widget'
import { create } from './create'
import { Overlay } from './overlay'
import { placeBeside } from './placement'
import { isSmartphone } from './platform'

export interface PanelOptions {
  readonly field: HTMLElement
  readonly content: HTMLElement
  /** Class words of the outermost node. */
  readonly words?: string
  /** The name of the panel for people who don't see it. */
  readonly label?: string
  /** False: the page isn't dimmed. */
  readonly dims?: boolean
  /** Called when the user leaves the panel by the backdrop, Escape or a step back. */
  readonly dismiss: (event?: Event) => void
}

const SLIDE = { duration: 400, easing: 'cubic-bezier(.36,.66,.04,1)' }
const FADE = { duration: 200 }
const DISTANCE = 10
const CLEAR = { opacity: '0.01' }
const DIMMED = { opacity: '0.4' }

export class Panel {
  private readonly overlay: Overlay
  readonly isSheet: boolean
  private readonly dims: boolean
  private readonly moving: HTMLElement

  constructor(client: Client, { field, content, words = '', label, dims = true, dismiss }: PanelOptions) {
    this.isSheet = isSmartphone(client)
    this.dims = dims && this.isSheet
    this.moving = this.isSheet ? create('div', 'picker-wrapper', content) : create('div', 'popover-wrapper')
    const node = this.isSheet
      ? create('ion-picker-cmp', `picker-cmp ${words}`.trim(), this.moving)
      : create('ion-popover', `popover-cmp ${words}`.trim(), this.moving)
    const box = create('div', 'popover-content')
    const pointer = create('div', 'popover-arrow')
    if (!this.isSheet) {
      box.append(content)
      this.moving.append(pointer, box)
    }
    this.overlay = new Overlay(client, node, { box: this.moving, label, dismiss })
    if (!this.isSheet) placeBeside(field, box, { distance: DISTANCE, pointer })
    const [away, shown] = this.places()
    move(this.moving, [away, shown], this.isSheet ? SLIDE : FADE)
    if (this.dims) move(this.overlay.backdrop, [CLEAR, DIMMED], SLIDE)
  }

  close(onGone?: () => void): void {
    if (!this.overlay.end()) return
    const [away, shown] = this.places()
    if (this.dims) move(this.overlay.backdrop, [DIMMED, CLEAR], SLIDE)
    move(this.moving, [shown, away], this.isSheet ? SLIDE : FADE, () => {
      this.overlay.node.remove()
      onGone?.()
    })
  }

  private places(): readonly [away: Record<string, string>, shown: Record<string, string>] {
    return this.isSheet
      ? [{ transform: 'translateY(100%)' }, { transform: 'translateY(0)' }]
      : [{ opacity: '0' }, { opacity: '1' }]
  }
}
