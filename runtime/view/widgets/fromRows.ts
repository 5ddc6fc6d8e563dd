// The application side of widgets that are rows of a table: their properties, events and methods. They need no code of
// their own.

import type { Call, Told } from '../../../common/widgetMembers'
import type { PropertiesOf, WidgetRow, WidgetRows } from '../../../common/widgetTable'
import { askClient, callClient } from '../clientMethods'
import { shownBy } from '../remElem'
import { Container } from './container'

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

export type WidgetOf<Row> = Container & PropertiesOf<Row> & EventsOf<Row> & MethodsOf<Row>

type FromRows<Rows> = {
  readonly [Name in keyof Rows]: (new (
    ...parameters: ConstructorParameters<typeof Container>
  ) => WidgetOf<Rows[Name]>) &
    Omit<typeof Container, 'prototype'>
}

export function fromRows<const Rows extends WidgetRows>(rows: Rows): FromRows<Rows> {
  const classes = Object.entries(rows).map(([name, row]) => [name, fromRow(row)])
  return Object.fromEntries(classes) as FromRows<Rows>
}

function fromRow({ reports, shows = 'innerText', methods = {} }: WidgetRow): typeof Container {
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
