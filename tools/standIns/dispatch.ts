// The stand-in for the courier service. It answers every request with status 200. Only the text says whether it has
// done the work.

import { randomBytes } from 'node:crypto'
import { plainText } from '../../common/texts'
import { isRecord, parseObject } from '../../common/values'
import { StandIn } from './standIn'
import type { ServiceResponse } from './standIn'

/**
 * Tests only the shape: a date with slashes or dashes, then perhaps a time, with or without
 * seconds. "99/99/2024" passes, "2024-5-1" does not.
 */
const MOMENT = /^(\d{2}\/\d{2}\/\d{4}|\d{4}-\d{2}-\d{2})( \d{2}:\d{2}(:\d{2})?)?$/

/** The fields that a task needs for its start and its end. */
const ENDS = [
  { end: 'has_pickup', needs: ['job_pickup_address', 'job_pickup_phone', 'job_pickup_datetime'] },
  { end: 'has_delivery', needs: ['customer_address', 'customer_phone', 'job_delivery_datetime'] },
]

export type DispatchTask = Record<string, unknown>

export function dispatchService(keys: readonly string[], onTask: (task: DispatchTask) => void): StandIn {
  let last = 0
  return new StandIn(({ method, path, body }) => {
    if (method !== 'POST' || path !== '/v2/create_task') return { status: 404, body: 'Not found' }
    const task = parseObject(String(body))
    // The key is checked before the other fields, so a caller without a known key learns nothing
    // about the rest of the task.
    if (!isRecord(task) || !task.api_key) return answer(100, 'Parameter missing: api_key')
    if (!keys.includes(plainText(task.api_key))) return answer(101, 'Invalid API key')
    const missing = missingField(task)
    if (missing) return answer(100, `Parameter missing: ${missing}`)
    // An absent moment passes here, because missingField has already asked for those that are
    // needed. One that is present is tested even if its end is not wanted.
    const wrong = ['job_pickup_datetime', 'job_delivery_datetime'].find(
      (field) => task[field] !== undefined && !MOMENT.test(plainText(task[field])),
    )
    if (wrong) return answer(201, `Invalid ${wrong}`)
    // Runs before the count goes up, so a callback that throws uses up no job number.
    onTask(task)
    last++
    return answer(200, 'The task has been created.', {
      job_id: last,
      order_id: task.order_id,
      job_hash: randomBytes(16).toString('hex'),
    })
  })
}

/**
 * An end counts when its flag is 1 or "1", but not when it is true. With neither end, has_delivery
 * is reported as the missing field.
 */
function missingField(task: DispatchTask): string | undefined {
  const wanted = ENDS.filter(({ end }) => String(task[end]) === '1')
  if (wanted.length === 0) return 'has_delivery'
  return ['timezone', 'layout_type', ...wanted.flatMap(({ needs }) => needs)].find((field) => !task[field])
}

function answer(status: number, message: string, data: object = {}): ServiceResponse {
  return { status: 200, body: { message, status, data } }
}
