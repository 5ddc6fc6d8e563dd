// Makes the class of a widget that shows a published component, from its row of the widget table and from what its
// properties, events and methods are to the component.

import type { Call } from '../../../common/widgetMembers'
import type { PropertiesOf, WidgetRow } from '../../../common/widgetTable'
import { declareProperties, elementCommands } from '../../widget'
import type { Element, PropertyTable } from '../../widget'
import type { ComponentKind } from './component'
import { ComponentElement } from './componentElement'
import type { Method } from './componentElement'
import type { Rows } from './rows'
import { rowProperties } from './tableWidgets'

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
  isBusy?: (component: Component, goOn: () => void) => boolean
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
  type Widget = ComponentElement<Component, Settings>
  const { methods = {} } = row
  const commands = new Set([...elementCommands, ...Object.keys(methods)])
  const settings = Object.entries<(value: never) => Partial<Settings>>(parts.settings).map(
    ([name, read]) => [name, ({ component }: Widget, value: never) => component.set(read(value))] as const,
  )
  const properties = declareProperties<Widget>({
    ...rowProperties(row),
    ...Object.fromEntries(settings),
    data: (widget, payload: unknown) => widget.takeRows(payload),
  })

  class WrappedWidget extends ComponentElement<Component, Settings> {
    protected override readonly row = row
    protected override readonly parts = parts

    override get commands(): ReadonlySet<string> {
      return commands
    }

    override get properties(): PropertyTable {
      return properties
    }
  }

  for (const [name, { answers }] of Object.entries(methods)) {
    const method = Reflect.get(parts.methods, name) as Method<Component>
    const call = answers
      ? function (this: Widget, ...given: unknown[]) {
          this.ask(method, given.slice(0, -1), given.at(-1))
        }
      : function (this: Widget, ...given: unknown[]) {
          this.run((component) => method.call(this, component, ...given))
        }
    Reflect.set(WrappedWidget.prototype, name, call)
  }
  return WrappedWidget
}
