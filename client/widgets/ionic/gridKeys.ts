// Moves the focus from cell to cell of a grid, with the keys that people know from tables.

export type Way = 'next' | 'prev' | 'down' | 'up' | 'edit' | 'abort'

export interface GridKeys {
  /** The number of rows at the top that the keys leave out. */
  headers: number
  stop(): void
}

type OnMove = (from: HTMLElement, to: HTMLElement, way: Way) => void

const CELL = 'ion-col'
const FIELDS = 'input, textarea'
const FOCUSABLE = 'input, textarea, button.item-cover, .range-knob-handle'

export function watchGridKeys(grid: HTMLElement, headers: number, onMove: OnMove): GridKeys {
  const keys = { headers, stop }
  const leave = new AbortController()
  const options = { capture: true, signal: leave.signal }
  let isOurs = false
  const makeReachable = (): void => {
    for (const cell of grid.querySelectorAll<HTMLElement>(CELL)) cell.tabIndex = 0
  }
  const newCells = new MutationObserver(makeReachable)
  newCells.observe(grid, { childList: true, subtree: true })
  makeReachable()

  grid.addEventListener(
    'keydown',
    (event) => {
      const target = event.target as HTMLElement
      const from = target.closest<HTMLElement>(CELL)
      const way = from && !event.defaultPrevented && wayOf(event, target)
      if (!from || !way) return
      const to = neighbour(grid, from, way, keys.headers)
      event.preventDefault()
      event.stopPropagation()
      isOurs = true
      const inner = to.querySelector<HTMLElement>(FOCUSABLE)
      ;(inner ?? to).focus()
      // As with the browser's own Tab, what is typed next replaces the old text.
      if (inner instanceof HTMLInputElement && inner !== target) inner.select()
      onMove(from, to, way)
    },
    options,
  )
  grid.addEventListener(
    'keyup',
    (event) => {
      if (!isOurs) return
      isOurs = false
      event.preventDefault()
      event.stopPropagation()
    },
    options,
  )

  function stop(): void {
    leave.abort()
    newCells.disconnect()
    for (const cell of grid.querySelectorAll(CELL)) cell.removeAttribute('tabindex')
  }
  return keys
}

/** Nothing when the focused field needs the key itself. */
function wayOf({ key, shiftKey, ctrlKey, metaKey }: KeyboardEvent, target: HTMLElement): Way | undefined {
  const isField = target.matches(FIELDS)
  if (key === 'Tab') {
    if (ctrlKey || metaKey || hasFieldBeside(target, shiftKey)) return undefined
    return shiftKey ? 'prev' : 'next'
  }
  // An open list of choices needs all keys.
  if (shiftKey || ctrlKey || metaKey || target.ariaExpanded === 'true') return undefined
  switch (key) {
    case 'Escape':
      return 'abort'
    case ' ':
      return target.matches(`:is(${FIELDS}):enabled:read-write`) ? undefined : 'edit'
    case 'ArrowLeft':
      return isField ? undefined : 'prev'
    case 'ArrowRight':
      return isField ? undefined : 'next'
  }
  if (target.matches('textarea')) return undefined
  if (key === 'Enter') return 'next'
  if (key === 'ArrowUp') return 'up'
  return key === 'ArrowDown' ? 'down' : undefined
}

function hasFieldBeside(target: HTMLElement, isBefore: boolean): boolean {
  const beside = isBefore ? target.previousElementSibling : target.nextElementSibling
  return target.matches('input') && beside instanceof HTMLInputElement && beside.offsetWidth > 0
}

/** The next cell in that direction. At the edge of the grid it is the same cell. */
function neighbour(grid: HTMLElement, from: HTMLElement, way: Way, headers: number): HTMLElement {
  const rows = [...grid.children]
    .slice(headers)
    .map((row) => [...row.querySelectorAll<HTMLElement>(`:scope > ${CELL}`)].filter(isSeen))
    .filter((cells) => cells.length > 0)
  const row = rows.findIndex((cells) => cells.includes(from))
  if (row < 0) return from
  if (way === 'next' || way === 'prev') {
    const cells = rows.flat()
    return cells[cells.indexOf(from) + (way === 'next' ? 1 : -1)] ?? from
  }
  if (way !== 'up' && way !== 'down') return from
  const target = rows[row + (way === 'down' ? 1 : -1)]
  // The next row may be shorter.
  return target?.[rows[row]!.indexOf(from)] ?? target?.at(-1) ?? from
}

const isSeen = ({ offsetWidth }: HTMLElement): boolean => offsetWidth > 0
