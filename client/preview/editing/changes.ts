// Changes the running screen as its editor asks. The sources stay as they are, so the next load undoes everything.

import { calendarWidgets } from '../../../common/widgets/calendar'
import { chartWidgets } from '../../../common/widgets/chart'
import type { Client } from '../../client'
import { sessionOf } from '../panel/session'
import type { DevelopedNode, DevelopedSession } from '../panel/session'

/** Before the target, at the end of what is in it, or behind it. */
export type Position = 'before' | 'into' | 'behind'

/** What the panels of options call a property by another name than the widget. */
const PROPERTIES: ReadonlyMap<string, string> = new Map([
  ['cst_view', 'calendarView'],
  ['cst_type', 'type'],
  ['cst_options', 'options'],
  ['cst_calendarOptions', 'calendarOptions'],
  ['cst_eventsOptions', 'eventsOptions'],
])

/** Widgets of the tool box whose application side only comes with a screen that has them. */
const FURTHER_WIDGETS: ReadonlySet<string> = new Set(Object.keys({ ...calendarWidgets, ...chartWidgets }))

export class RunningScreen {
  constructor(private readonly client: Client) {}

  /** Whether the element, or a new one, can come there. */
  takes(targetId: string, position: Position, id?: string | null): boolean {
    const holder = this.holderAt(targetId, position)
    for (let at: DevelopedNode | null | undefined = holder; at; at = at.parent) if (at.id === id) return false
    return holder !== undefined && id !== targetId
  }

  move(id: string, targetId: string, position: Position): void {
    const node = this.node(id)
    if (!node || !this.takes(targetId, position, id)) return
    const holder = this.holderAt(targetId, position)!
    const next = this.siblingAt(targetId, position, id)
    if (node.parent !== holder) this.take(node)
    holder.insertBefore!(node, next)
  }

  /** `design`: as the app's screens write it, with the widget's class. */
  add(design: Readonly<Record<string, unknown>>, targetId: string, position: Position): void {
    const holder = this.takes(targetId, position) && this.holderAt(targetId, position)
    if (!holder) return
    const view = holder.isView() ? holder : holder.view
    const node = this.make(design, view!, holder)
    holder.insertBefore!(node, this.siblingAt(targetId, position))
  }

  swap(id: string, otherId: string): void {
    const [node, other] = [this.node(id), this.node(otherId)]
    const holder = other?.parent
    if (!node || !holder) return
    const next = this.siblingAt(otherId, 'behind', id)
    this.move(otherId, id, 'before')
    this.take(node)
    holder.insertBefore!(node, next)
  }

  setStyle(id: string, style: Readonly<Record<string, string>>): void {
    Object.assign(this.node(id)?.style ?? {}, style)
  }

  setProperty(id: string, name: string, value: unknown): void {
    const node = this.node(id)
    if (node) Reflect.set(node, PROPERTIES.get(name) ?? name, value)
  }

  propertyOf(id: string, name: string): unknown {
    const node = this.node(id)
    return node && Reflect.get(node, name)
  }

  private get session(): DevelopedSession | undefined {
    return sessionOf(this.client)
  }

  private node(id: string): DevelopedNode | undefined {
    return this.session?.eleMap.get(id)
  }

  private holderAt(targetId: string, position: Position): DevelopedNode | undefined {
    const target = this.node(targetId)
    const holder = position === 'into' ? target : target?.parent
    return holder?.insertBefore ? holder : undefined
  }

  /** The one before which the element comes. Data maps and timers stand among the elements, but not on the page. */
  private siblingAt(targetId: string, position: Position, id?: string): string | undefined {
    if (position === 'into') return undefined
    const siblings = this.node(targetId)?.parent?.elements ?? []
    const from = siblings.findIndex((node) => node.id === targetId) + (position === 'behind' ? 1 : 0)
    return siblings.slice(from).find((node) => node.id !== id && this.client.eleMap.has(node.id))?.id
  }

  /** What no screen has brought is made as an element without own code. */
  private make(
    design: Readonly<Record<string, unknown>>,
    view: DevelopedNode,
    holder: DevelopedNode,
  ): DevelopedNode {
    const { application } = this.session!
    const widget = String(design.class)
    if (FURTHER_WIDGETS.has(widget) && !application.widgets?.has(widget)) {
      const { constructor } = view.createNode!({ class: 'Container' }, holder)
      application.widgets = new Map([...(application.widgets ?? []), [widget, constructor]])
    }
    return view.createNode!(design, holder)
  }

  /** Takes the node out of its place, but keeps it: the screen goes on using it. */
  private take(node: DevelopedNode): void {
    const { parent, id } = node
    const at = parent?.elements?.indexOf(node) ?? -1
    if (!parent || at < 0) return
    parent.elements!.splice(at, 1)
    this.session?.sendCommands([{ obj: parent.id, id: 'removeChild', cnt: parent.isView() ? id : { id } }])
  }
}
