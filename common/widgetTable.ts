// Widgets that are no more than a tag, class words and attributes, as data: the renderer builds them from their rows,
// and designs get their properties from the same rows.

/** How a property shows on the node. */
export type Shown =
  /** The attribute is there while the property is true. */
  | { readonly flag: string }
  /** The value ends the attribute's name. */
  | { readonly named: string; readonly values: readonly string[] }
  | { readonly attribute: string }

/** How a property comes from the page to the application side. */
export type Report =
  /** The user enters it, which only a widget that is open for input takes. */
  | 'input'
  /** It tells how the widget stands on the page: scrolled, opened, turned to another page. */
  | 'state'

/** What a renderer may tell of a widget. Whatever else it sends, anybody could have sent: it changes nothing. */
export type Reports<Names extends PropertyKey = string> = { readonly [Name in Names]?: Report }

export interface WidgetRow {
  readonly tag: string
  readonly words?: string
  readonly properties?: Readonly<Record<string, Shown>>
  readonly reports?: Reports
}

export type PropertiesOf<R> = R extends { readonly properties: infer P }
  ? {
      -readonly [N in keyof P]?: P[N] extends { readonly flag: string }
        ? boolean
        : P[N] extends { readonly values: readonly (infer V)[] }
          ? V
          : string
    }
  : unknown

export const mobileWidgets = {
  IonRow: {
    tag: 'ion-row',
    words: 'row',
    properties: {
      noWrap: { flag: 'nowrap' },
      alignItems: { named: 'align-items-', values: ['start', 'center', 'end', 'stretch'] },
    },
  },
  IonNote: { tag: 'ion-note', properties: { slot: { attribute: 'slot' } } },
} as const satisfies Readonly<Record<string, WidgetRow>>
