// Writes designs: each function makes an element of its widget, and the names of the children are keys.

import type { ElementDescription, StyleRecord, TranslatableEntry } from './description'
import type { RuntimeProperty } from './internalProperties'
import { View } from './view'
import type { ViewClass } from './view'
import type { WidgetClasses } from './widgets'

type WidgetName = keyof WidgetClasses
type Widget<Name extends WidgetName> = InstanceType<WidgetClasses[Name]>

type PropertyNames<W> = {
  [P in keyof W]-?: P extends `on${string}` | RuntimeProperty | 'style'
    ? never
    : NonNullable<W[P]> extends (...parameters: never[]) => unknown
      ? never
      : P
}[keyof W]

type Translatable<Names> = { readonly [P in Names & string as `&${P}`]?: TranslatableEntry }

/** What a design may say of a widget. */
export type Properties<Name extends WidgetName> = {
  readonly [P in PropertyNames<Widget<Name>>]?: Widget<Name>[P]
} & Translatable<PropertyNames<Widget<Name>>> & {
    readonly style?: Readonly<StyleRecord>
    /** The element's own text, in the app's first language. */
    readonly text?: string
  }

declare const made: unique symbol
export interface Made<Node = unknown> extends ElementDescription {
  readonly [made]?: Node
}
export type Children = Readonly<Record<string, Made>>
type NodesOf<C> = { readonly [Name in keyof C]: C[Name] extends Made<infer Node> ? Node : never }

function maker<Name extends WidgetName>(widget: Name) {
  return <const C extends Children = {}>(
    design: Properties<Name> & { readonly children?: C } = {},
  ): Made<Widget<Name> & NodesOf<C>> => {
    const { text, children, ...others } = design as { text?: string; children?: Children }
    const description: Record<string, unknown> = { class: widget, ...others }
    if (text !== undefined) description['&innerText'] = { t: text }
    if (children) description['children'] = named(children)
    return description
  }
}

export const box = maker('Container')
export const button = maker('Button')
export const input = maker('Input')
export const row = maker('IonRow')
export const note = maker('IonNote')

function named(children: Children): ElementDescription[] {
  return Object.entries(children).map(([name, child]) => ({ name, ...child }))
}

type DesignedScreen<C, Base extends ViewClass> = Omit<Base, 'prototype'> &
  (new (...parameters: ConstructorParameters<Base>) => InstanceType<Base> & NodesOf<C>)

export function screenOf<C extends Children, Base extends ViewClass = typeof View>(
  name: string,
  elements: C,
  base?: Base,
): DesignedScreen<C, Base> {
  const parent: ViewClass = base ?? View
  class Designed extends parent {
    static override designs = [...parent.designs, { name, elements: named(elements) }]
  }
  return Designed as unknown as DesignedScreen<C, Base>
}
