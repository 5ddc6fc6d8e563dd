// A handle in a row with which the user puts the list in order. A list that only has the rows near the screen shows them where
// their numbers say. So there a row goes back to its place until the application side has given it another number.

import SortableList from 'sortablejs'
import { plainText } from '../../../common/texts'
import { listWidgets } from '../../../common/widgets/lists'
import type { Reordered } from '../../../common/widgets/lists'
import { declareCommands, declareProperties, Element, elementCommands, onDrag } from '../../widget'
import type { ElementDescription, ElementParent, PropertyTable, TreeNode } from '../../widget'
import { create } from '../kit/create'
import { ownWords } from '../kit/ownWords'
import { haptic } from '../kit/haptic'
import { pictureFor } from '../kit/pictureText'
import { rowProperties } from '../kit/tableWidgets'

const HANDLE = 'listhandle'
/** Marks a row that can be dragged from anywhere. */
const WHOLE_ROW = 'data-sorts'
/** Milliseconds that a finger rests on such a row before it drags it. Otherwise it scrolls the list. */
const REST = 200
/** Pixels by which even a resting finger moves. */
const TREMOR = 8
const STEPS: ReadonlyMap<string, number> = new Map([
  ['ArrowUp', -1],
  ['ArrowDown', 1],
])

const commands = declareCommands<ListSorter>(['cancel', 'onReorder'], elementCommands)
const properties = declareProperties<ListSorter>({
  ...rowProperties(listWidgets.ListSorter),
  src: (sorter, source: unknown) => sorter.draw(plainText(source ?? '')),
  showIcon: (sorter, isShown: unknown) => sorter.showHandle(isShown !== false),
})

/** One for each list. The first handle makes it, and it leaves with the last: the library would keep it for ever. */
const sortables = new WeakMap<HTMLElement, { sortable: SortableList; handles: Set<ListSorter> }>()

export class ListSorter extends Element {
  private stopDrags: (() => void) | undefined

  override get commands(): ReadonlySet<string> {
    return commands
  }

  override get properties(): PropertyTable {
    return properties
  }

  protected override get ownEvents(): readonly string[] {
    return ['onReorder']
  }

  protected override createNode(): HTMLElement {
    const node = create('button', HANDLE)
    node.ariaLabel = ownWords('Sposta')
    node.addEventListener('keydown', (event) => {
      const step = STEPS.get(event.key)
      if (step === undefined) return
      event.preventDefault()
      event.stopPropagation()
      this.step(step)
    })
    return node
  }

  override build(description: ElementDescription): void {
    super.build(description)
    if (description.src === undefined) this.draw('ion:reorder')
    const list = this.list()
    if (!list) return
    this.watchDrags()
    const known = sortables.get(list.domObj)
    if (known) known.handles.add(this)
    else sortables.set(list.domObj, { sortable: this.makeSortable(list), handles: new Set([this]) })
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    this.cancel()
    this.stopDrags?.()
    const list = this.list()
    const known = list && sortables.get(list.domObj)
    if (known?.handles.delete(this) && known.handles.size === 0) {
      known.sortable.destroy()
      sortables.delete(list!.domObj)
    }
    super.close(firstLevel, triggerAnimation)
  }

  draw(source: string): void {
    this.domObj.replaceChildren(pictureFor(this.client, source))
  }

  showHandle(isShown: boolean): void {
    this.domObj.hidden = !isShown
    if (this.parent instanceof Element) this.parent.getRootObject().toggleAttribute(WHOLE_ROW, !isShown)
    if (this.stopDrags) this.watchDrags()
  }

  /** Another client of the session has moved the row. */
  onReorder({ clid, newIndex }: Reordered): void {
    const list = this.list()
    if (!list || clid === this.client.id || rowCountOf(list)) return
    this.put(list, newIndex)
  }

  /** Ends a drag. The row goes back to its place. */
  cancel(): void {
    if (this.stopDrags) this.watchDrags()
    const list = this.list()
    const nodes = list?.elements?.map(nodeOf) ?? []
    const node = nodeOf(this.parent)
    if (!list || !node || SortableList.dragged !== node) return
    const before = nodes[nodes.indexOf(node) - 1]
    if (before) before.after(node)
    else list.domObj.prepend(node)
    // The library has no command for it, but listens like this to the browser.
    const listener = sortables.get(list.domObj)?.sortable as unknown as EventListenerObject
    listener.handleEvent(new Event('drop'))
  }

  /** The arrows move the row, and don't go to the next one. */
  override handleKeyDown(event: KeyboardEvent): boolean {
    return STEPS.has(event.key) || super.handleKeyDown(event)
  }

  private list(): ElementParent | undefined {
    return this.parent instanceof Element ? this.parent.parent : undefined
  }

  private makeSortable(list: ElementParent): SortableList {
    return SortableList.create(list.domObj, {
      animation: 150,
      handle: `.${HANDLE}, [${WHOLE_ROW}]`,
      delayOnTouchOnly: true,
      touchStartThreshold: TREMOR,
      filter: ({ target }, node, sortable) => {
        // Who touches a handle doesn't want to scroll.
        const isByHandle = target instanceof globalThis.Element && target.closest(`.${HANDLE}`) !== null
        sortable.option('delay', isByHandle ? 0 : REST)
        const row = list.elements?.find((one) => nodeOf(one) === node)
        // In a long list `watchDrags` moves the rows. A list may hear only later how many it has.
        return rowCountOf(list) > 0 || (row && sorterOf(row))?.visible === false
      },
      preventOnFilter: false,
      onStart: () => haptic(this.client, { type: 'gestureSelection', style: 'start' }),
      onEnd: ({ item }) => {
        haptic(this.client, { type: 'gestureSelection', style: 'end' })
        this.client.mainFrame.preventClick()
        const row = list.elements?.find((one) => nodeOf(one) === item)
        const others = list.elements?.filter((one) => one !== row) ?? []
        const place = others.findIndex((one) => nodeOf(one) === item.nextElementSibling)
        if (row) sorterOf(row)?.moved(place < 0 ? others.length : place)
      },
    })
  }

  /** Drags the row as long as its list only has some of them. */
  private watchDrags(): void {
    const row = this.parent as Element
    const node = row.getRootObject()
    const { style } = node
    const isWhole = this.domObj.hidden
    this.stopDrags?.()
    style.transform = style.zIndex = ''
    this.stopDrags = onDrag(this.client, isWhole ? node : this.domObj, {
      axis: 'y',
      ...(isWhole && { rest: REST }),
      start: () => rowCountOf(this.list()) > 0 && this.visible !== false,
      move({ dy }) {
        style.transform = `translateY(${dy}px)`
        style.zIndex = '1'
      },
      end: () => {
        const { top, height } = node.getBoundingClientRect()
        style.transform = style.zIndex = ''
        const middle = top + height / 2
        const other = this.list()?.elements?.find((one) => {
          const box = nodeOf(one)?.getBoundingClientRect()
          return box && box.top <= middle && middle < box.bottom
        })
        if (other instanceof Element && other.rownum !== undefined) this.moveRecord(other.rownum)
      },
    })
  }

  private moveRecord(newIndex: number): void {
    const originalIndex = (this.parent as Element).rownum ?? newIndex
    if (newIndex === originalIndex) return
    const next = newIndex > originalIndex ? newIndex + 1 : newIndex
    this.report(
      originalIndex,
      newIndex,
      this.list()?.elements?.find((one) => one instanceof Element && one.rownum === next),
    )
  }

  private step(by: number): void {
    const count = rowCountOf(this.list())
    if (count) {
      const record = ((this.parent as Element).rownum ?? 0) + by
      if (record >= 0 && record < count) this.moveRecord(record)
      return
    }
    const place = (this.list()?.elements?.indexOf(this.parent) ?? -1) + by
    if (place < 0 || place >= (this.list()?.elements?.length ?? 0)) return
    this.moved(place)
    this.domObj.focus()
  }

  /** The user has put this row at the place. */
  private moved(newIndex: number): void {
    const list = this.list()
    const originalIndex = list?.elements?.indexOf(this.parent) ?? -1
    if (!list || originalIndex === newIndex) return
    this.put(list, newIndex)
    this.report(originalIndex, newIndex, list.elements?.[newIndex + 1])
  }

  private report(originalIndex: number, newIndex: number, next: TreeNode | undefined): void {
    const content: Reordered = {
      newIndex,
      originalIndex,
      nextElementID: next?.id ?? '',
      clid: this.client.id,
    }
    this.client.mainFrame.sendEvents([{ obj: this.id, id: 'onReorder', content, bc: true }])
  }

  private put(list: ElementParent, place: number): void {
    const row = this.parent
    const others = list.elements?.filter((one) => one !== row)
    list.insertBefore({ child: { id: row.id }, sib: others?.[place]?.id ?? null })
  }
}

/** Of a list that only has the rows near the screen. */
const rowCountOf = (list: ElementParent | undefined): number =>
  (list && 'rowCount' in list && list.rowCount) || 0

const nodeOf = (node: TreeNode): HTMLElement | undefined =>
  node instanceof Element ? node.getRootObject() : undefined

const sorterOf = (row: TreeNode): ListSorter | undefined =>
  row.elements?.find((child) => child instanceof ListSorter)
