// The code of the renderer's benchmarks that runs in the page. It does the same work through commands and by hand.

import { startClient } from '../client/client.fixture'
import type { ElementDescription } from '../client/element/description'
import { installBaseWidgets } from '../client/widgets/base/widgets'
import type { ClientCommand } from '../common/protocol'

/**
 * Times the renderer and plain DOM code at the same work, once for updates and once for opening a
 * screen. The wrapped `requestAnimationFrame` records in `frames` how long each callback runs,
 * which catches the work that the renderer puts off until a frame. `measureUpdates` empties that
 * list before it begins and adds its sum to the time for taking the commands. `measureOpening` is
 * a single synchronous step and needs no frames.
 */
export interface Times {
  ours: number
  byHand: number
  /** The longest that the renderer kept the page from painting, in ms. */
  longestFrame: number
}

const ROWS = 100
const CELLS = 9
/**
 * 100 rows with 9 cells each, and the rows themselves: 1,000 elements.
 */
const ELEMENTS = ROWS * (CELLS + 1)
const UPDATES = 5000
/** What the updates change. All elements get one kind of change before the next kind begins. */
const KINDS = ['innerText', 'style', 'className', 'title', 'innerText'] as const

/** How long the renderer held each display frame, in ms. */
let frames: number[] = []
/**
 * Kept for waiting without being recorded. `bind` is needed because the browser's function expects
 * `window` as `this`.
 */
const requestFrame = window.requestAnimationFrame.bind(window)
// Has to be in place before a client starts, so that its frame callbacks are timed.
window.requestAnimationFrame = (callback) => requestFrame((time) => frames.push(timed(() => callback(time))))

export async function measureUpdates(): Promise<Times> {
  const ids = Array.from({ length: ELEMENTS }, (_, i) => `leaf${i}`)
  const elements = ids.map((id) => ({ id, c: 'Container', t: id }))
  const { client, run } = startClient()
  installBaseWidgets(client)
  run([{ id: 'openView', cnt: { id: 'updated', elements } }])
  client.mainFrame.appStarted = true
  const commands: ClientCommand[] = Array.from({ length: UPDATES }, (_, i) => {
    // Each kind covers 1,000 updates: update 2500 has kind 2, `className`, and goes to element
    // 500.
    const kind = KINDS[Math.floor(i / ELEMENTS)]!
    const value = kind === 'style' ? { color: color(i) } : `text ${i}`
    return { obj: ids[i % ELEMENTS], id: 'updateElement', cnt: { [kind]: value } }
  })
  // Forgets the frames that belong to opening the view.
  frames = []
  const taking = timed(() => client.mainFrame.processRequest(commands))
  // The renderer works its queue off over several frames. The plain `requestFrame` keeps this
  // waiting out of `frames`.
  while (client.mainFrame.loop.cache.length > 0) await new Promise(requestFrame)
  const ours = taking + frames.reduce((sum, held) => sum + held, 0)
  const longestFrame = Math.max(...frames)

  // Separate nodes for the work by hand, made before its clock starts, since the updates alone are
  // compared.
  const nodes = ids.map((id) => client.root.appendChild(leaf(id)))
  const byHand = timed(() => {
    for (let i = 0; i < UPDATES; i++) {
      const kind = KINDS[Math.floor(i / ELEMENTS)]!
      const node = nodes[i % ELEMENTS]!
      if (kind === 'style') node.style.color = color(i)
      else node[kind] = `text ${i}`
    }
  })
  client.root.remove()
  return { ours, byHand, longestFrame }
}

export function measureOpening(): Times {
  const { client, run } = startClient()
  installBaseWidgets(client)
  const elements = Array.from({ length: ROWS }, (_, row) => rowDescription(row))
  // The view is built within this call, so its time is also how long the page was kept from
  // painting.
  const ours = timed(() => run([{ id: 'openView', cnt: { id: 'opened', elements } }]))

  const root = document.body.appendChild(document.createElement('div'))
  const clicks: Event[] = []
  const byHand = timed(() => {
    for (let row = 0; row < ROWS; row++) root.append(rowNode(row, (event) => clicks.push(event)))
  })
  // The comparison only holds if both ways build the same markup, so a difference ends the
  // benchmark.
  if (root.innerHTML !== client.root.innerHTML) throw new Error('The two screens differ')
  client.root.remove()
  root.remove()
  return { ours, byHand, longestFrame: ours }
}

function rowDescription(row: number): ElementDescription {
  const children = Array.from({ length: CELLS }, (_, cell) => ({
    id: `cell${row}-${cell}`,
    n: 'cell',
    c: 'Container',
    cn: 'cell',
    t: `Cell ${cell}`,
    s: { c: color(cell) },
    d: true,
  }))
  return { id: `row${row}`, n: 'row', c: 'Container', cn: 'row', d: true, events: ['onClick'], children }
}

/**
 * Attributes appear in `innerHTML` in the order they were set, so these lines have to keep the
 * renderer's order.
 */
function rowNode(row: number, onClick: (event: Event) => void): HTMLElement {
  const node = document.createElement('div')
  node.id = `row${row}`
  node.className = 'row'
  node.onclick = onClick
  node.setAttribute('click-delay', '40')
  node.tabIndex = 0
  node.setAttribute('role', 'button')
  for (let cell = 0; cell < CELLS; cell++) {
    const child = document.createElement('div')
    child.id = `cell${row}-${cell}`
    child.className = 'cell'
    child.innerText = `Cell ${cell}`
    child.style.color = color(cell)
    node.append(child)
  }
  return node
}

function leaf(id: string): HTMLElement {
  const node = document.createElement('div')
  node.innerText = id
  return node
}

/**
 * Neighbours get different colours: 0 is red, 1 is blue.
 */
function color(i: number): string {
  return i % 2 === 0 ? 'red' : 'blue'
}

/**
 * Measures synchronous work alone; whatever `work` leaves for later isn't included.
 */
function timed(work: () => void): number {
  const start = performance.now()
  work()
  return performance.now() - start
}
