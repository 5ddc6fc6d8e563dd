// Values of a list travel between programs as the names of its members.

import type { DocumentProperty } from '../documents/documentProperty'

type Listed = Partial<Pick<DocumentProperty, 'valueList'>>

export function valueOf({ valueList }: Listed, name: unknown): unknown {
  return valueList?.getValues().find((item) => (item.on ?? item.n) === name)?.v
}

export function nameOf({ valueList }: Listed, value: unknown): string | null {
  const item = valueList?.getValues().find(({ v }) => v === value)
  return item ? (item.on ?? item.n) : null
}
