// Widgets that are no more than a tag, class words and attributes, as data: the renderer builds them from their rows,
// and designs get their properties from the same rows.

/** How a property shows on the node. */
export type Shown =
  /** The attribute is there while the property is true. */
  | { readonly flag: string }
  /** The value ends the attribute's name. */
  | { readonly named: string; readonly values: readonly string[] }
  | { readonly attribute: string }

export interface WidgetRow {
  readonly tag: string
  readonly words?: string
  readonly properties?: Readonly<Record<string, Shown>>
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
