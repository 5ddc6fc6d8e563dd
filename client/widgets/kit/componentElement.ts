// An element that shows a published component. It passes on what the application side sets and asks, and what the component
// tells. Whatever comes before the library waits for it.

import type { ClientEvent, PropertyChange } from '../../../common/protocol'
import { plainText } from '../../../common/texts'
import { nextTurn } from '../../../common/turns'
import { isRecord } from '../../../common/values'
import type { WidgetRow } from '../../../common/widgetTable'
import { Element } from '../../widget'
import type { ElementDescription, PropertySet } from '../../widget'
import { WrappedComponent } from './component'
import type { CreateComponent } from './component'
import { create } from './create'
import { Rows } from './rows'
import { rowNode } from './tableWidgets'
import type { Wrapping } from './wrappedWidget'

export type Method<Component> = (component: Component, ...given: unknown[]) => unknown

export abstract class ComponentElement<Component, Settings extends object> extends Element {
  readonly rows = new Rows()
  component!: WrappedComponent<Component, Settings>
  protected abstract readonly row: WidgetRow
  protected abstract readonly parts: Omit<Wrapping<WidgetRow, Component, Settings>, 'methods' | 'settings'>
  private edits = 0
  /** Calls that came before the library. */
  private early: ((component: Component) => void)[] = []

  protected override get ownEvents(): readonly string[] {
    return Object.keys(this.row.events ?? {})
  }

  protected override createNode(description: ElementDescription): HTMLElement {
    const place = create('div')
    place.style.height = '100%'
    // In a row with others it would have no width before its component comes, which waits until it has one.
    place.style.minWidth = '1px'
    place.ariaBusy = 'true'
    const node = rowNode(this.row, description)
    node.append(place)
    const kind = { ...this.parts, load: () => this.load() }
    this.component = new WrappedComponent(place, kind, {} as Settings)
    return node
  }

  override updateElement(props: PropertySet): void {
    this.purgeMyProp(props)
    super.updateElement(props)
  }

  override changeEvent(name: string, value: unknown): ClientEvent {
    this.component.forget(name as keyof Settings)
    const event = super.changeEvent(name, value)
    return { ...event, content: { ...(event.content as PropertyChange), edit: ++this.edits } }
  }

  /** The user may have gone on while the app was answering an earlier edit. It answers the later one, too. */
  override purgeMyProp(props: PropertySet): void {
    for (const [name, { clid, edit }] of Object.entries(props.replaced ?? {}))
      if (clid === this.client.id && edit < this.edits) delete props[name]
    super.purgeMyProp(props)
  }

  override attachEvents(names: readonly string[] = []): void {
    super.attachEvents(names)
    const { events = {}, notice } = this.parts
    const heard = Object.entries(events).filter(([name]) => names.includes(name))
    const listeners = heard.map(([name, setting]) => [
      setting,
      (info: never) => this.sendEvent(name, notice?.(info, this)),
    ])
    if (heard.length > 0) this.component.set(Object.fromEntries(listeners) as Partial<Settings>)
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    this.component.close()
    super.close(firstLevel, triggerAnimation)
  }

  takeRows(payload: unknown): void {
    this.rows.take(payload)
    // The list wants to know which of its rows the user has chosen.
    if (isRecord(payload) && Array.isArray(payload.events))
      this.asked = new Set([...this.asked, ...payload.events.map(plainText)])
    if (this.parts.rows) this.component.set(this.parts.rows(this.rows))
  }

  /** What the application side has set before reaches the component before the call does. */
  run(call: (component: Component) => void): void {
    if (this.component.isWaiting) nextTurn(() => this.run(call))
    else if (this.component.current === undefined) this.early.push(call)
    else call(this.component.current)
  }

  /** Answers the application side, also when nobody has seen the widget yet. */
  ask(method: Method<Component>, given: readonly unknown[], question: unknown): void {
    this.run((component) => this.sendResult(method.call(this, component, ...given), question))
    this.component.bring()
  }

  private async load(): Promise<CreateComponent<Component, Settings>> {
    const make = await this.parts.load()
    return (node, settings) => {
      const component = make(node, settings, this)
      node.ariaBusy = null
      // One that fails mustn't take the component with it.
      for (const call of this.early.splice(0)) nextTurn(() => call(component))
      return component
    }
  }
}
