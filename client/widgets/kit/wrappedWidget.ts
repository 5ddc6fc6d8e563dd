// Makes the class of a widget that shows a published component, from its row of the widget table and from what its
// properties, events and methods are to the component.

import { plainText } from '../../../common/texts'
import { isRecord } from '../../../common/values'
import type { Call } from '../../../common/widgetMembers'
import type { PropertiesOf, WidgetRow } from '../../../common/widgetTable'
import { declareProperties, Element, elementCommands } from '../../widget'
import type { ElementDescription, PropertyTable } from '../../widget'
import { WrappedComponent } from './component'
import type { ComponentKind, CreateComponent } from './component'
import { create } from './create'
import { Rows } from './rows'
import { rowNode, rowProperties } from './tableWidgets'

type Answers<R, Component> = R extends { readonly methods: infer M }
  ? {
      [N in keyof M]: M[N] extends Call<infer P, infer A>
        ? (this: Wrapped, component: Component, ...given: P) => A
        : never
    }
  : object

/** The widget as its component's code sees it. */
export type Wrapped = Element & { readonly rows: Rows }

/** Of widgets whose options people can set while they edit a screen. Otherwise it does nothing. */
export const editorMethods = {
  showEditor(this: Wrapped): void {
    this.client.editor?.openWidgetEditor(this.id)
  },
}

export interface Wrapping<R extends WidgetRow, Component, Settings extends object> {
  /** Loads the library when the widget is first seen or asked. */
  load: () => Promise<(node: HTMLElement, settings: Settings, element: Wrapped) => Component>
  destroy: (component: Component) => void
  /** Settings that can be changed on the running component. All others need a new one. */
  live: ComponentKind<Component, Settings>['live']
  resize?: (component: Component) => void
  /** Settings that the user has changed on the component. */
  chosen?: (component: Component) => Partial<Settings>
  settings: {
    [Name in keyof PropertiesOf<R>]-?: (value: NonNullable<PropertiesOf<R>[Name]>) => Partial<Settings>
  }
  rows?: (rows: Rows) => Partial<Settings>
  /** The settings that take a function for an event, and what the application side gets of its argument. */
  events?: { [Name in keyof R['events']]: keyof Settings }
  notice?: (info: never, element: Wrapped) => unknown
  methods: Answers<R, Component>
}

/** For components that take all properties of the row under the same names. */
export function asGiven<R extends WidgetRow, Settings extends object>(
  row: R,
): Wrapping<R, never, Settings>['settings'] {
  const names = Object.keys(row.properties ?? {})
  return Object.fromEntries(names.map((name) => [name, (value: unknown) => ({ [name]: value })])) as Wrapping<
    R,
    never,
    Settings
  >['settings']
}

export function wrappedWidget<R extends WidgetRow, Component, Settings extends object>(
  row: R,
  parts: Wrapping<R, Component, Settings>,
): new (...given: ConstructorParameters<typeof Element>) => Wrapped {
  const { events = {}, methods = {} } = row
  const commands = new Set([...elementCommands, ...Object.keys(methods)])
  const settings = Object.entries<(value: never) => Partial<Settings>>(parts.settings)
  const properties = declareProperties<WrappedWidget>({
    ...rowProperties(row),
    ...Object.fromEntries(
      settings.map(([name, read]) => [
        name,
        (widget: WrappedWidget, value: never) => widget.component.set(read(value)),
      ]),
    ),
    data(widget, payload: unknown) {
      widget.rows.take(payload)
      // The list wants to know which of its rows the user has chosen.
      if (isRecord(payload) && Array.isArray(payload.events))
        widget.asked = new Set([...widget.asked, ...payload.events.map(plainText)])
      if (parts.rows) widget.component.set(parts.rows(widget.rows))
    },
  })

  class WrappedWidget extends Element {
    readonly rows = new Rows()
    component!: WrappedComponent<Component, Settings>
    /** Calls that came before the library. */
    private early: ((component: Component) => void)[] = []

    override get commands(): ReadonlySet<string> {
      return commands
    }

    override get properties(): PropertyTable {
      return properties
    }

    protected override get ownEvents(): readonly string[] {
      return Object.keys(events)
    }

    protected override createNode(description: ElementDescription): HTMLElement {
      const place = create('div')
      place.style.height = '100%'
      place.ariaBusy = 'true'
      const node = rowNode(row, description)
      node.append(place)
      this.component = new WrappedComponent(place, this.kind(), {} as Settings)
      return node
    }

    override attachEvents(names: readonly string[] = []): void {
      super.attachEvents(names)
      const heard = Object.entries(parts.events ?? {}).filter(([name]) => names.includes(name))
      const listeners = heard.map(([name, setting]) => [
        setting,
        (info: never) => this.sendEvent(name, parts.notice?.(info, this)),
      ])
      if (heard.length > 0) this.component.set(Object.fromEntries(listeners) as Partial<Settings>)
    }

    override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
      this.component.close()
      super.close(firstLevel, triggerAnimation)
    }

    run(call: (component: Component) => void): void {
      if (this.component.current === undefined) this.early.push(call)
      else call(this.component.current)
    }

    private kind(): ComponentKind<Component, Settings> {
      return {
        load: async (): Promise<CreateComponent<Component, Settings>> => {
          const make = await parts.load()
          return (node, all) => {
            const component = make(node, all, this)
            node.ariaBusy = null
            for (const call of this.early.splice(0)) call(component)
            return component
          }
        },
        destroy: parts.destroy,
        live: parts.live,
        ...(parts.chosen && { chosen: parts.chosen }),
        ...(parts.resize && { resize: parts.resize }),
      }
    }
  }

  for (const [name, { answers }] of Object.entries(methods)) {
    const method = Reflect.get(parts.methods, name) as (component: Component, ...given: unknown[]) => unknown
    Reflect.set(WrappedWidget.prototype, name, function (this: WrappedWidget, ...given: unknown[]) {
      const question = answers ? given.pop() : undefined
      this.run((component) => {
        const answer = method.call(this, component, ...given)
        if (answers) this.sendResult(answer, question)
      })
      if (answers) this.component.bring()
    })
  }
  return WrappedWidget
}
