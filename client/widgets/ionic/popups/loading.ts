// Covers the app while something is being done. Covers have ids, and each is shown, changed and removed independently.

import type { LoadingOptions } from '../../../../common/popups'
import { safeHtml } from '../../../widget'
import type { Client } from '../../../widget'
import { addStyle, create } from '../../kit/create'
import { Overlay, overlaysOf } from '../../kit/overlay'
import { createSpinner } from '../../kit/spinner'
import { hideBox, showBox } from './middleBox'

interface Cover {
  /** Created only when the wait lasts longer than `PATIENCE`. */
  overlay?: Overlay
  readonly box: HTMLElement
  readonly message: HTMLElement
  /** Functions to call when the cover has gone. */
  readonly waiting: (() => void)[]
  /** Stops holding back taps and keys. Once the cover is visible, its overlay does that. */
  readonly release: () => void
  timer?: ReturnType<typeof setTimeout>
}

const USUAL_ID = 'std-loading'
/**
 * In milliseconds. Nobody can read the message of a shorter wait. A page that opens has come to its place by then, and the
 * cover doesn't slow down its movement.
 */
const PATIENCE = 400

const covers = new WeakMap<Client, Map<string, Cover>>()

/** Shows, changes or removes the cover with this id. `onDone` is called when it has gone, or at once if it stays. */
export function setLoading(client: Client, options: LoadingOptions, onDone: () => void): void {
  const { id = USUAL_ID, message, style, duration, dismiss } = options
  const open = covers.get(client) ?? new Map<string, Cover>()
  covers.set(client, open)
  let cover = open.get(id)
  if (!cover && !dismiss) {
    cover = createCover(client, options)
    open.set(id, cover)
  }
  if (!cover) {
    onDone()
    return
  }
  addStyle(cover.box, style)
  if (message !== undefined) cover.message.innerHTML = safeHtml(client, message)
  const close = (): void => {
    open.delete(id)
    uncover(cover)
  }
  if (duration || dismiss) cover.waiting.push(onDone)
  if (duration) {
    clearTimeout(cover.timer)
    cover.timer = setTimeout(close, duration)
  } else if (dismiss) close()
  else onDone()
}

function createCover(
  client: Client,
  { message: text, showSpinner, showBackdrop, canGoBack }: LoadingOptions,
): Cover {
  // The cover will take the place of this node, below all popups that open from now on, and below a question that the user
  // is still reading.
  const question = overlaysOf(client).find(({ options }) => options.role === 'alertdialog')
  const place = document.createComment('')
  client.root.insertBefore(place, question?.node ?? null)
  const message = create('div', 'loading-content')
  const box = create('div', 'loading-wrapper', message)
  const stopHolding = holdInput(place)
  const show = (): void => {
    stopHolding()
    if (showSpinner !== false) box.prepend(create('div', 'loading-spinner', createSpinner(client)))
    const node = create('ion-loading', 'loading-cmp', box)
    cover.overlay = new Overlay(client, node, {
      box,
      role: 'status',
      label: text ? undefined : 'Un momento',
      place,
    })
    if (canGoBack) cover.overlay.backdrop.addEventListener('click', (event) => goBackBelow(client, event))
    showBox(client, cover.overlay, box, showBackdrop !== false)
  }
  const patience = setTimeout(show, PATIENCE)
  const release = (): void => {
    clearTimeout(patience)
    stopHolding()
    place.remove()
  }
  const cover: Cover = { box, message, waiting: [], release }
  return cover
}

/** Taps and keys reach only nodes that come after `place`. Returns a function that ends this. */
function holdInput(place: Node): () => void {
  const listening = new AbortController()
  const hold = (event: Event): void => {
    const isAbove =
      event.target instanceof Node &&
      place.compareDocumentPosition(event.target) & Node.DOCUMENT_POSITION_FOLLOWING
    if (isAbove) return
    event.stopPropagation()
    // The default action of a key stays: letters still reach the field that has the focus.
    if (event.type === 'click') event.preventDefault()
  }
  for (const type of ['click', 'keydown'])
    window.addEventListener(type, hold, { capture: true, signal: listening.signal })
  return () => listening.abort()
}

/** Presses the page's arrow, or the cross of a dialog, if it is below the finger. */
function goBackBelow({ root }: Client, { clientX: x, clientY: y }: MouseEvent): void {
  const page = [...root.querySelectorAll('ion-page')].at(-1)
  const way = page?.querySelector<HTMLElement>('.back-button, .close-button')
  const { left, right, top, bottom } = way?.getBoundingClientRect() ?? new DOMRect()
  // With a count, as taps have, so that the arrow takes a doubled one once.
  const tap = new MouseEvent('click', { bubbles: true, cancelable: true, detail: 1 })
  if (x >= left && x <= right && y >= top && y <= bottom) way?.dispatchEvent(tap)
}

function uncover({ overlay, box, timer, waiting, release }: Cover): void {
  clearTimeout(timer)
  release()
  const tell = (): void => waiting.forEach((onDone) => onDone())
  if (!overlay) tell()
  else if (overlay.end()) hideBox(overlay, box, tell)
}
