// The widgets that designs can name, each with the properties, events and methods it has on the application side.

import { RemElem } from '../remElem'
import { Button } from './button'
import { Container } from './container'
import { Input } from './input'
import { mobileWidgets } from '../../../common/widgetTable'
import type { PropertiesOf, WidgetRow } from '../../../common/widgetTable'

export { Button, Container, Input }

type FromRows<Rows> = {
  readonly [Name in keyof Rows]: (new (
    ...parameters: ConstructorParameters<typeof Container>
  ) => Container & PropertiesOf<Rows[Name]>) &
    Omit<typeof Container, 'prototype'>
}

/** The application side does nothing of its own for them. */
function fromRows<Rows extends Readonly<Record<string, WidgetRow>>>(rows: Rows): FromRows<Rows> {
  const classes = Object.entries(rows).map(([name, row]) => [
    name,
    class extends Container {
      static override readonly reports = { ...Container.reports, ...row.reports }
    },
  ])
  return Object.fromEntries(classes) as FromRows<Rows>
}

export const widgetClasses = { Button, Container, Input, ...fromRows(mobileWidgets) }

export type WidgetClasses = typeof widgetClasses

/** A widget that isn't in the table has the properties that all have. */
export function widgetClass(name: string | undefined): typeof RemElem {
  return name !== undefined && Object.hasOwn(widgetClasses, name)
    ? widgetClasses[name as keyof WidgetClasses]
    : RemElem
}
