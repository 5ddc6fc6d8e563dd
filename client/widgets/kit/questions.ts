// Messages and questions in the look of a set of widgets.

import { plainText } from '../../../common/texts'
import type { AppCommand, Client, MainFrame } from '../../widget'
import { deviceQuestions } from '../base/shellEmulator/questions'
import type { AskDevice } from '../base/shellEmulator/questions'
import { create } from './create'
import { ownWords } from './ownWords'
import { Overlay, overlaysOf } from './overlay'

export interface Question {
  title?: string
  /** What stands under the title. */
  text?: Node | string
  /** The buttons with their answers. Enter in the field presses the first one. */
  buttons: readonly QuestionButton[]
  /** The question has a field with this text. */
  value?: string
  /** Class words of the box. */
  words?: string
  /** False: the box is there at once. */
  isAnimated?: boolean
  /** Whether people can leave it without a button. */
  canLeave?: boolean
  /** The title has a button that closes the box. */
  hasCloser?: boolean
  cbId?: unknown
}

export interface QuestionButton {
  text: string
  words?: string
  /** `value`: what stands in the field. */
  answer: (value: string) => unknown
}

/** The class words of the parts of a question. */
export type QuestionLook = Readonly<
  Record<'frame' | 'box' | 'content' | 'title' | 'text' | 'field' | 'actions' | 'button' | 'first', string>
>

/** The answer of somebody who leaves without one is undefined. */
export function ask(
  client: Client,
  look: QuestionLook,
  question: Question,
  tell: (answer?: unknown) => void,
): void {
  const { title, text = '', buttons, value, words = '', canLeave = true, cbId } = question
  const field = create('input', look.field)
  field.value = value ?? ''
  field.ariaLabel = title || (typeof text === 'string' ? text : text.textContent)
  const body = create('div', look.text, text)
  if (value !== undefined) body.append(field)
  const closers = buttons.map(({ text: label, words: own, answer }, at) => {
    const button = create('button', `${look.button} ${own ?? (at === 0 ? look.first : '')}`, label)
    button.addEventListener('click', () => end(answer(field.value)))
    return button
  })
  const content = create('div', look.content, body, create('div', look.actions, ...closers))
  if (title) {
    const head = create('div', look.title, title)
    if (question.hasCloser) {
      const closer = create('button', 'close', '×')
      closer.ariaLabel = ownWords('Chiudi')
      closer.addEventListener('click', () => end())
      head.prepend(closer)
    }
    content.prepend(head)
  }
  const box = create('div', `${look.box} ${words}`, content)
  const node = create('div', `question-box ${look.frame}`, box)
  node.classList.toggle('is-animated', question.isAnimated !== false)
  for (const part of [node, box]) part.setAttribute('kit', look.frame)
  const end = (answer?: unknown): void => {
    if (!overlay.end()) return
    node.remove()
    tell(answer)
  }
  const overlay = new Overlay(client, node, {
    box,
    role: 'alertdialog',
    label: title || body.textContent || '',
    cbId,
    withdraw: () => end(),
    ...(canLeave && { dismiss: () => end() }),
  })
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter') return
    // The same press would also answer the question below, whose button then has the focus.
    event.preventDefault()
    closers[0]?.click()
  })
  ;(value === undefined ? closers[0] : field)?.focus({ preventScroll: true })
}

interface Asked {
  txt?: unknown
  def?: unknown
  cbId?: string
}

/** `read`: what the set takes from the text of a message. */
export function installQuestions(
  client: Client,
  look: QuestionLook,
  read: (client: Client, text: string) => Partial<Question>,
): void {
  const { commands } = client.mainFrame
  const others = commands.get('closePopup')
  const own = {
    alert: ({ client }: MainFrame, text: unknown) =>
      ask(client, look, { ...read(client, plainText(text)), buttons: [OK] }, () => undefined),
    confirm: (frame: MainFrame, { txt, cbId }: Asked) =>
      ask(
        frame.client,
        look,
        { ...read(frame.client, plainText(txt)), buttons: [{ ...OK, answer: () => true }, CANCEL], cbId },
        (res = false) => frame.sendAnswer(cbId, { res }),
      ),
    prompt: (frame: MainFrame, { txt, def, cbId }: Asked) =>
      ask(
        frame.client,
        look,
        { title: plainText(txt), value: plainText(def ?? ''), buttons: [VALUE, CANCEL], cbId },
        (res) => frame.sendAnswer(cbId, { res }),
      ),
    closePopup(frame: MainFrame, cbId?: unknown) {
      if (!cbId) others?.(frame, cbId)
      else
        for (const overlay of overlaysOf(frame.client)) if (overlay.options.cbId === cbId) overlay.withdraw()
    },
  }
  for (const [name, command] of Object.entries(own)) commands.set(name, command as AppCommand)
  deviceQuestions.set(client, askForDevice(client, look))
}

/** Who leaves such a question has pressed its last button. */
function askForDevice(client: Client, look: QuestionLook): AskDevice {
  return ({ message, title, labels, text, cbId }, tell) => {
    let written = ''
    const buttons = labels.map((label, at): QuestionButton => ({
      text: label,
      answer(value) {
        written = value
        return at + 1
      },
    }))
    const field = text === undefined ? {} : { value: text }
    const lines = create('div', 'lines', message)
    ask(client, look, { title, text: lines, buttons, cbId, ...field }, (button = labels.length) =>
      tell(Number(button), written),
    )
  }
}

export const OK: QuestionButton = { text: 'OK', answer: () => undefined }
export const VALUE: QuestionButton = { text: 'OK', answer: (value) => value }
export const CANCEL: QuestionButton = { text: 'Cancel', answer: () => undefined }
