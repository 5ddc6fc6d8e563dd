// Questions to the user or the page. The command has an id, and the answer comes as an event with the same id.

import { generateUID24 } from '../../common/ids'
import type { CallbackAnswer, ClientCommand } from '../../common/protocol'
import { plainText } from '../../common/texts'
import { asRecord, isRecord } from '../../common/values'
import { SessionEndedError } from '../errors/exceptions'
import type { Session } from './session'

/** A renderer that joins later must ask these, too. Other commands, like "open", have done their work by then. */
const ASKED_AGAIN: ReadonlySet<string> = new Set(['confirm', 'prompt', 'popup', 'loadResources'])

const SHOWN: ReadonlySet<string> = new Set(['confirm', 'prompt', 'popup'])

interface WaitingQuestion {
  command: ClientCommand
  resolve(result: unknown): void
  reject(error: Error): void
}

export class Questions {
  private readonly waiting = new Map<string, WaitingQuestion>()

  constructor(private readonly session: Session) {}

  /** Sends the app command and resolves with its answer. */
  ask<T>(command: string, content: Record<string, unknown>): Promise<T> {
    const cbId = generateUID24()
    const sent = { id: command, cnt: { ...content, cbId } }
    return new Promise<T>((resolve, reject) => {
      this.waiting.set(cbId, { command: sent, resolve: (result) => resolve(result as T), reject })
      this.session.sendCommands([sent])
      if (this.session.terminating) this.dropAll()
    })
  }

  /** The page was loaded again, maybe after a lost connection, and no longer shows the question. */
  askAgain(): void {
    for (const { command } of this.waiting.values())
      if (ASKED_AGAIN.has(command.id)) this.session.sendCommands([command])
  }

  /** What the user is asked now. Empty when nothing is open. */
  get openContent(): string {
    const open = [...this.waiting.values()].findLast(({ command }) => SHOWN.has(command.id))
    const { options, txt } = asRecord(open?.command.cnt)
    return messageText(options ?? txt ?? '')
  }

  /** Answers without a question are dropped, and so is a second answer from another renderer. */
  answer({ cbId, res, err }: CallbackAnswer): void {
    const question = this.waiting.get(cbId ?? '')
    this.waiting.delete(cbId ?? '')
    if (err === undefined || err === null) question?.resolve(res)
    else question?.reject(new Error(messageText(err)))
    // The session's other renderers still show the question.
    this.session.sendCommands([{ id: 'closePopup', cnt: cbId }])
  }

  /** Closes all questions, as if the user had left them without an answer. */
  closeAll(): void {
    this.session.sendCommands([{ id: 'closePopup' }])
  }

  /** The session ends. Code that still waits gets an error, so that it can release what it holds. */
  dropAll(): void {
    for (const question of this.waiting.values()) question.reject(new SessionEndedError())
    this.waiting.clear()
  }
}

/** Any value as the text of a message; a record as JSON. */
export function messageText(value: unknown): string {
  if (!isRecord(value) && !Array.isArray(value)) return String(value)
  try {
    return JSON.stringify(value)
  } catch {
    return 'object'
  }
}

export async function confirm(session: Session, text: string): Promise<boolean> {
  if (!session.device.isInsideShell()) return (await session.questions.ask('confirm', { txt: text })) === true
  return (await session.device.notification.confirm(text)) === FIRST_BUTTON
}

/** The text that the user has entered. Empty or nothing when he has cancelled. */
export async function prompt(
  session: Session,
  text: string,
  suggestion?: string,
): Promise<string | undefined> {
  if (!session.device.isInsideShell()) return session.questions.ask('prompt', { txt: text, def: suggestion })
  const answer = await session.device.notification.prompt(text, undefined, undefined, suggestion)
  if (!isRecord(answer) || answer.buttonIndex !== FIRST_BUTTON) return undefined
  return plainText(answer.input1 ?? '')
}

const FIRST_BUTTON = 1
