// The application side of widgets that are rows of the widget table. They need no code of their own.

import type { PropertiesOf, WidgetRows } from '../../../common/widgetTable'
import { Container } from './container'

type FromRows<Rows> = {
  readonly [Name in keyof Rows]: (new (
    ...parameters: ConstructorParameters<typeof Container>
  ) => Container & PropertiesOf<Rows[Name]>) &
    Omit<typeof Container, 'prototype'>
}

export function fromRows<Rows extends WidgetRows>(rows: Rows): FromRows<Rows> {
  const classes = Object.entries(rows).map(([name, row]) => [
    name,
    class extends Container {
      static override readonly reports = { ...Container.reports, ...row.reports }
    },
  ])
  return Object.fromEntries(classes) as FromRows<Rows>
}
