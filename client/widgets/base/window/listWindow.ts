// A list that has elements only for the rows near the screen, however many there are. It asks for others as the user
// scrolls, and places each element by the number of its row. All rows are as big as the first one that comes.

import { isShown } from '../../../browser/shown'
import { Element } from '../../../element/element'
import type { Container } from '../container'
import { findScroller } from '../scrolling'
import { isOutdated, rangeAround, visibleRange } from './ranges'
import type { ListSizes, Range } from './ranges'
import { ScrollScale } from './scrollScale'

/** Pixels a millisecond. A list that moves so fast needs the rows that will be seen when they have come. */
const FAST = 1
/** Milliseconds until they come on a slow phone, and after which a list stands still. */
const DELAY = 100
const RESTS = 300

const ROW_CLASS = 'window-row'

/** With its margins. */
interface RowSize {
  width: number
  height: number
}

const NOTHING: Range = { start: -1, end: -1 }

export class ListWindow {
  /** Gives the list its height. */
  private readonly spacer = document.createElement('div')
  private readonly scale = new ScrollScale()
  /** Holds the rows. */
  private readonly node: HTMLElement
  private scroller: HTMLElement
  /** A row with its margins. Nothing as long as no row was seen. */
  private row: RowSize | undefined
  private perLine = 1
  private visibleHeight = 0
  /** Pixels above the first row. */
  private top = 0
  private asked = NOTHING
  private readonly unplaced = new Set<Element>()
  private isPlacing = false
  private last = { time: 0, place: 0 }
  private rest: ReturnType<typeof setTimeout> | undefined
  /** The first row on the screen after another renderer has scrolled the list. That one has asked for the rows. */
  private followed: number | undefined
  private isFollowing = false
  /** The list's width when its rows were measured. */
  private width = 0
  private readonly sizes = new ResizeObserver(() => {
    // The app doesn't hear what is asked while it hides the list. So the list asks again once it is back.
    if (!isShown(this.node)) this.asked = NOTHING
    else if (this.row && this.width === this.node.clientWidth) this.resize()
    else this.measure()
  })

  constructor(private readonly list: Container) {
    const { client, scroller: node } = list
    this.node = node
    this.scroller = node
    this.spacer.className = 'window-scroller'
    node.classList.add('window-list')
    if (list.above) list.above.after(this.spacer)
    else node.prepend(this.spacer)
    // Keys work wherever the user has clicked in the list.
    if (node.tabIndex < 0) node.tabIndex = 0
    // Which node scrolls the list depends on the page around it. The events of all of them come by here.
    window.addEventListener('scroll', this.onScroll, { capture: true, passive: true })
    this.sizes.observe(node)
    this.sizes.observe(client.root)
    this.update()
    // Texts may become higher with their own font.
    if (document.fonts.status === 'loading') document.fonts.ready.then(() => this.measure(), reportError)
  }

  stop(): void {
    window.removeEventListener('scroll', this.onScroll, { capture: true })
    this.sizes.disconnect()
    clearTimeout(this.rest)
  }

  /** The list has another number of rows, or other rows. */
  update(): void {
    this.asked = NOTHING
    this.followed = undefined
    this.resize()
    // Rows that have come to an empty list don't know yet that it places them.
    for (const element of this.elements) this.place(element)
  }

  /** Places the row's element before the page is painted. */
  place(element: Element): void {
    this.unplaced.add(element)
    if (this.isPlacing) return
    this.isPlacing = true
    queueMicrotask(() => {
      this.isPlacing = false
      if (!this.row) this.measure()
      else this.placeAll(this.unplaced)
    })
  }

  /** How many rows stand beside each other and below each other on a screen. */
  get grid(): { columns: number; rows: number } {
    const { row, perLine, visibleHeight } = this
    return { columns: perLine, rows: Math.max(Math.floor(visibleHeight / (row?.height ?? Infinity)), 1) }
  }

  /** The elements of the rows in their order on the screen. */
  get rows(): Element[] {
    return this.elements
      .filter(({ visible }) => visible !== false)
      .sort((first, second) => first.rownum! - second.rownum!)
  }

  /** Also those that are hidden until there are more rows. They may come back with the same number, and so in the same place. */
  private get elements(): Element[] {
    const children = (this.list.elements ?? []).filter((child) => child instanceof Element)
    return children.filter(({ rownum }) => rownum !== undefined)
  }

  rowAt(record: number): HTMLElement | undefined {
    return this.rows.find(({ rownum }) => rownum === record)?.getRootObject()
  }

  /** Scrolls as little as needed to bring the row into sight. `isFirst`: it has to be the first one that is seen. */
  show(record: number, isFirst = false): void {
    if (!this.row) return
    const { height } = this.row
    const from = Math.floor(record / this.perLine) * height
    const place = this.readPlace()
    const wanted = isFirst || from < place ? from : Math.max(place, from + height - this.visibleHeight)
    if (wanted === place) return
    const { list, scroller } = this
    // The user doesn't move the list.
    this.last.time = 0
    if (isFirst || Math.abs(wanted - place) > this.visibleHeight) this.scrollTo(wanted)
    else list.scrolling.to(scroller, scroller.scrollTop + wanted - place)
    this.ask(wanted)
  }

  /** Another renderer of the session has scrolled its list to this row. */
  follow(record: number): void {
    this.isFollowing = true
    this.show(record, true)
    this.isFollowing = false
    // On another screen it may be another row. Whoever reported that would move the first renderer again.
    this.followed = visibleRange(this.readPlace(), this.listSizes).start
  }

  private readonly onScroll = ({ target }: Event): void => {
    if (!(target instanceof Node) || !target.contains(this.node) || !this.row) return
    const { shift } = this.scale
    const place = this.readPlace()
    if (shift !== this.scale.shift) this.placeAll(this.elements)
    const time = performance.now()
    const passed = time - this.last.time
    const speed = passed < RESTS ? (place - this.last.place) / passed : 0
    this.last = { time, place }
    // Until the rows come, a fast list has moved on. What is seen now must stay in the window.
    const ahead = Math.abs(speed) < FAST ? 0 : speed * DELAY
    this.ask(place, Math.min(Math.max(ahead, -this.visibleHeight), this.visibleHeight))
    clearTimeout(this.rest)
    this.rest = setTimeout(() => {
      // On a busy page the app may have moved the list since, and its scroll event is still to come.
      if (this.last.time === time) this.ask(place)
      this.sortNodes()
    }, RESTS)
  }

  /** Screen readers and the Tab key take the nodes in their order, in which the rows no longer stand. */
  private sortNodes(): void {
    const { node: list } = this
    const { activeElement: field } = document
    // A node that is moved loses the focus, and a press that has begun on it isn't a click.
    if ((field !== list && list.contains(field)) || list.matches(':active')) return
    let last: ChildNode = this.spacer
    for (const row of this.rows) {
      const node = row.getRootObject()
      if (last.nextSibling !== node) last.after(node)
      last = node
    }
  }

  /** Asks for the rows around the place, when the list has moved far enough. `ahead`: how far it will move meanwhile. */
  private ask(place: number, ahead = 0): void {
    const { list, listSizes: sizes } = this
    const visible = visibleRange(place, sizes)
    if (this.isFollowing || visible.start === this.followed) return
    this.followed = undefined
    const wanted = rangeAround(visibleRange(Math.max(place + ahead, 0), sizes), sizes)
    if (sizes.height <= 0 || sizes.count === 0 || !isOutdated(this.asked, wanted, sizes)) return
    if (!isShown(this.node)) return
    this.asked = wanted
    this.leaveFields(wanted)
    list.client.mainFrame.sendEvents([
      list.changeEvent('firstRec', visible.start),
      list.changeEvent('lastRec', visible.end),
      { obj: list.id, id: 'onMissingRecord', content: { ...wanted } },
    ])
  }

  /** The element of a row that goes out of sight is taken by another row. What was typed there must arrive before. */
  private leaveFields({ start, end }: Range): void {
    const { activeElement: field } = document
    const row = this.rows.find((known) => known.getRootObject().contains(field))
    if (!row || (row.rownum! >= start && row.rownum! < end)) return
    ;(field as HTMLElement).blur()
    this.node.focus({ preventScroll: true })
  }

  // --- Sizes ---

  private get listSizes(): ListSizes {
    const { list, perLine, row, visibleHeight: height } = this
    return { count: list.rowCount ?? 0, perLine, line: row?.height ?? 0, height }
  }

  /** Reads the size of a row where the page would put it. A list that isn't on the screen is measured when it comes there. */
  private measure(): void {
    const [node, ...others] = this.rows.map((row) => row.getRootObject())
    if (!node || !isShown(this.node)) return
    // In a list with a layout they would share its room with the first one.
    for (const { classList } of others) classList.add(ROW_CLASS)
    const size = measureRow(node)
    if (size.width === 0 || size.height === 0) return
    // The same rows stay in sight. A page that is loaded again begins where the list was.
    const { row } = this
    const record = row ? visibleRange(this.readPlace(), this.listSizes).start : this.list.firstRecord
    const isNew = row?.height !== size.height || row.width !== size.width
    this.row = size
    this.width = this.node.clientWidth
    this.resize(isNew ? record : undefined)
    this.placeAll(this.elements)
  }

  /** `record`: the row that has to be the first one on the screen. */
  private resize(record?: number): void {
    const { list, node, spacer, row, scale } = this
    const { client, rowCount = 0 } = list
    if (!row || !isShown(node)) return
    // Widths are rounded.
    this.perLine = Math.max(Math.floor((node.clientWidth + 1) / row.width), 1)
    if (list.above) this.top = spacer.offsetTop
    const whole = row.height * Math.ceil(rowCount / this.perLine)
    spacer.style.height = `${scale.resize(whole, this.visibleHeight)}px`
    // Only now it shows which node scrolls.
    this.scroller = findScroller(node, client.root)
    this.visibleHeight = this.scroller.clientHeight
    spacer.style.height = `${scale.resize(whole, this.visibleHeight)}px`
    if (record) this.scrollTo(Math.floor(record / this.perLine) * row.height)
    // The rows may still learn their new numbers, by which `ask` tells which of them go.
    queueMicrotask(() => this.ask(this.readPlace()))
  }

  // --- Places ---

  /** How far the upper edge of the screen lies below that of the first row. */
  private readTop(): number {
    const { scroller, node } = this
    if (scroller === node) return scroller.scrollTop - this.top
    const top = scroller.getBoundingClientRect().top + scroller.clientTop
    return top - node.getBoundingClientRect().top - this.top
  }

  /** The place in the list that stands at the upper edge of the screen. */
  private readPlace(): number {
    return this.scale.follow(Math.max(this.readTop(), 0))
  }

  private scrollTo(place: number): void {
    const { scroller, list } = this
    list.scrollSetTime = performance.now()
    scroller.scrollTop += this.scale.find(place) - this.readTop()
    this.placeAll(this.elements)
  }

  private placeAll(elements: Iterable<Element>): void {
    const { row, perLine, scale, unplaced } = this
    if (!row) return
    for (const element of elements) {
      const { rownum = 0 } = element
      const { classList, style } = element.getRootObject()
      const x = (rownum % perLine) * row.width
      const y = Math.floor(rownum / perLine) * row.height - scale.shift + this.top
      classList.add(ROW_CLASS)
      // A single row takes the whole line.
      style.right = perLine === 1 ? '' : 'auto'
      // Animations and the app's own styles change its `transform`.
      style.translate = `${x}px ${y}px`
    }
    unplaced.clear()
  }
}

function measureRow(node: HTMLElement): RowSize {
  const { classList } = node
  const isPlaced = classList.contains(ROW_CLASS)
  classList.remove(ROW_CLASS)
  const { marginTop, marginRight, marginBottom, marginLeft } = getComputedStyle(node)
  const { width, height } = node.getBoundingClientRect()
  if (isPlaced) classList.add(ROW_CLASS)
  return {
    width: width + Number.parseFloat(marginLeft) + Number.parseFloat(marginRight),
    height: height + Number.parseFloat(marginTop) + Number.parseFloat(marginBottom),
  }
}
