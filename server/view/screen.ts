// Screens typed by their design: `class Home extends screen(design)` has a member for each element of the design, with
// the properties of its widget and a member for each of its children.

import type { RequirementList } from '../../common/screens'
import type { ElementDescription, StyleRecord, SubviewDescription, TranslatableEntry } from './description'
import type { RuntimeProperty } from './internalProperties'
import type { RemElem } from './remElem'
import type { Timer } from './timer'
import { View } from './view'
import type { ViewClass } from './view'
import type { WidgetClasses } from './widgets'

type WidgetName = keyof WidgetClasses
type Widget<Name extends WidgetName> = InstanceType<WidgetClasses[Name]>

// --- What a design may say. Aliases and not interfaces, which have no place for unknown names --

/** The properties of a widget that aren't operations, handlers or the runtime's own. */
type PropertyNames<W> = {
  [P in keyof W]-?: P extends `on${string}` | RuntimeProperty | 'style'
    ? never
    : NonNullable<W[P]> extends (...parameters: never[]) => unknown
      ? never
      : P
}[keyof W]

type Translatable<Names> = { readonly [P in Names & string as `&${P}`]?: TranslatableEntry }

type CommonDesign = {
  readonly id?: string
  readonly oid?: string
  readonly _xc?: boolean
  readonly name: string
  readonly style?: Readonly<StyleRecord>
}

type WidgetDesign = {
  [Name in WidgetName]: CommonDesign & {
    readonly class: Name
    readonly children?: readonly ElementDesign[]
  } & { readonly [P in PropertyNames<Widget<Name>>]?: Widget<Name>[P] } & Translatable<
      PropertyNames<Widget<Name>>
    >
}[WidgetName]

type TimerDesign = {
  readonly id?: string
  readonly name: string
  readonly class: 'Timer'
  /** In milliseconds. */
  readonly interval: number
  readonly enabled?: boolean
}

/** A screen inside another; `child` comes from `subview<TheScreen>()`. */
type SubviewDesign = {
  readonly id?: string
  readonly name: string
  /** The screen's name in the class registry. */
  readonly class: string
  readonly visible?: boolean
  readonly child: TypedSubview<View>
}

export type ElementDesign = WidgetDesign | TimerDesign | SubviewDesign

export type ScreenDesign = {
  readonly id?: string
  /** The name under which the screen is in the class registry. */
  readonly name: string
  readonly req?: RequirementList
  readonly elements: readonly ElementDesign[]
}

// --- What a screen gets from it ---

type NodeOf<D> = D extends { readonly child: TypedSubview<infer V> }
  ? V
  : D extends { readonly class: 'Timer' }
    ? Timer
    : D extends { readonly class: infer Name extends WidgetName }
      ? Widget<Name> & ChildrenOf<D>
      : RemElem

type ChildrenOf<D> = D extends { readonly children: readonly (infer Child)[] } ? NodesOf<Child> : unknown

type NodesOf<D> = { readonly [Child in D as NameOf<Child>]: NodeOf<Child> }

type NameOf<D> = D extends { readonly name: infer Name extends string } ? Name : never

type Screen<D extends ScreenDesign, Base extends ViewClass> = Omit<Base, 'prototype'> &
  (new (...parameters: ConstructorParameters<Base>) => InstanceType<Base> & NodesOf<D['elements'][number]>)

/** The base class of the screen with that design; with `base`, the design is merged into that of a page template. */
export function screen<const D extends ScreenDesign, Base extends ViewClass = typeof View>(
  design: D,
  base?: Base,
): Screen<D, Base> {
  const parent: ViewClass = base ?? View
  class DesignedScreen extends parent {
    static override designs = [...parent.designs, design]
  }
  return DesignedScreen as unknown as Screen<D, Base>
}

// --- Nested screens ---

declare const screenType: unique symbol

interface TypedSubview<V extends View> extends SubviewDescription {
  readonly [screenType]?: V
}

/** In a design, says which screen stands there; `changes` are merged into that screen's own design. */
export function subview<V extends View>(changes: readonly ElementDescription[] = []): TypedSubview<V> {
  return { type: 'view', elements: changes }
}
