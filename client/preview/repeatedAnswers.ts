// The app is loaded again at each save. What it asks at its start is answered as before, so that nothing stands in the way of
// what somebody is just working on.

import { parseJson } from '../../common/values'
import type { Client } from '../client'
import type { AppCommand } from '../commands/appCommands'
import { isInPopup } from '../viewEditor/nodes'
import type { AppFrame } from './appFrame'

const QUESTION = 'popup'
/** The answers by the text of their question. Whoever clears the app's memory is asked again. */
const MEMORY = 'previewAnswers'

interface Question {
  readonly options?: { readonly buttons?: unknown }
  readonly cbId?: unknown
}

export function repeatAnswers(frame: AppFrame): void {
  frame.whenOpen((client) => watch(client, frame.window.sessionStorage))
}

function watch(client: Client, storage: Storage): void {
  const { mainFrame, root } = client
  const read = (): Record<string, unknown> =>
    (parseJson(storage.getItem(MEMORY) ?? '') ?? {}) as Record<string, unknown>
  const earlier = read()
  const open = new Map<unknown, string>()
  // However long the app takes to start, its later questions follow a tap.
  let isUsed = false
  const use = ({ target }: Event): void => void (isUsed ||= !isInPopup(client, target))
  root.ownerDocument.addEventListener('click', use, { capture: true })
  const show = mainFrame.commands.get(QUESTION)
  const ask: AppCommand = (frame, content) => {
    const { cbId, options } = content as Question
    const text = JSON.stringify(options)
    // Covers and short messages ask nothing.
    const isAtStart = options?.buttons !== undefined && !isUsed
    if (isAtStart && Object.hasOwn(earlier, text)) frame.sendAnswer(cbId, { res: earlier[text] })
    else {
      if (isAtStart) open.set(cbId, text)
      show?.(frame, content)
    }
  }
  mainFrame.commands.set(QUESTION, ask)
  const send = mainFrame.sendAnswer.bind(mainFrame)
  mainFrame.sendAnswer = (cbId, answer) => {
    const text = open.get(cbId)
    if (text !== undefined) storage.setItem(MEMORY, JSON.stringify({ ...read(), [text]: answer.res }))
    send(cbId, answer)
  }
}
