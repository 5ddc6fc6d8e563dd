// The stand-in for the chart service's script. It draws columns, lines and pies, and refuses all other types as the real
// one refuses unknown ones.

import { plainText } from '../../../common/texts'
import { chartEditor } from './editor'

type Cell = string | number | Date | null
/**
 * The first row holds the heads, and the first cell of each further row is its name. The other
 * cells are values.
 */
type Table = readonly (readonly Cell[])[]
type Hear = (detail: object) => void

/**
 * Rows are counted from 0 without the heads. Columns include the names, so the first value is in
 * column 1. A slice of a pie stands for a whole row, and its column is null.
 */
interface Place {
  row: number
  column: number | null
}

const COLOURS = ['#3366cc', '#dc3912', '#ff9900', '#109618', '#990099']
/**
 * Units of the drawing, which the browser scales to the container. The lowest 24 are kept free for
 * the names of the rows.
 */
const [WIDTH, HEIGHT, FOOT] = [360, 220, 24]

/**
 * The setters only store what they get; nothing is visible before `draw`, and later changes need
 * another `draw`.
 */
class ChartWrapper {
  private readonly container: HTMLElement
  private readonly listeners = new Map<string, Hear>()
  private type = ''
  private table: Table = []
  private options: { title?: string } = {}
  private selection: Place[] = []

  constructor({ container }: { container: HTMLElement }) {
    this.container = container
  }

  /**
   * One listener for each event: a second one for the same event replaces the first.
   */
  hear(event: string, listener: Hear): void {
    this.listeners.set(event, listener)
  }

  setChartType(type: string): void {
    this.type = type
  }

  setDataTable(table: Table): void {
    this.table = table
  }

  getChartType(): string {
    return this.type
  }

  getOptions(): { title?: string } {
    return this.options
  }

  setOptions(options: { title?: string }): void {
    this.options = options
  }

  getChart(): object {
    return {
      getSelection: () => this.selection,
      // Changes only what `getSelection` returns. It neither marks anything in the drawing nor
      // calls the 'select' listener.
      setSelection: (selection: Place[]) => (this.selection = selection),
      clearChart: () => this.container.replaceChildren(),
    }
  }

  draw(): void {
    const drawing = DRAWINGS.get(this.type)
    if (!drawing) {
      // The container keeps what it showed before, and without a listener nothing happens at all.
      this.listeners.get('error')?.({ message: `Invalid chart type: ${this.type}` })
      return
    }
    const [heads = [], ...rows] = this.table
    // A pie has one colour for each row, the others one for each column of values. The heads
    // "Month", "A", "B" thus give the legend "A", "B", but for a pie the names of the months.
    const names = drawing === drawPie ? rows.map(([name]) => name) : heads.slice(1)
    const legend = names.map((name, at) => `<span style="color:${colour(at)}">■</span> ${escaped(name)}`)
    // Title and names are put into markup here, so they have to pass through `escaped`. The
    // assignment also removes the former drawing together with its listeners.
    this.container.innerHTML = `<figure style="margin:0;height:100%;padding:8px;background:#fff;color:#222;font:14px sans-serif;display:flex;flex-direction:column;box-sizing:border-box">
      <figcaption><b>${escaped(this.options.title)}</b> ${legend.join(' ')}</figcaption>
      <svg viewBox="0 0 ${WIDTH} ${HEIGHT}" style="flex:1;min-height:0">${drawing(rows)}</svg>
    </figure>`
    // The shapes are new after each drawing, so they need new listeners each time.
    for (const shape of this.container.querySelectorAll<SVGElement>('[data-row]'))
      shape.addEventListener('click', () => {
        const { row, column } = shape.dataset
        // Stored before the listener is called, since the event carries no details and the
        // listener has to ask for the selection.
        this.selection = [{ row: Number(row), column: column ? Number(column) : null }]
        this.listeners.get('select')?.({})
      })
  }
}

/**
 * Begins again after the last colour: the sixth series looks like the first.
 */
const colour = (at: number): string => COLOURS[at % COLOURS.length]!

function escaped(value: Cell | undefined): string {
  const text = document.createElement('span')
  // An empty cell becomes empty text. Reading `innerHTML` back turns characters such as "<" into
  // entities.
  text.textContent = value instanceof Date ? value.toLocaleDateString() : plainText(value ?? '')
  return text.innerHTML
}

/** Places of all values, and the names of the rows below them. */
function places(rows: Table): { x: number; y: number; step: number; row: number; column: number }[] {
  // The scale ends a tenth above the largest value: with 100 at most it ends at 110, and a value
  // of 55 gets y = 196 * (1 - 0.5) = 98. The 1 prevents a division by zero when all values are 0.
  const most = 1.1 * Math.max(1, ...rows.flatMap((row) => row.slice(1).map(Number)))
  const step = WIDTH / rows.length
  return rows.flatMap((cells, row) =>
    cells.slice(1).map((value, at) => ({
      x: step * row,
      y: (HEIGHT - FOOT) * (1 - Number(value) / most),
      step,
      row,
      column: at + 1,
    })),
  )
}

function foot(rows: Table): string {
  const step = WIDTH / rows.length
  const names = rows.map(
    ([name], at) =>
      `<text x="${step * (at + 0.5)}" y="${HEIGHT - 6}" text-anchor="middle">${escaped(name)}</text>`,
  )
  return names.join('')
}

function drawColumns(rows: Table): string {
  const series = (rows[0]?.length ?? 2) - 1
  const bars = places(rows).map(({ x, y, step, row, column }) => {
    // The bars of a row share 80% of its width, with 10% free on each side. Four rows with two
    // series give a step of 90 and bars 36 wide, which start at 9 and 45 in the first row.
    const width = (step * 0.8) / series
    const left = x + step * 0.1 + width * (column - 1)
    return `<rect data-row="${row}" data-column="${column}" x="${left}" y="${y}" width="${width}" height="${HEIGHT - FOOT - y}" fill="${colour(column - 1)}"/>`
  })
  return bars.join('') + foot(rows)
}

function drawLines(rows: Table): string {
  // Moves each point to the middle of its step, so that it stands above the name that `foot`
  // writes there.
  const all = places(rows).map((each) => ({ ...each, x: each.x + each.step / 2 }))
  const lines = (rows[0] ?? []).slice(1).map((_, at) => {
    const points = all.filter(({ column }) => column === at + 1).map(({ x, y }) => `${x},${y}`)
    return `<polyline points="${points.join(' ')}" fill="none" stroke="${colour(at)}" stroke-width="2"/>`
  })
  // The dots come after the lines to lie on top of them. Only they have `data-row`, so only they
  // can be clicked.
  const dots = all.map(
    ({ x, y, row, column }) =>
      `<circle data-row="${row}" data-column="${column}" cx="${x}" cy="${y}" r="6" fill="${colour(column - 1)}"/>`,
  )
  return lines.join('') + dots.join('') + foot(rows)
}

function drawPie(rows: Table): string {
  const sum = rows.reduce((total, [, value]) => total + Number(value), 0)
  // The line around the circle is twice as thick as its radius, so it reaches from the centre out
  // to 110 and looks like a full disc.
  const radius = HEIGHT / 4
  const round = 2 * Math.PI * radius
  let before = 0
  const parts = rows.map(([, value], row) => {
    // The length of the slice along the circle, which is about 345.6 long: 25 of 100 gives 86.4.
    // The gap after the dash is a whole round, so no second dash appears.
    const part = (Number(value) / sum) * round
    const offset = -before
    // Added only after `offset` is taken, so that each slice begins where the one before ended,
    // and the first at 0.
    before += part
    return `<circle data-row="${row}" cx="${WIDTH / 2}" cy="${HEIGHT / 2}" r="${radius}" fill="none" pointer-events="stroke" stroke="${colour(row)}" stroke-width="${2 * radius}" stroke-dasharray="${part} ${round}" stroke-dashoffset="${offset}"/>`
  })
  return parts.join('')
}

/**
 * The one list of known types: `draw` refuses what isn't here, and the editor offers exactly these
 * names.
 */
const DRAWINGS: ReadonlyMap<string, (rows: Table) => string> = new Map([
  ['ColumnChart', drawColumns],
  ['Bar', drawColumns],
  ['LineChart', drawLines],
  ['Line', drawLines],
  ['PieChart', drawPie],
])

const service = {
  charts: { load: () => undefined, setOnLoadCallback: (ready: () => void) => setTimeout(ready) },
  visualization: {
    ChartEditor: chartEditor([...DRAWINGS.keys()]),
    ChartWrapper,
    arrayToDataTable: (rows: Table) => rows,
    events: {
      // Works for charts and editors alike, because both have `hear`.
      addListener: (target: Pick<ChartWrapper, 'hear'>, event: string, listener: Hear) =>
        target.hear(event, listener),
    },
  },
}
// Maps of the same service may be there already.
const known = Reflect.get(window, 'google') as object | undefined
Reflect.set(window, 'google', { ...known, ...service })
