// The application side of widgets that are rows of a table: their properties, events and methods. They need no code of
// their own.

import type { Call, Told } from '../../../common/widgetMembers'
import type { PropertiesOf, WidgetRow, WidgetRows } from '../../../common/widgetTable'
import { askClient, callClient } from '../clientMethods'
import type { RemElem, Showing } from '../remElem'
import { AltContainer } from './altContainer'
import { Container } from './container'
import { Input } from './input'

type EventsOf<Row> = Row extends { readonly events: infer E }
  ? {
      -readonly [N in keyof E]?: (
        content: E[N] extends Told<infer C> ? C : never,
        element: WidgetOf<Row>,
      ) => unknown
    }
  : unknown

type MethodsOf<Row> = Row extends { readonly methods: infer M }
  ? {
      readonly [N in keyof M]: M[N] extends Call<infer P, infer A>
        ? (...given: P) => [A] extends [void] ? void : Promise<A>
        : never
    }
  : unknown

type FilesOf<Row> = Row extends { readonly takesFiles: true } ? Pick<Input, 'onUpload'> : unknown

/** The layout of a widget that has one of its own is another thing than that of a box. */
type BaseOf<Row> = Row extends { readonly isField: true }
  ? Input
  : Row extends { readonly properties: { readonly layout: unknown } }
    ? Omit<Container, 'layout'>
    : Container

export type WidgetOf<Row> = BaseOf<Row> & PropertiesOf<Row> & EventsOf<Row> & MethodsOf<Row> & FilesOf<Row>

type FromRows<Rows> = {
  readonly [Name in keyof Rows]: (new (
    ...parameters: ConstructorParameters<typeof RemElem>
  ) => WidgetOf<Rows[Name]>) &
    Omit<typeof RemElem, 'prototype'>
}

export function fromRows<const Rows extends WidgetRows>(rows: Rows): FromRows<Rows> {
  const classes = Object.entries(rows).map(([name, row]) => [name, fromRow(row)])
  return Object.fromEntries(classes) as FromRows<Rows>
}

function fromRow({
  reports,
  pages,
  shows = 'innerText',
  methods = {},
  isField,
  tag,
  tellsHidden,
}: WidgetRow): typeof RemElem {
  const base: typeof RemElem = isField ? Input : pages ? AltContainer : Container
  const widget = class extends base {
    static override readonly reports = { ...base.reports, ...reports }
    static override readonly tag = tag
    static override readonly tellsHidden = tellsHidden === true
    static readonly pageClass = pages
    static override showingOf(element: RemElem): Showing {
      return isField ? base.showingOf(element) : { property: shows }
    }
  }
  for (const [name, { answers }] of Object.entries(methods)) {
    if (name in widget.prototype) throw new Error(`All elements have a method named ${name} already`)
    const call = answers ? askClient : callClient
    Reflect.set(widget.prototype, name, function (this: RemElem, ...given: unknown[]) {
      return call(this, name, given)
    })
  }
  return widget
}
