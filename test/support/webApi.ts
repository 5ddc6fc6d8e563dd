// A program that asks the web API of a cloud in this process.

import type { Application } from '../../runtime/application/application'
import { processAppMessage } from '../../runtime/entry/messageIntake'
import { answerWebApi } from '../../runtime/web/service/webApi'
import { PASSWORDS } from './borgochiaro'
import { TOWN_LAUNCHER } from './customers'

export const ORIGIN = 'http://town.test'

export interface ProgramAnswer {
  status: number
  headers: Readonly<Record<string, string>>
  text: string
  /** The record that came. Empty when none did. */
  body: Readonly<Record<string, unknown>>
}

export interface ProgramRequest {
  as?: keyof typeof PASSWORDS | undefined
  method?: string
  headers?: Readonly<Record<string, string>>
  /** Sent as JSON, unless it is a text. */
  body?: unknown
}

/** Gives the answer to a request. */
export type Program = (path: string, request?: ProgramRequest) => Promise<ProgramAnswer>

/**
 * For the name a and the password b this encodes a:b and gives Basic YTpi. The name must not
 * contain a colon, as the first one ends it.
 */
export function basic(name: string, password: string): string {
  return `Basic ${Buffer.from(`${name}:${password}`).toString('base64')}`
}

export function openProgram(application: Application): Program {
  const waiting = new Map<string, (answer: ProgramAnswer) => void>()
  const { host } = application
  application.answerProgram = answerWebApi
  application.serverUrl = ORIGIN
  application.params = { launcherID: TOWN_LAUNCHER }
  // Only answers of type rest are caught here. Other messages go on to the former host, which was
  // read before this replaces it.
  application.host = {
    ...host!,
    send(message) {
      if (message.type !== 'rest') return host!.send(message)
      const { sid, code: status, text, options } = message
      const headers = options?.headers ?? {}
      // The type must match exactly. With anything after it, such as a charset, body stays empty
      // and only text has the content.
      const isJson = headers['content-type'] === 'application/json'
      const body = isJson ? (JSON.parse(text) as ProgramAnswer['body']) : {}
      waiting.get(sid)?.({ status, headers, text, body })
    },
  }
  return (path, { as, method = 'GET', headers = {}, body } = {}) =>
    new Promise((resolve) => {
      const sid = crypto.randomUUID()
      // Stands before the request is processed, so that even an immediate answer finds its
      // promise. Without an answer the promise stays open.
      waiting.set(sid, resolve)
      const login = as && { authorization: basic(as, PASSWORDS[as]) }
      // The caller's headers come last, so a test can replace the login with its own
      // authorization.
      const asked = { method, url: `/odata${path}`, headers: { ...login, ...headers }, origin: ORIGIN }
      // Without a body this is undefined, not an empty text.
      const text = typeof body === 'string' ? body : JSON.stringify(body)
      processAppMessage(application, {
        sid,
        content: [],
        request: { asked, body: text, remoteAddress: '10.0.0.1' },
      })
    })
}
