// A short message that disappears after a while, or with its button.

import { plainText } from '../../../../common/texts'
import type { ToastOptions } from '../../../../common/popups'
import { move } from '../../../widget'
import type { Client } from '../../../widget'
import { ensureLook } from '../../kit/boxLook'
import { addStyle, create } from '../../kit/create'
import { markup } from '../../kit/markup'
import { platformOf } from '../../kit/platform'

const MOTION = { duration: 400, easing: 'cubic-bezier(.36,.66,.04,1)' }
const USUAL_DURATION = 3000
/** Milliseconds until a screen reader has noticed a new node. */
const NOTICED = 300
/** The distance from the edge, in pixels. */
const OFFSET = { ios: 10, md: 0 }

export function showToast(client: Client, options: ToastOptions, onGone: () => void): void {
  const { message = '', html, position = 'bottom', style, showCloseButton, closeButtonText = 'OK' } = options
  const text = html
    ? markup(client, 'div', 'toast-message', message)
    : create('div', 'toast-message', plainText(message))
  const container = create('div', 'toast-container', text)
  const node = create('div', `toast-wrapper toast-${position}`, container)
  // Screen readers read what appears in such a node, without moving the focus. They leave out what comes together with it.
  node.setAttribute('role', 'status')
  text.ariaHidden = 'true'
  setTimeout(() => (text.ariaHidden = null), NOTICED)
  addStyle(node, style)
  if (showCloseButton) {
    const inner = create('span', 'button-inner', closeButtonText)
    container.append(create('button', 'toast-button disable-hover button button-clear', inner))
  }
  client.root.append(node)
  ensureLook(node)
  // The command that turns the page may follow.
  requestAnimationFrame(() => moveIn(client, node, options, onGone))
}

function moveIn(
  client: Client,
  node: HTMLElement,
  { position = 'bottom', showCloseButton, duration }: ToastOptions,
  onGone: () => void,
): void {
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
  if (showCloseButton) node.querySelector('button')!.addEventListener('click', close)
  else setTimeout(close, duration || USUAL_DURATION)
}

/** A footer holds the page's most important button, which must stay in sight. While pages turn, there are two. */
function footerHeight({ root }: Client): number {
  const shown = [...root.querySelectorAll('ion-footer')].filter(
    (footer) => !footer.closest('[style*="display: none"]'),
  )
  return Math.max(0, ...shown.map(({ clientHeight }) => clientHeight))
}
