// A menu beside an element.

import { plainText } from '../../../../common/texts'
import type { MenuItem, MenuOptions } from '../../../../common/popups'
import { move } from '../../../widget'
import type { Client } from '../../../widget'
import { addStyle, create } from '../../kit/create'
import { setIcon } from '../../kit/icons'
import { markup } from '../../kit/markup'
import { Overlay } from '../../kit/overlay'
import { pinTo } from '../../kit/placement'
import { makePressable } from '../../kit/press'
import { placePopover } from '../popover'

/**
 * Used when the options give no length of their own: a missing animation becomes NaN and then 200,
 * and so does 0, while 350 stays 350. Only false turns the motion off.
 */
const USUAL_TIME = 200

export function showMenu(
  client: Client,
  options: MenuOptions,
  onAnswer: (id?: unknown) => void,
  cbId?: unknown,
): void {
  const { items = [], style = '', rect, animation } = options
  const list = create('ion-list')
  const content = create('div', 'popover-content', create('div', 'popover-viewport', list))
  const wrapper = create('div', 'popover-wrapper', content)
  const node = create('ion-popover', `popover-cmp show-page ion-menu ${style}`.trim(), wrapper)
  const motion = { duration: animation === false ? 0 : Number(animation) || USUAL_TIME }

  // Each way out ends here, and a menu that has ended answers no second time. The answer goes out
  // at once, while the node stays on the page until it has faded. The function names overlay
  // before it is declared, which works because nothing calls it until the menu is built.
  const close = (id?: unknown): void => {
    if (!overlay.end()) return
    move(wrapper, [{ opacity: '1' }, { opacity: '0' }], motion, () => node.remove())
    onAnswer(id)
  }
  for (const item of items) list.append(createItem(client, item, () => close(item.id)))
  const reference = referenceOf(client, options)
  const overlay = new Overlay(client, node, {
    box: wrapper,
    role: 'menu',
    label: reference?.ariaLabel || reference?.textContent || 'Menu',
    cbId,
    dismiss: () => close(),
  })
  list.addEventListener('keydown', moveFocus)
  // A right click beside the menu is meant for the element under it.
  overlay.backdrop.addEventListener('contextmenu', (event) => {
    // Keeps the browser's own menu away. The element below gets a new event, since one that is
    // being dispatched can't be dispatched again. The new one takes over the coordinates and the
    // bubbling of the old.
    event.preventDefault()
    close()
    const { clientX, clientY } = event
    document.elementFromPoint(clientX, clientY)?.dispatchEvent(new MouseEvent('contextmenu', event))
  })

  if (reference) placePopover(client, reference, content, options)
  else {
    node.classList.add('popover-no-ref')
    if (typeof rect === 'string') pinTo(rect, wrapper)
    else if (rect) Object.assign(content.style, { position: 'absolute', ...rect })
  }
  move(wrapper, [{ opacity: '0' }, { opacity: '1' }], motion)
  // The arrow keys are heard on the list, so they work only once the focus is inside it.
  list.querySelector<HTMLElement>('button:enabled')?.focus({ preventScroll: true })
}

/** The element beside which the menu stands. The menu takes its name from it. */
function referenceOf({ eleMap }: Client, { refObj }: MenuOptions): HTMLElement | undefined {
  // An id that is unknown, or whose entry has no domObj, counts as no reference: the menu is then
  // placed by rect and called "Menu".
  const reference = refObj ? eleMap.get(refObj) : undefined
  return reference && 'domObj' in reference ? (reference.domObj as HTMLElement) : undefined
}

function createItem(client: Client, item: MenuItem, onTap: () => void): HTMLElement {
  // Only a title marked as html keeps its markup. A subtitle goes through markup() either way.
  const label = item.html
    ? markup(client, 'ion-label', '', item.title)
    : create('ion-label', '', plainText(item.title ?? ''))
  label.toggleAttribute('item-left', true)
  if (item.subtitle) label.append(markup(client, 'p', '', item.subtitle))
  const node = create('button', 'item', create('div', 'item-inner', create('div', 'input-wrapper', label)))
  node.setAttribute('role', 'menuitem')
  node.setAttribute('detail-none', 'true')
  node.disabled = item.disabled === true
  addStyle(node, item.style)
  if (item.icon) {
    const icon = create('ion-icon')
    setIcon(client, icon, item.icon)
    icon.toggleAttribute('item-left', true)
    node.prepend(icon)
  }
  makePressable(node, onTap)
  return node
}

function moveFocus(event: KeyboardEvent): void {
  if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return
  event.preventDefault()
  const items = [...(event.currentTarget as HTMLElement).querySelectorAll<HTMLElement>('button:enabled')]
  const at = items.indexOf(document.activeElement as HTMLElement)
  // The focus goes round at both ends. Of three items, Down on the last gives 3 % 3 = 0, the
  // first, and Up on the first gives -1, which at() counts from the end. With no enabled item the
  // index is NaN, at() finds nothing and the focus stays.
  items.at((at + (event.key === 'ArrowDown' ? 1 : -1)) % items.length)?.focus()
}
