// A sheet of buttons that slides up from the bottom.

import { plainText } from '../../../../common/texts'
import type { ActionSheetButton, ActionSheetOptions } from '../../../../common/popups'
import { move } from '../../../widget'
import type { Client } from '../../../widget'
import { create } from '../../kit/create'
import { setIcon } from '../../kit/icons'
import { markup } from '../../kit/markup'
import { Overlay } from '../../kit/overlay'
import { ownWords } from '../../kit/ownWords'
import { platformOf } from '../../kit/platform'
import { makePressable } from '../../kit/press'

const MOTION = { duration: 400, easing: 'cubic-bezier(.36,.66,.04,1)' }
const DIMMED = { ios: '0.4', md: '0.26' }

export function showActionSheet(
  client: Client,
  { title = '', buttons = [] }: ActionSheetOptions,
  onAnswer: (button: number | undefined) => void,
  cbId?: unknown,
): void {
  const heading = markup(client, 'div', 'action-sheet-title', title)
  heading.hidden = !title
  const actions = create('div', 'action-sheet-group', heading)
  const cancels = create('div', 'action-sheet-group')
  const container = create('div', 'action-sheet-container', actions)
  const wrapper = create('div', 'action-sheet-wrapper', container)
  const node = create('ion-action-sheet', 'action-sheet-cmp', wrapper)
  // The answer for a dismissed sheet: the number of the first cancel button, or undefined without
  // one.
  let cancelNumber: number | undefined

  // Uses `overlay` and `dimmed`, which get their values further down, so it may run only once both
  // are set. The answer goes out at once, while the sheet still slides for 400 ms; the node is
  // removed after that.
  const close = (number: number | undefined): void => {
    // Without this return, a press while the sheet slides away would start the movement and answer
    // again.
    if (!overlay.end()) return
    move(wrapper, [{ transform: 'translateY(0)' }, { transform: 'translateY(100%)' }], MOTION, () =>
      node.remove(),
    )
    move(overlay.backdrop, [{ opacity: dimmed }, { opacity: '0' }], MOTION)
    onAnswer(number)
  }
  buttons.forEach((given, at) => {
    const button: ActionSheetButton = typeof given === 'string' ? { text: given } : given
    // Without an id, the place in the whole list counts, cancel buttons included: 'A', { text:
    // 'B', id: 7 }, 'C' answer 0, 7 and 2.
    const number = button.id || at
    // Later cancel buttons don't replace the first one, even when its number is 0.
    if (button.cancel) cancelNumber ??= number
    const group = button.cancel ? cancels : actions
    const shown = createButton(client, button)
    makePressable(shown, () => close(number))
    group.append(shown)
  })
  // Cancel buttons get a group of their own below the others, wherever the list has them.
  if (cancels.firstChild) container.append(cancels)

  const overlay = new Overlay(client, node, {
    box: wrapper,
    label: heading.textContent || ownWords('Scelte'),
    cbId,
    dismiss: () => close(cancelNumber),
    // Unlike a dismissal, going back answers undefined even when there is a cancel button.
    goBack: () => close(undefined),
  })
  const dimmed = DIMMED[platformOf(client)]
  move(wrapper, [{ transform: 'translateY(100%)' }, { transform: 'translateY(0)' }], MOTION)
  move(overlay.backdrop, [{ opacity: '0.01' }, { opacity: dimmed }], MOTION)
}

function createButton(client: Client, { text, icon, destructive, cssClass }: ActionSheetButton): HTMLElement {
  const inner = create('span', 'button-inner', plainText(text ?? ''))
  if (icon && platformOf(client) === 'md') {
    const image = create('ion-icon')
    setIcon(client, image, icon, 'action-sheet-icon')
    inner.prepend(image)
  }
  // Without `destructive` the middle entry is false or undefined, which the filter drops. A
  // `cssClass` takes the place of the default class only.
  const words = ['disable-hover', destructive && 'action-sheet-destructive', 'action-sheet-button']
  return create(
    'button',
    [...words, cssClass ?? 'action-sheet-button-default'].filter(Boolean).join(' '),
    inner,
  )
}
