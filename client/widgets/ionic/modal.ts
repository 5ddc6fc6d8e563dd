// The frame of a screen that opens over the others: a page that slides up, or a small box beside an element. A press
// outside counts as a step back. The application side has the stack of screens, and closes this one like any other.

import type { ViewOptions } from '../../../common/screens'
import { isRecord } from '../../../common/values'
import { expandNames, move } from '../../widget'
import type { DialogElement, ElementDescription } from '../../widget'
import { Container } from '../base/container'
import { backRoadOf } from '../kit/back'
import { addStyle, create } from '../kit/create'
import { Overlay } from '../kit/overlay'
import { pinTo } from '../kit/placement'
import { platformOf } from '../kit/platform'
import { placePopover } from './popover'

interface ModalOptions extends ViewOptions {
  /** Milliseconds that the frame takes to appear and disappear. False: it does so at once. */
  animation?: boolean | number
}

const EASING = 'cubic-bezier(.36,.66,.04,1)'
const PAGE_TIME = { ios: 400, md: 250 }
const BOX_TIME = 150
const DIMMED = '0.4'
const TEXTS = 'p, ion-label, span, button'

export class IonModal extends Container implements DialogElement {
  private opt: ModalOptions = {}
  private overlay!: Overlay
  /** The node that slides or fades. */
  private moving!: HTMLElement
  /** The screen has closed, and the frame is only shown until it is out of sight. */
  isLeaving = false
  /** An app may open a screen past its stack of screens. Then no step back leads from it, and it is asked to close. */
  readonly isOnStack = backRoadOf(this.client).takeNewStep()
  private timer: ReturnType<typeof setTimeout> | undefined

  override build(given: ElementDescription): void {
    const { options, ...description } = expandNames(given)
    this.opt = isRecord(options) ? { ...options } : {}
    this.domObj = create(this.opt.modal ? 'div' : 'ion-popover-inner', this.opt.modal ? 'modal-wrapper' : '')
    const node = this.opt.modal ? this.createPage() : this.createBox()
    addStyle(node, this.opt.extcls)
    this.overlay = new Overlay(this.client, node, {
      box: this.moving,
      isScreen: true,
      dismiss: () => this.dismiss(),
    })
    this.updateElement(description)
    this.attachEvents(description.events)
    this.createChildren(description)
  }

  override getRootObject(): HTMLElement {
    return this.overlay.node
  }

  /** The frame floats, so its parent doesn't place any of its nodes. */
  override rootNodes(): HTMLElement[] {
    return []
  }

  /** The content is complete, so the frame can be placed and shown. */
  positionElement(): void {
    const { modal, timeout, position, ref } = this.opt
    this.takeName()
    this.overlay.takeFocus()
    if (timeout) this.timer = setTimeout(() => this.askToClose(), timeout)
    const box = modal ? this.domObj : this.domObj.parentElement!.parentElement!
    if (isRecord(position)) Object.assign(box.style, { position: 'absolute', ...position })
    else if (position) pinTo(position, this.moving)
    const reference = !modal && ref ? this.client.eleMap.get(ref.id) : undefined
    if (reference && 'domObj' in reference)
      placePopover(this.client, reference.domObj as HTMLElement, box, ref!)
    else this.overlay.node.classList.add('popover-no-ref')
    const [away, shown] = this.places()
    move(this.moving, [away, shown], this.motion())
    const dimmed = modal || !reference ? DIMMED : '0.1'
    move(this.overlay.backdrop, [{ opacity: '0.01' }, { opacity: dimmed }], this.motion())
  }

  /** Hides the frame with the screen in it. */
  override close(): void {
    clearTimeout(this.timer)
    if (!this.overlay.end()) return
    this.isLeaving = true
    const [away, shown] = this.places()
    const { view, overlay } = this
    move(overlay.backdrop, [{ opacity: overlay.backdrop.style.opacity }, { opacity: '0' }], this.motion())
    move(this.moving, [shown, away], this.motion(), () => {
      super.close()
      overlay.node.remove()
      if (view.dialog !== this) return
      view.dialog = undefined
      view.close()
    })
  }

  /** Takes the name of the dialog from its title, or else from its first text. */
  private takeName(): void {
    const { domObj, id, moving } = this
    const name = domObj.querySelector('.toolbar-title, h1, h2, h3, h4, h5, h6') ?? domObj.querySelector(TEXTS)
    if (name) moving.setAttribute('aria-labelledby', (name.id ||= `${id}-title`))
  }

  private createPage(): HTMLElement {
    this.moving = this.domObj
    return create('ion-modal', 'modal-cmp show-page', this.domObj)
  }

  private createBox(): HTMLElement {
    const box = create('div', 'popover-content', create('div', 'popover-viewport', this.domObj))
    const { width, height } = this.opt
    if (width) box.style.width = lengthOf(width)
    if (height) box.style.height = lengthOf(height)
    this.moving = create('div', 'popover-wrapper', box)
    return create('ion-popover', 'popover-cmp show-page', this.moving)
  }

  private dismiss(): void {
    if (this.opt.modal && this.opt.autoclose === false) return
    const button = this.domObj.querySelector<HTMLElement>('.back-button')
    if (button) button.click()
    else if (this.isOnStack && backRoadOf(this.client).turnPage) history.back()
    else this.askToClose()
  }

  askToClose(): void {
    this.client.mainFrame.sendEvents([{ obj: this.view.id, id: 'close', content: {} }])
  }

  private places(): readonly [away: Record<string, string>, shown: Record<string, string>] {
    if (!this.opt.modal) return [{ opacity: '0' }, { opacity: '1' }]
    const start = platformOf(this.client) === 'ios' ? '100%' : '40px'
    return [
      { transform: `translateY(${start})`, opacity: '0.01' },
      { transform: 'translateY(0)', opacity: '1' },
    ]
  }

  private motion(): { duration: number; easing: string } {
    const { animation, modal } = this.opt
    const usual = modal ? PAGE_TIME[platformOf(this.client)] : BOX_TIME
    return { duration: animation === false ? 0 : Number(animation) || usual, easing: EASING }
  }
}

function lengthOf(length: string | number): string {
  return typeof length === 'number' ? `${length}px` : length
}
