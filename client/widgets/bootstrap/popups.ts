// Messages, questions and small boxes beside an element, in the look of the set.

import { plainText } from '../../../common/texts'
import { asRecord, isRecord } from '../../../common/values'
import type { BoxOptions } from '../../../common/popups'
import type { PopoverOptions } from '../../../common/widgets/bootstrap'
import { safeHtml } from '../../widget'
import type { AppCommand, Client, Element, MainFrame } from '../../widget'
import { create } from '../kit/create'
import { openedBy } from '../kit/dropDown'
import { markup } from '../kit/markup'
import { ask, CANCEL, installQuestions, OK, VALUE } from '../kit/questions'
import type { Question, QuestionButton, QuestionLook } from '../kit/questions'

/**
 * Turns popup requests into question boxes and hangs popovers and tooltips on elements.
 * `installPopups` puts itself in front of the `popup` command: the kinds in `BUTTONS` go to
 * `showBox`, which translates the options for `ask` and sends the answer back with the request's
 * `cbId`. Other requests go to the handler that was there before. Popovers are remembered by
 * element, so that a new one can take down the former.
 */
const LOOK: QuestionLook = {
  frame: 'bootstrap',
  box: 'modal-dialog',
  content: 'modal-content',
  title: 'modal-header modal-title',
  text: 'modal-body',
  field: 'form-control',
  actions: 'modal-footer',
  button: 'btn',
  first: 'btn-primary',
}

/** "Title|size|message". Only the message must be there. */
function read(client: Client, text: string): Partial<Question> {
  // "Hello" is only a message, "Note|Hello" has a title too, and "Note|lg|Hello" also gets
  // `modal-lg`. The last part is the message, so with more than three parts those between size and
  // message are dropped.
  const parts = text.split('|')
  const [title, size] = parts
  return {
    text: markup(client, 'div', '', parts.at(-1)),
    ...(parts.length > 1 && { title: title! }),
    ...(parts.length > 2 && { words: sizeWord(size) }),
  }
}

const SIZES: Readonly<Record<string, string>> = {
  large: 'modal-lg',
  lg: 'modal-lg',
  small: 'modal-sm',
  sm: 'modal-sm',
}
const sizeWord = (size: unknown): string => (typeof size === 'string' ? (SIZES[size] ?? '') : '')

/**
 * The order within each list matters: `showBox` takes the first button as the one that agrees and
 * the second as the one that cancels.
 */
const BUTTONS: ReadonlyMap<unknown, readonly QuestionButton[]> = new Map<unknown, readonly QuestionButton[]>([
  ['alert', [OK]],
  ['confirm', [{ ...OK, answer: () => true }, CANCEL]],
  ['prompt', [VALUE, CANCEL]],
  ['dialog', []],
])

interface PopupRequest {
  options?: BoxOptions & { type?: unknown; inputs?: unknown }
  cbId?: unknown
}

export function installPopups(client: Client): void {
  installQuestions(client, LOOK, read)
  const { commands } = client.mainFrame
  // Read before `set` below replaces it, so the earlier handler must be registered by now. One
  // registered later would displace this one.
  const others = commands.get('popup')
  const popup = (frame: MainFrame, content: PopupRequest): void => {
    const { options = {}, cbId } = content
    const { type = 'alert', inputs, buttons } = options
    const usual = BUTTONS.get(type)
    // The mobile set has alerts, too. Theirs have lists of buttons.
    if (usual && !inputs && !Array.isArray(buttons)) showBox(frame, options, usual, cbId)
    else others?.(frame, content)
  }
  commands.set('popup', popup as AppCommand)
}

function showBox(
  frame: MainFrame,
  options: NonNullable<PopupRequest['options']>,
  usual: readonly QuestionButton[],
  cbId: unknown,
): void {
  const {
    animate,
    backdrop,
    buttons = {},
    className = '',
    closeButton,
    message,
    onEscape,
    size,
    title,
    type,
  } = options
  const own = Object.entries(buttons).map(([name, button]): QuestionButton => {
    const { label = name, className: words } = asRecord(button)
    // A button with a known name keeps the usual answer: in a confirm, `ok` answers true. Others
    // answer with their name, so `later` gives "later". An alert has no second button, so there
    // `cancel` gives "cancel".
    const known = { ok: usual[0], confirm: usual[0], cancel: usual[1] }[name]
    return {
      text: plainText(label),
      ...(words !== undefined && { words: plainText(words) }),
      answer: known?.answer ?? (() => name),
    }
  })
  // Own buttons replace the usual ones and are not added to them. For a confirm, everything but
  // true is sent as false, so the app gets a plain yes or no.
  ask(
    frame.client,
    LOOK,
    {
      text: markup(frame.client, 'div', '', message),
      ...(title && { title: plainText(title) }),
      ...(type === 'prompt' && { value: '' }),
      words: `${sizeWord(size)} ${className}`,
      isAnimated: animate !== false,
      buttons: own.length > 0 ? own : usual,
      hasCloser: closeButton !== false,
      canLeave: onEscape !== false && backdrop !== 'static',
      cbId,
    },
    (res) => frame.sendAnswer(cbId, { res: type === 'confirm' ? res === true : res }),
  )
}

/** In this set the text of a tooltip is its title. */
export function setTooltip(element: Element, given: unknown): void {
  // The given fields are spread last, so content of its own wins over the title: { title: 'A' }
  // shows A, and { title: 'A', content: 'B' } shows B.
  element.addTooltip(isRecord(given) && 'title' in given ? { content: given.title, ...given } : given)
}

/**
 * The weak keys let an element be collected although nobody has taken its popover away.
 */
const boxes = new WeakMap<Element, { node: HTMLElement; stop: () => void }>()

export function setPopover(element: Element, given: unknown): void {
  const former = boxes.get(element)
  former?.stop()
  former?.node.remove()
  boxes.delete(element)
  const options: PopoverOptions = isRecord(given) ? given : { content: plainText(given ?? '') }
  const { content, placement = 'right', title } = options
  // The former popover is gone by now, so options with neither title nor content serve to remove
  // it.
  if (!title && !content) return
  const body = create('div', 'popover-text')
  // The content may hold markup, so it passes through `safeHtml` before the browser parses it.
  body.innerHTML = safeHtml(element.client, content ?? '')
  const node = create(
    'div',
    'popover',
    ...(title ? [markup(element.client, 'h3', 'popover-title', title)] : []),
    body,
  )
  // The node hangs on the root of the client and not inside its element, so it names its set
  // itself.
  node.setAttribute('kit', LOOK.frame)
  element.client.root.append(node)
  const stop = openedBy(element.domObj, node, () => ({ side: placement, distance: 8 }))
  boxes.set(element, { node, stop })
}
