// Which rows of a long list need elements: those on the screen, and about a screen and a third on either side.

/** Records from `start` up to `end`, which isn't among them. They count from 0. */
export interface Range {
  start: number
  end: number
}

export interface ListSizes {
  /** The number of records. */
  count: number
  /** How many records stand beside each other. */
  perLine: number
  /** Height of a line, in pixels. */
  line: number
  /** Height of the visible part, in pixels. */
  height: number
}

const MARGIN = 1.33
/** The part of a screen by which the list may move before it asks for other rows. */
const PATIENCE = 0.33

export function visibleRange(top: number, { perLine, line, height }: ListSizes): Range {
  return { start: Math.floor(top / line) * perLine, end: Math.ceil((top + height) / line) * perLine }
}

export function rangeAround({ start, end }: Range, sizes: ListSizes): Range {
  const margin = marginOf(sizes)
  return { start: Math.max(start - margin, 0), end: Math.min(end + margin, sizes.count) }
}

/** Whether the list has moved so far that it needs other rows than those it has asked for. */
export function isOutdated(asked: Range, wanted: Range, sizes: ListSizes): boolean {
  const moved = Math.max(Math.abs(wanted.start - asked.start), Math.abs(wanted.end - asked.end))
  // Near its ends the range moves less than the list does.
  const isFirst = wanted.start === 0 && asked.start > 0
  const isLast = wanted.end === sizes.count && asked.end < sizes.count
  return isFirst || isLast || moved > patience(sizes)
}

function patience(sizes: ListSizes): number {
  // Short lists ask for each row.
  if (sizes.count <= marginOf(sizes)) return Math.min(sizes.count, 1)
  return Math.min(Math.floor(1 + screenful(sizes) * PATIENCE), sizes.count)
}

/** At least a line, also where a single one is higher than the screen. */
function marginOf(sizes: ListSizes): number {
  return Math.max(Math.floor(screenful(sizes) * MARGIN), sizes.perLine)
}

function screenful({ perLine, line, height }: ListSizes): number {
  return Math.floor(height / line) * perLine
}
