// The requests to the statistics server.

import { isRecord } from '../../common/values'
import type { FS } from '../fs/fs'
import { completeRequest } from './requests'

export interface ServerAddress {
  /** Base address, the name of the application there, and the key for it. */
  readonly serverUrl: string
  readonly appName: string
  readonly apiKey?: string | undefined
}

/** What the server can do, with the parts of a request that belong into its address. */
export const commands = {
  send: 'analyticsSend',
  query: 'analyticsQuery',
  setAlert: 'analyticsSetAlert',
  getAlerts: 'analyticsGetAlert',
  delete: 'analyticsDelete',
  config: 'analyticsConfig',
  getStatus: 'analyticsStatus',
} as const

export type Command = keyof typeof commands

const TIME_LIMIT = 30_000

/** Resolves with the server's answer. Rejects with what it says of a refusal, or with the failure of the connection. */
export async function askServer(
  fs: FS,
  { serverUrl, appName, apiKey = '' }: ServerAddress,
  command: Command,
  data: object | undefined,
  urlParams: Readonly<Record<string, string>> = {},
): Promise<unknown> {
  const content = completeRequest(command, data)
  const query = new URLSearchParams({ mode: 'rest', cmd: commands[command], autk: apiKey, ...urlParams })
  const answer = await fs.url(`${serverUrl}/${encodeURIComponent(appName)}?${query.toString()}`).post({
    headers: { 'Content-Type': 'text/plain' },
    body: JSON.stringify(content),
    timeOut: TIME_LIMIT,
  })
  if (answer.error) throw answer.error
  const result = typeof answer.body === 'string' ? parse(answer.body) : answer.body
  if (answer.status === 200 && result !== undefined) return result
  throw new Error(
    reasonIn(result) || String(answer.body || `The server answers ${answer.status} without a word`),
  )
}

function reasonIn(answer: unknown): string {
  if (isRecord(answer) && typeof answer.message === 'string') return answer.message
  return answer === undefined ? '' : JSON.stringify(answer)
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
