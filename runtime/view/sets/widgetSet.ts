// The application side of a set of widgets, made from its table. A screen imports the set that it uses, so both are
// loaded together, and nobody else pays for it.

import type { WidgetRows } from '../../../common/widgetTable'
import { widgetOfSet } from '../description'
import { designWith } from '../design'
import type { DesignFunction } from '../design'
import { fromRows } from '../widgets/fromRows'
import type { WidgetOf } from '../widgets/fromRows'

/** "BSButton" of the set "BS" is written `button`. */
type DesignsOf<Rows, Prefix extends string> = {
  readonly [
    N in keyof Rows as N extends `${Prefix}${infer Name}` ? Uncapitalize<Name> : never
  ]: DesignFunction<WidgetOf<Rows[N]>>
}

/** Gives the functions with which designs name the widgets of the set. */
export function widgetSet<const Rows extends WidgetRows, Prefix extends string = ''>(
  rows: Rows,
  prefix: Prefix = '' as Prefix,
): DesignsOf<Rows, Prefix> {
  const designs = Object.entries(fromRows<WidgetRows>(rows)).map(([widget, widgetClass]) => {
    const name = widget.slice(prefix.length)
    return [
      name.charAt(0).toLowerCase() + name.slice(1),
      designWith({ class: widget, [widgetOfSet]: widgetClass }),
    ]
  })
  return Object.fromEntries(designs) as DesignsOf<Rows, Prefix>
}
