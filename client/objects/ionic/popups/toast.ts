// A short message that disappears after a while, or with its button.

import { plainText } from '../../../../common/texts'
import type { ToastOptions } from '../../../../common/popups'
import { move } from '../../../widget'
import type { Client } from '../../../widget'
import { addStyle, create } from '../../kit/create'
import { markup } from '../../kit/markup'
import { platformOf } from '../../kit/platform'

const MOTION = { duration: 400, easing: 'cubic-bezier(.36,.66,.04,1)' }
const USUAL_DURATION = 3000
/** The distance from the edge, in pixels. */
const OFFSET = { ios: 10, md: 0 }

export function showToast(client: Client, options: ToastOptions, onGone: () => void): void {
  const { message = '', html, position = 'bottom', style, showCloseButton, closeButtonText = 'OK' } = options
  const text = html
    ? markup(client, 'div', 'toast-message', message)
    : create('div', 'toast-message', plainText(message))
  const container = create('div', 'toast-container', text)
  const node = create('div', `toast-wrapper toast-${position}`, container)
  // Screen readers read the message without moving the focus.
  node.setAttribute('role', 'status')
  addStyle(node, style)
  client.root.append(node)

  const offset = OFFSET[platformOf(client)]
  const places = {
    bottom: [
      { transform: 'translateY(100%)' },
      { transform: `translateY(-${offset + footerHeight(client)}px)` },
    ],
    top: [{ transform: 'translateY(-100%)' }, { transform: `translateY(${offset}px)` }],
    middle: [{ opacity: '0.01' }, { opacity: '1' }],
  } as const
  const [away, shown] = places[position]
  if (position === 'middle')
    node.style.top = `${Math.floor((client.root.offsetHeight - node.offsetHeight) / 2)}px`
  move(node, [away, shown], MOTION)
  const close = (): void => {
    move(node, [shown, away], MOTION, () => {
      if (!node.isConnected) return
      node.remove()
      onGone()
    })
  }
  if (!showCloseButton) {
    setTimeout(close, options.duration || USUAL_DURATION)
    return
  }
  const button = create(
    'button',
    'toast-button disable-hover button button-clear',
    create('span', 'button-inner', closeButtonText),
  )
  button.addEventListener('click', close)
  container.append(button)
}

/** The footer holds the page's most important button, which must stay in sight. */
function footerHeight({ root }: Client): number {
  const { left, bottom, width } = root.getBoundingClientRect()
  const lowest = document.elementFromPoint(left + width / 2, bottom - 1)
  return lowest?.closest('ion-footer')?.clientHeight ?? 0
}
