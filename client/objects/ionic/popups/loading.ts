// Covers the app while something is being done. Covers have ids, and each is shown, changed and removed independently.

import type { LoadingOptions } from '../../../../common/popups'
import { safeHtml } from '../../../widget'
import type { Client } from '../../../widget'
import { addStyle, create } from '../../kit/create'
import { Overlay } from '../../kit/overlay'
import { createSpinner } from '../../kit/spinner'
import { hideBox, showBox } from './middleBox'

interface Cover {
  readonly overlay: Overlay
  readonly box: HTMLElement
  readonly message: HTMLElement
  /** Functions to call when the cover has gone. */
  readonly waiting: (() => void)[]
  timer?: ReturnType<typeof setTimeout>
}

const USUAL_ID = 'std-loading'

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

function createCover(client: Client, { message: text, showSpinner, showBackdrop }: LoadingOptions): Cover {
  const message = create('div', 'loading-content')
  const box = create('div', 'loading-wrapper')
  if (showSpinner !== false) box.append(create('div', 'loading-spinner', createSpinner(client)))
  box.append(message)
  const node = create('ion-loading', 'loading-cmp', box)
  const overlay = new Overlay(client, node, { box, role: 'status', label: text ? undefined : 'Un momento' })
  showBox(client, overlay, box, showBackdrop !== false)
  return { overlay, box, message, waiting: [] }
}

function uncover({ overlay, box, timer, waiting }: Cover): void {
  clearTimeout(timer)
  if (overlay.end()) hideBox(overlay, box, () => waiting.forEach((tell) => tell()))
}
