// Widgets that are no more than a tag, class words and attributes, as data: the renderer builds them from their rows,
// and designs get their properties from the same rows.

/** How a property shows on the node. */
export type Shown =
  /** The attribute is there while the property is true. */
  | { readonly flag: string }
  /** The value ends the attribute's name. */
  | { readonly named: string; readonly values: readonly string[] }
  | { readonly attribute: string }
  /** The class word is there while the property is true. */
  | { readonly word: string }
  /** The value ends the class word. */
  | { readonly words: string; readonly values: readonly string[] }
  /** The node's tag for each value. */
  | { readonly tags: Readonly<Record<string, string>> }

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
  /** Class words that every node of the widget has. */
  readonly words?: string
  readonly properties?: Readonly<Record<string, Shown>>
  readonly reports?: Reports
}

export type WidgetRows = Readonly<Record<string, WidgetRow>>

type ValueOf<S> = S extends { readonly flag: string } | { readonly word: string }
  ? boolean
  : S extends { readonly values: readonly (infer V)[] }
    ? V
    : S extends { readonly tags: infer Tags }
      ? keyof Tags
      : string

/** Null takes the property back. */
export type PropertiesOf<R> = R extends { readonly properties: infer P }
  ? { -readonly [N in keyof P]?: ValueOf<P[N]> | null }
  : unknown

/** The theme's colours, by the names that widgets know them by. */
export const COLOURS = ['primary', 'secondary', 'danger', 'light', 'dark', 'bright', 'vibrant'] as const
export type Colour = (typeof COLOURS)[number]

const colour = { named: '', values: COLOURS } as const

/** A widget that does more has a class too, which takes the place of the one made from the row. */
export const mobileWidgets = {
  // --- Pages ---
  IonPage: { tag: 'ion-page', words: 'show-page' },
  IonHeader: { tag: 'ion-header' },
  IonFooter: { tag: 'ion-footer' },
  IonContent: {
    tag: 'ion-content',
    properties: {
      outer: { word: 'outer-content' },
      padding: { named: '', values: ['padding', 'padding-horizontal', 'padding-vertical'] },
      noBounce: { flag: 'no-bounce' },
    },
  },
  IonToolbar: {
    tag: 'ion-toolbar',
    words: 'toolbar',
    properties: {
      color: colour,
      noBorderBottom: { flag: 'no-border-bottom' },
      noBorderTop: { flag: 'no-border-top' },
    },
  },
  IonTitle: { tag: 'ion-title' },
  IonButtons: {
    tag: 'ion-buttons',
    words: 'show-page',
    properties: { position: { named: '', values: ['start', 'end'] } },
  },

  // --- Texts ---
  IonLabel: { tag: 'ion-label', properties: { color: colour } },
  IonNote: { tag: 'ion-note' },
  IonText: {
    tag: 'p',
    properties: {
      type: { tags: { h1: 'h1', h2: 'h2', h3: 'h3', h4: 'h4', h5: 'h5', h6: 'h6', p: 'p', span: 'span' } },
      textColor: { words: 'text-', values: COLOURS },
      backColor: { words: 'back-', values: COLOURS },
      alignment: { words: 'text-', values: ['left', 'center', 'right'] },
    },
  },

  // --- Grids ---
  IonRow: {
    tag: 'ion-row',
    words: 'row',
    properties: {
      noWrap: { flag: 'nowrap' },
      alignItems: { named: 'align-items-', values: ['start', 'center', 'end', 'stretch', 'baseline'] },
    },
  },
} as const satisfies WidgetRows
