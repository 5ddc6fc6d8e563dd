// The application side of a set of widgets, made from its table. A screen imports the set that it uses, so both are
// loaded together, and nobody else pays for it.

import type { Call, Told } from '../../../common/widgetMembers'
import type { PropertiesOf, WidgetRow, WidgetRows } from '../../../common/widgetTable'
import { askClient, callClient } from '../clientMethods'
import { designOf } from '../design'
import type { DesignFunction } from '../design'
import { shownBy } from '../remElem'
import { Container, widgetClasses } from '../widgets'

/** The members that a row gives its widget. */
type MembersOf<R> = PropertiesOf<R> & EventsOf<R> & MethodsOf<R>

type EventsOf<R> = R extends { readonly events: infer E }
  ? {
      -readonly [N in keyof E]?: (
        content: E[N] extends Told<infer C> ? C : never,
        element: WidgetOf<R>,
      ) => unknown
    }
  : unknown

type MethodsOf<R> = R extends { readonly methods: infer M }
  ? {
      readonly [N in keyof M]: M[N] extends Call<infer P, infer A>
        ? (...given: P) => [A] extends [void] ? void : Promise<A>
        : never
    }
  : unknown

export type WidgetOf<R> = Omit<Container, keyof MembersOf<R> | 'clone'> &
  MembersOf<R> & { clone(): WidgetOf<R> }

/** "BSButton" of the set "BS" is written `button`. */
type DesignsOf<Rows, Prefix extends string> = {
  readonly [
    N in keyof Rows as N extends `${Prefix}${infer Name}` ? Uncapitalize<Name> : never
  ]: DesignFunction<WidgetOf<Rows[N]>>
}

/** Makes the classes of the set, and gives the functions with which designs name its widgets. */
export function widgetSet<const Rows extends WidgetRows, Prefix extends string = ''>(
  rows: Rows,
  prefix: Prefix = '' as Prefix,
): DesignsOf<Rows, Prefix> {
  const classes = Object.entries(rows).map(([name, row]) => [name, classOf(row)])
  Object.assign(widgetClasses, Object.fromEntries(classes))
  const designs = Object.keys(rows).map((widget) => {
    const name = widget.slice(prefix.length)
    return [name.charAt(0).toLowerCase() + name.slice(1), designOf(widget as 'Container')]
  })
  return Object.fromEntries(designs) as DesignsOf<Rows, Prefix>
}

function classOf({ reports, shows = 'innerText', methods = {} }: WidgetRow): typeof Container {
  const widget = class extends Container {
    static override readonly reports = { ...Container.reports, ...reports }
    static override showingOf = shownBy(shows)
  }
  for (const [name, { answers }] of Object.entries(methods)) {
    const call = answers ? askClient : callClient
    Reflect.set(widget.prototype, name, function (this: Container, ...given: unknown[]) {
      return call(this, name, given)
    })
  }
  return widget
}
