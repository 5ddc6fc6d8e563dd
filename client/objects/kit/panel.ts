// A panel that belongs to a field: wheels, a keypad. On a phone it slides up from the bottom, elsewhere it stands beside
// the field with an arrow to it.

import { arrow, computePosition, flip, offset, shift } from '@floating-ui/dom'
import type { Client } from '../../widget'
import { move } from './motion'
import { Overlay } from './overlay'
import { isSmartphone } from './platform'

export interface PanelOptions {
  readonly field: HTMLElement
  readonly content: HTMLElement
  /** Class words of the outermost node. */
  readonly words?: string
  /** What it is about, for those who don't see it. */
  readonly label?: string
  /** The user leaves it by the backdrop, Escape or the way back. */
  readonly dismiss: (event?: Event) => void
}

const SLIDE = { duration: 400, easing: 'cubic-bezier(.36,.66,.04,1)' }
const FADE = { duration: 200 }
const DISTANCE = 10

export class Panel {
  private readonly overlay: Overlay
  private readonly isSheet: boolean
  private readonly moving: HTMLElement

  constructor(client: Client, { field, content, words = '', label, dismiss }: PanelOptions) {
    this.isSheet = isSmartphone(client)
    const node = document.createElement(this.isSheet ? 'ion-picker-cmp' : 'ion-popover')
    node.className = `${this.isSheet ? 'picker-cmp' : 'popover-cmp'} ${words}`.trim()
    this.moving = document.createElement('div')
    this.moving.className = this.isSheet ? 'picker-wrapper' : 'popover-wrapper'
    node.append(this.moving)
    if (this.isSheet) this.moving.append(content)
    else standBeside(field, this.moving, content)
    this.overlay = new Overlay(client, node, { box: this.moving, label, dismiss })
    if (this.isSheet)
      move(this.moving, [{ transform: 'translateY(100%)' }, { transform: 'translateY(0)' }], SLIDE)
    else move(this.moving, [{ opacity: '0' }, { opacity: '1' }], FADE)
  }

  close(onGone?: () => void): void {
    if (!this.overlay.end()) return
    const gone = (): void => {
      this.overlay.node.remove()
      onGone?.()
    }
    if (this.isSheet)
      move(this.moving, [{ transform: 'translateY(0)' }, { transform: 'translateY(100%)' }], SLIDE, gone)
    else move(this.moving, [{ opacity: '1' }, { opacity: '0' }], FADE, gone)
  }
}

function standBeside(field: HTMLElement, wrapper: HTMLElement, content: HTMLElement): void {
  const tip = document.createElement('div')
  tip.className = 'popover-arrow'
  const box = document.createElement('div')
  box.className = 'popover-content'
  box.append(content)
  wrapper.append(tip, box)
  const middleware = [offset(DISTANCE), flip(), shift({ padding: DISTANCE }), arrow({ element: tip })]
  const place = async (): Promise<void> => {
    const { x, y, placement, middlewareData } = await computePosition(field, box, {
      placement: 'bottom',
      middleware,
    })
    Object.assign(box.style, { left: `${x}px`, top: `${y}px` })
    const isAbove = placement.startsWith('top')
    Object.assign(tip.style, {
      left: `${x + (middlewareData.arrow?.x ?? 0)}px`,
      top: `${isAbove ? y + box.offsetHeight : y - DISTANCE}px`,
      transform: isAbove ? 'rotate(180deg)' : '',
    })
  }
  place().catch(reportError)
}
