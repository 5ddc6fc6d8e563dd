// Calls methods of a widget in the renderer, and waits for their answers.

import { generateUID24 } from '../../common/ids'
import type { CallbackAnswer, ClientCommand } from '../../common/protocol'
import { EndedError } from '../errors/exceptions'
import type { RemElem } from './remElem'

/** Milliseconds to wait. A renderer that has gone, or a widget without the method, never answers. */
const ANSWER_TIME_LIMIT = 30_000

/** A call whose answer is awaited. */
export interface Question {
  resolve(result: unknown): void
  reject(error: Error): void
}

/** `argument`: a list holds several arguments, anything else is the only one. */
export function callClient(element: RemElem, method: string, argument?: unknown): void {
  const command: ClientCommand = { obj: element.id, id: method }
  if (argument !== undefined)
    command.cnt = Array.isArray(argument) ? { params: argument as unknown[] } : argument
  element.app.sendCommands([command], true)
}

/** Calls a method whose answer comes from the user. No time limit ends the wait. */
export function askUser<T>(element: RemElem, method: string, parameters: unknown[]): Promise<T> {
  return askClient(element, method, parameters, false)
}

/** Calls a method that answers. Its last argument is the id that the answer must carry. */
export function askClient<T>(
  element: RemElem,
  method: string,
  parameters: unknown[] = [],
  isLimited = true,
): Promise<T> {
  const id = generateUID24()
  const questions = (element.cbmap ??= new Map<string, Question>())
  return new Promise<T>((resolve, reject) => {
    const giveUp = (): void => {
      questions.delete(id)
      reject(new Error(`${element.name}.${method}: no answer from the renderer`))
    }
    const timer = isLimited ? setTimeout(giveUp, ANSWER_TIME_LIMIT) : undefined
    questions.set(id, {
      resolve(result) {
        clearTimeout(timer)
        resolve(result as T)
      },
      reject(error) {
        clearTimeout(timer)
        reject(error)
      },
    })
    callClient(element, method, [...parameters, id])
  })
}

/** An answer that nobody waits for is dropped, and so is a second answer from another renderer. */
export function takeAnswer(element: RemElem, answer: CallbackAnswer | null | undefined): void {
  const { cbId, res } = answer ?? {}
  const question = element.cbmap?.get(cbId ?? '')
  if (!question) return
  element.cbmap?.delete(cbId ?? '')
  question.resolve(res)
}

/** The element has closed. Whoever still waits for an answer gets an error. */
export function dropQuestions(element: RemElem): void {
  for (const question of element.cbmap?.values() ?? [])
    question.reject(new EndedError(`${element.name} has closed before it answered`))
  delete element.cbmap
}
