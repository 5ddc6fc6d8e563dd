// Functions for writing designs. Each makes an element of its widget; the keys of `children` are the names of the
// elements inside. A part that many screens share is an ordinary function that gives such an element. `class Home
// extends screenOf('Home', {…})` has a member for each element, with the widget's properties and a member for each
// child.

import type { AnimationDefinition } from '../../common/animations'
import type { ElementDescription, StyleRecord, TranslatableEntry } from './description'
import { placeOfDesign } from './designPlaces'
import type { OperationNames, PropertyNames, ReservedName } from './internalProperties'
import type { Timer } from './timer'
import { View } from './view'
import type { ViewClass } from './view'
import type { WidgetClasses } from './widgets'

type WidgetName = keyof WidgetClasses
type Widget<Name extends WidgetName> = InstanceType<WidgetClasses[Name]>

// --- What a design may say ---

/** What a design may say of a widget. */
export type Properties<W> = { readonly [P in PropertyNames<W>]?: W[P] } & {
  /** A text in the app's first language, which translations replace. */
  readonly [P in PropertyNames<W> & string as `&${P}`]?: TranslatableEntry
} & {
  readonly style?: Readonly<StyleRecord>
  readonly animations?: readonly AnimationDefinition[]
  /** The element's own text, in the app's first language. */
  readonly text?: string
}

declare const node: unique symbol

/** The design of one element. `Node` is the type of the element that the screen gets. */
export interface Design<Node = unknown> extends ElementDescription {
  readonly [node]?: Node
}

/** What the compiler shows in place of a design whose name the holder needs itself. */
interface Mistake<Text extends string> {
  readonly mistake: Text
}

/** Designs by their names. */
export type Designs<Holder = Widget<'Container'>> = { readonly [name: string]: Design } & {
  readonly [
    Name in OperationNames<Holder> | ReservedName
  ]?: Mistake<`No element here can have the name "${Name & string}"`>
}

// --- What a screen gets from it ---

/** What becomes of the design that a function gives. */
export type ElementOf<Make> = Make extends (...parameters: never[]) => Design<infer Element> ? Element : never

type NodesOf<C> = { readonly [Name in keyof C]: C[Name] extends Design<infer Node> ? Node : never }

/** A child hides the property that has its name: `row.title` is the element called "title". */
type WithChildren<W, C> = [keyof C & keyof W] extends [never] ? W & NodesOf<C> : Hiding<W, C>

type Hiding<W, C> = Omit<W, keyof C | 'clone'> & NodesOf<C> & { clone(): Hiding<W, C> }

export interface DesignFunction<W> {
  <const C extends Designs<W> = {}>(
    design?: Properties<W> & { readonly children?: C },
  ): Design<WithChildren<W, C>>
}

interface AnyDesign {
  readonly text?: string
  readonly children?: Readonly<Record<string, Design>>
}

/** The design function of a widget that the runtime knows by its name. */
export function designOf<Name extends WidgetName>(widget: Name): DesignFunction<Widget<Name>> {
  return designWith({ class: widget })
}

/** `widget`: what all designs of the widget say. */
export function designWith<W>(widget: ElementDescription): DesignFunction<W> {
  return ({ text, children, ...properties }: AnyDesign = {}) => ({
    ...widget,
    ...properties,
    ...placeOfDesign(),
    ...(text !== undefined && { '&innerText': { t: text } }),
    ...(children && { children: named(children) }),
  })
}

function named(designs: Readonly<Record<string, Design>>): ElementDescription[] {
  return Object.entries(designs).map(([name, design]) => ({ name, ...design }))
}

// --- The elements ---

export const box = designOf('Container')
export const pages = designOf('AltContainer')
export const button = designOf('Button')
export const input = designOf('Input')
export const image = designOf('Image')
export const link = designOf('Link')
export const span = designOf('Span')
export const meter = designOf('Meter')
export const frame = designOf('Iframe')
/** A picture from the page's picture sheets. */
export const symbol = designOf('SVG')
export const slider = designOf('Swiper')
export const map = designOf('Gmap')
export const cardInput = designOf('StripeInput')
export const cardHandler = designOf('StripeHandler')
export const payButton = designOf('StripeButton')
export type InputProperties = Properties<Widget<'Input'>>

/** Runs `onTick` again and again while `enabled` is true. */
export function timer(design: { readonly interval: number; readonly enabled?: boolean }): Design<Timer> {
  return { class: 'Timer', ...design }
}

/** Another screen inside this one; `changes` are merged into that screen's own design. */
export function subview<V extends View>(
  screen: ViewClass<V>,
  { visible = true, changes = {} }: { visible?: boolean; changes?: Readonly<Record<string, Design>> } = {},
): Design<V> {
  const child = { type: 'view', elements: named(changes) } as const
  return { class: screen.designs.at(-1)?.name ?? '', visible, child }
}

// --- Screens ---

type DesignedScreen<Name extends string, C, Base extends ViewClass> = Omit<Base, 'prototype' | 'designName'> &
  (new (...parameters: ConstructorParameters<Base>) => InstanceType<Base> & NodesOf<C>) & {
    /** Only for the compiler. */
    readonly designName?: Name
  }

/**
 * Makes the base class of a screen. `name`: its name in the class registry. `base`: a page template, into which the
 * elements are merged by their names.
 */
export function screenOf<
  Name extends string,
  const C extends Designs<View>,
  Base extends ViewClass = typeof View,
>(name: Name, elements: C, base?: Base): DesignedScreen<Name, C, Base> {
  const parent: ViewClass = base ?? View
  class Designed extends parent {
    static override designs = [...parent.designs, { name, elements: named(elements) }]
  }
  // The members for the elements are set when the screen is built.
  return Designed as unknown as DesignedScreen<Name, C, Base>
}
