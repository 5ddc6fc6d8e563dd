// Orders courier tasks from the dispatch service.

import { isRecord } from '../../common/values'
import { askService, logFailure, servicesOf } from './request'
import type { Cloud } from './request'

const TIME_LIMIT = 30_000

/** The service's own codes. */
const ACTION_COMPLETE = 200
const ERROR_IN_EXECUTION = 404

export interface DispatchAnswer {
  /** The service's own code: 200 when the task was made. */
  status: number
  message: string
  /** The answer as it came, for the town's log. Empty when there was none. */
  text: string
}

/** Sends the task with the town's key. Always resolves, because a failure is an answer as well. */
export async function createTask(cloud: Cloud, task: object): Promise<DispatchAnswer> {
  const address = `${servicesOf(cloud).tookanUrl}/v2/create_task`
  const { status, text, json } = await askService(cloud, 'Dispatch', address, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(task),
    limit: TIME_LIMIT,
    isUnique: true,
  })
  if (isRecord(json) && typeof json.status === 'number') {
    if (json.status !== ACTION_COMPLETE) logFailure(cloud, 'Dispatch', json.status)
    return { status: json.status, message: typeof json.message === 'string' ? json.message : '', text }
  }
  const message = status === 0 ? 'Nessuna risposta' : `Risposta non valida (${status})`
  return { status: ERROR_IN_EXECUTION, message, text }
}
