// Reads what a phone has recorded. Anybody can send anything, so only what a phone records itself is taken.

import { generateUID24 } from '../../common/ids'
import { plainText } from '../../common/texts'
import { isRecord } from '../../common/values'
import { itemTypes, logKinds } from './items'
import type { TraceItem, TraceRequest } from './items'

const MOST_REQUESTS = 50
const MOST_ITEMS = 50
const MOST_VALUES = 10
const LONGEST_TEXT = 2000
/** Phones keep what they have recorded until they reach the cloud again. */
const LONGEST_WAY = 24 * 3_600_000
const TYPES = [itemTypes.log, itemTypes.warning, itemTypes.exception]

/** `delay`: what the cloud's clock is ahead of the phone's. */
export function readPhoneRequests(sent: unknown, delay: number): TraceRequest[] {
  if (!Array.isArray(sent)) return []
  return sent
    .slice(0, MOST_REQUESTS)
    .filter(isRecord)
    .flatMap(({ name, items }) => {
      const read = Array.isArray(items)
        ? items.slice(0, MOST_ITEMS).flatMap((item) => readItem(item, delay))
        : []
      const [first] = read
      if (!first) return []
      return [
        {
          id: generateUID24(),
          start: new Date(first.timeStamp),
          items: read,
          delta: 0,
          fullTrace: false,
          phone: true,
          name: textOf(name ?? ''),
          timeStamp: Date.now(),
        },
      ]
    })
}

function readItem(item: unknown, delay: number): TraceItem[] {
  if (!isRecord(item)) return []
  const { name, msg, params } = item
  const type = TYPES.find((known) => known === item.type)
  const kind = logKinds.find((known) => known === item.kind)
  const time = Number(item.timeStamp) + delay
  if (!type || !Number.isFinite(time)) return []
  return [
    {
      type,
      // A date from far away could not be written.
      timeStamp: Math.min(Math.max(time, Date.now() - LONGEST_WAY), Date.now()),
      ...(kind && { kind }),
      ...(typeof name === 'string' && { name: textOf(name) }),
      ...(msg !== undefined && { msg: [msg].flat().slice(0, MOST_VALUES).map(textOf) }),
      ...(Array.isArray(params) && { params: params.slice(0, 2).filter(isRecord).map(readParameter) }),
    },
  ]
}

function readParameter({ _n, _v }: Record<string, unknown>): { _n: string; _v: string } {
  return { _n: textOf(_n), _v: textOf(_v) }
}

function textOf(value: unknown): string {
  return plainText(value).slice(0, LONGEST_TEXT)
}
