// Widgets that are no more than a tag, class words and attributes, as data: the renderer builds them from their rows,
// and designs get their properties from the same rows.

import type { ClickEvent, PageChange, PageEvent } from './events'
import { answers, does, given, told } from './widgetMembers'
import type { Call, Common, Given, Told } from './widgetMembers'

/** How a property shows on the node. */
export type Shown =
  /** The attribute is there while the property is true. */
  | { readonly flag: string }
  /** The value is the end of the attribute's name. */
  | { readonly named: string; readonly values: readonly string[] }
  | { readonly attribute: string }
  /** The class word is there while the property is true. */
  | { readonly word: string }
  /** The value is the end of the class word, or stands before `end`. Without a value it is the usual one. */
  | {
      readonly words: string
      readonly values: readonly (string | number)[]
      readonly end?: string
      readonly usual?: string
    }
  /** The class words for each value. Without a value they are the usual ones. A new node takes its tag from `tags`. */
  | {
      readonly each: Readonly<Record<string, string>>
      readonly usual?: string
      readonly tags?: Readonly<Record<string, string>>
    }
  /** The value is class words of the kit. */
  | { readonly any: 'words' }
  /** The node's tag for each value. */
  | { readonly tags: Readonly<Record<string, string>> }
  /** A width in twelfths of the row, as the end of the attribute's name. "fluid" takes what is left. */
  | { readonly columns: string }
  /** The widget's class in the renderer shows it. */
  | { readonly own: 'text' | 'number' | 'flag' }
  | { readonly own: readonly (string | number)[] }
  | Given
  | Common

/** How the application side takes a property that the page sends. */
export type Report =
  /** The user enters the value. Only a widget that is open for input takes it. */
  | 'input'
  /** The value tells how the widget stands on the page: scrolled, opened, turned to another page. */
  | 'state'

/**
 * The properties that a renderer may change. Anybody could have sent the others, so they are ignored. "rows" are those of
 * the list that the widget shows.
 */
export type Reports<Names extends PropertyKey = string> = { readonly [Name in Names]?: Report }

export interface WidgetRow {
  readonly tag: string
  /** Class words that every node of the widget has. */
  readonly words?: string
  /** Class words of nodes that match a selector when they are built: "nav > *". */
  readonly where?: Readonly<Record<string, string>>
  /** What screen readers call it, where the tag doesn't say it. */
  readonly role?: string
  /** It has all that fields have, such as a value that people enter. */
  readonly isField?: true
  /** The class of its pages. It shows one of them at a time, the one with the number `selectedPage`. */
  readonly pages?: string
  /** Files that its user chooses or draws arrive at its `onUpload`. */
  readonly takesFiles?: true
  /** It also tells what its user hasn't caused. So the app hears of it while the widget is hidden, too. */
  readonly tellsHidden?: true
  readonly properties?: Readonly<Record<string, Shown>>
  readonly reports?: Reports
  /** The property that shows the value of a linked column. */
  readonly shows?: string
  readonly events?: Readonly<Record<string, Told>>
  readonly methods?: Readonly<Record<string, Call>>
}

export type WidgetRows = Readonly<Record<string, WidgetRow>>

type ValueOf<S> = S extends Given<infer V> | Common<infer V>
  ? V
  : S extends { readonly flag: string } | { readonly word: string } | { readonly own: 'flag' }
    ? boolean
    : S extends { readonly own: 'number' }
      ? number
      : S extends { readonly own: readonly (infer V)[] }
        ? V
        : S extends { readonly values: readonly (infer V)[] }
          ? V
          : S extends { readonly each: infer Values }
            ? keyof Values
            : S extends { readonly tags: infer Tags }
              ? keyof Tags
              : S extends { readonly columns: string }
                ? Columns
                : string

export const COLUMNS = [
  'fluid',
  'auto',
  '1',
  '2',
  '3',
  '4',
  '5',
  '6',
  '7',
  '8',
  '9',
  '10',
  '11',
  '12',
] as const
type Columns = (typeof COLUMNS)[number] | 1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9 | 10 | 11 | 12

/** Null takes the property away again. */
export type PropertiesOf<R> = R extends { readonly properties: infer P }
  ? { -readonly [N in keyof P]?: ValueOf<P[N]> | null }
  : unknown

/** The theme's colours, by the names that widgets know them by. */
export const COLOURS = ['primary', 'secondary', 'danger', 'light', 'dark', 'bright', 'vibrant'] as const
export type Colour = (typeof COLOURS)[number]

const colour = { named: '', values: COLOURS } as const

const PLACES = ['start', 'center', 'end', 'stretch', 'baseline'] as const
const bar = {
  color: colour,
  noBorderBottom: { flag: 'no-border-bottom' },
  noBorderTop: { flag: 'no-border-top' },
} as const

const switched = { color: colour, label: { own: 'text' }, checked: { own: 'flag' } } as const

const onOrOff = {
  reports: { checked: 'input' },
  shows: 'checked',
  events: { onChange: told<PageEvent>() },
} as const

/** The value of a choice. */
const chosen = given<string | number | boolean>()

/** A widget that does more than its row says has a class, which is used in place of the row. */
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
    /** Places the content between its bars anew. It also follows them by itself. */
    methods: { positionContent: does() },
  },
  IonToolbar: { tag: 'ion-toolbar', words: 'toolbar', properties: bar },
  IonNavBar: {
    tag: 'ion-navbar',
    words: 'toolbar show-navbar',
    properties: {
      ...bar,
      backButton: { own: 'flag' },
      /**
       * A text that begins with "<" has an arrow before it, one with "x" a cross: "x Chiudi". Android shows the icon
       * alone.
       */
      backButtonText: { own: 'text' },
      menuButton: { own: 'flag' },
    },
    events: {
      /** Told for each step back from the page, whichever button takes it. The page then doesn't go back by itself. */
      onBackButton: told<PageEvent>(),
      /** Told when the menu's button is tapped. By itself it only opens a menu of the same screen, and only without a handler. */
      onMenuButton: told<ClickEvent>(),
    },
  },
  IonTitle: { tag: 'ion-title' },
  IonButtons: {
    tag: 'ion-buttons',
    words: 'show-page',
    properties: { position: { named: '', values: ['start', 'end'] } },
  },

  IonSpinner: {
    tag: 'ion-spinner',
    properties: {
      type: { own: ['ios', 'ios-small', 'bubbles', 'circles', 'crescent', 'dots'] },
      color: { own: COLOURS },
      paused: { word: 'spinner-paused' },
      /** Milliseconds of one round. */
      duration: { own: 'number' },
    },
  },

  // --- Buttons ---
  IonButton: {
    tag: 'button',
    properties: {
      label: { own: 'text' },
      icon: { own: 'text' },
      iconPosition: { own: ['left', 'right', 'only'] },
      color: { own: COLOURS },
      size: { own: ['small', 'medium', 'large'] },
      outline: { own: 'flag' },
      clear: { own: 'flag' },
      round: { own: 'flag' },
      /** The button is as wide as its surroundings. "block" leaves a margin, "full" leaves none. */
      block: { own: 'flag' },
      full: { own: 'flag' },
      /** The button floats over the content, at this edge. */
      fab: { own: ['top', 'bottom'] },
      fabAlignment: { own: ['left', 'right'] },
      /** The key that presses the button, for example "ENTER" or "CTRL-S". */
      cmdKey: { own: 'text' },
      /** Id of the element that gets the focus with a tap. */
      for: { own: 'text' },
    },
  },

  // --- Switches ---
  IonCheckbox: {
    tag: 'ion-checkbox',
    properties: {
      ...switched,
      /** The checkbox shows that it has no value yet. */
      indeterminate: { own: 'flag' },
    },
    ...onOrOff,
  },
  IonToggle: { tag: 'ion-toggle', properties: switched, ...onOrOff },
  /** Of the radio buttons in one list with `radioGroup`, one is chosen. The list gets its value. */
  IonRadio: { tag: 'ion-radio', properties: { ...switched, value: chosen }, ...onOrOff },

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
      /** "polite": screen readers say the text whenever it changes. */
      live: { attribute: 'aria-live' },
    },
  },

  IonBadge: { tag: 'ion-badge', properties: { color: { words: 'badge-', values: COLOURS } } },
  IonChip: { tag: 'ion-chip', properties: { color: colour } },

  // --- Lists ---
  IonList: {
    tag: 'ion-list',
    properties: {
      noLines: { flag: 'no-lines' },
      inset: { flag: 'inset' },
      /** Its radio buttons exclude each other, and the list has the value of the chosen one. */
      radioGroup: { flag: 'radio-group' },
      itemGroup: { own: 'flag' },
      /** Rows come and go while people read it. A tap that was meant for the row before does nothing. */
      renews: { flag: 'renews' },
      /** The user can pull the list down to load it anew. */
      refresher: { own: 'flag' },
      pullText: { own: 'text' },
      refreshText: { own: 'text' },
      /** For a radio group: the value of the chosen button. */
      value: chosen,
    },
    reports: { value: 'input', errorText: 'input' },
    shows: 'value',
    events: {
      onChange: told<PageEvent>(),
      /** The user has pulled the list down. The list shows that it is loading until `refreshCompleted`. */
      onRefresh: told<object>(),
    },
    methods: { refreshCompleted: does() },
  },
  IonItem: {
    tag: 'ion-item',
    properties: {
      type: {
        tags: {
          default: 'ion-item',
          button: 'button',
          header: 'ion-list-header',
          divider: 'ion-item-divider',
        },
      },
      color: colour,
      /** Whether an arrow shows that the item leads somewhere. Only iPhones show it. */
      detail: { named: 'detail-', values: ['none', 'push'] },
      wrapText: { flag: 'text-wrap' },
      /** Stays at the top while the rows below it pass. */
      sticky: { word: 'item-sticky' },
    },
  },

  /** Holds the place of a text or a picture that is still to come. */
  IonSkeleton: { tag: 'ion-skeleton' },

  // --- The side menu ---
  IonMenu: {
    tag: 'ion-menu',
    properties: {
      /** The menu slides over the page, or pushes it aside. */
      type: { own: ['overlay', 'reveal'] },
    },
    /** The user can also open and close the menu. */
    reports: { visible: 'state' },
    events: { onVisibilityChange: told<PageEvent>() },
  },
  IonSplitPane: {
    tag: 'ion-split-pane',
    properties: {
      sidePaneMaxWidth: { own: 'number' },
      /** From this width on the menu stands beside the page. In pixels, or by name. */
      when: given<'xs' | 'sm' | 'md' | 'lg' | 'xl' | 'never' | number>(),
    },
    reports: { exposed: 'state' },
    events: { onChange: told<PageEvent>() },
    /** Whether the menu stands beside the page now. */
    methods: { isExposed: answers<boolean>() },
  },

  // --- Pictures ---
  IonIcon: {
    tag: 'ion-icon',
    properties: {
      icon: { own: 'text' },
      /** False shows the icon's outline. */
      active: { own: 'flag' },
      color: colour,
    },
  },
  IonAvatar: { tag: 'ion-avatar', properties: { src: { own: 'text' } }, shows: 'src' },
  IonThumbnail: { tag: 'ion-thumbnail', properties: { src: { own: 'text' } }, shows: 'src' },

  // --- Cards ---
  IonCard: { tag: 'ion-card' },
  IonCardSection: {
    tag: 'ion-card-content',
    properties: {
      type: { tags: { content: 'ion-card-content', header: 'ion-card-header', title: 'ion-card-title' } },
    },
  },

  // --- Grids ---
  IonGrid: {
    tag: 'ion-grid',
    words: 'grid',
    properties: {
      fixed: { flag: 'fixed' },
      noPadding: { flag: 'no-padding' },
      /** Lets the user go from cell to cell with keys. A number leaves out so many rows at the top. */
      navigation: given<boolean | number>(),
    },
    events: {
      /** The ids of the two cells, and the direction from one to the other. */
      onNavigation: told<{
        from: string
        to: string
        dir: 'next' | 'prev' | 'down' | 'up' | 'edit' | 'abort'
      }>(),
    },
  },
  IonRow: {
    tag: 'ion-row',
    words: 'row',
    properties: {
      noWrap: { flag: 'nowrap' },
      wrapReverse: { flag: 'wrap-reverse' },
      verticalAlign: { named: '', values: ['top', 'center', 'bottom'] },
      alignItems: { named: 'align-items-', values: PLACES },
      justifyContent: { named: 'justify-content-', values: ['start', 'center', 'end', 'around', 'between'] },
    },
  },
  IonCol: {
    tag: 'ion-col',
    words: 'col',
    properties: {
      alignSelf: { named: 'align-self-', values: PLACES },
      xs: { columns: 'col' },
      sm: { columns: 'col-sm' },
      md: { columns: 'col-md' },
      lg: { columns: 'col-lg' },
      xl: { columns: 'col-xl' },
      offsetXs: { columns: 'offset' },
      offsetSm: { columns: 'offset-sm' },
      offsetMd: { columns: 'offset-md' },
      offsetLg: { columns: 'offset-lg' },
      offsetXl: { columns: 'offset-xl' },
    },
  },
} as const satisfies WidgetRows

/** The app begins with none of these widgets. They are loaded with the first screen that has one. */
export const rareWidgets = {
  /** Options that appear behind an item when the user swipes it. */
  IonSwipe: {
    tag: 'ion-item-options',
    properties: {
      /**
       * Entries of a value list, or records with `icon`, `label`, `code` and `style`. A full swipe chooses the one with
       * the style "default".
       */
      commands: given<readonly object[] | string>(),
      side: { own: ['left', 'right'] },
      /** A choice closes the item. */
      autoClose: { own: 'flag' },
      /** A long press on the item offers the options too. */
      longPress: { own: 'flag' },
      iconPosition: { own: ['left', 'top', 'only'] },
    },
    /** The code of the chosen option. */
    events: { onSwipeSelected: told<unknown>() },
    methods: { show: does<[isOpen: boolean]>() },
  },
  IonTabs: {
    tag: 'ion-tabs',
    pages: 'IonTab',
    properties: {
      color: colour,
      placement: { own: ['top', 'bottom'] },
      layout: { own: ['icon-top', 'icon-bottom', 'icon-left', 'icon-right', 'icon-hide', 'title-hide'] },
      /** From 0. */
      selectedPage: { own: 'number' },
    },
    reports: { selectedPage: 'state' },
    events: { onChangePage: told<PageChange>() },
  },
  IonTab: {
    tag: 'ion-tab',
    properties: {
      icon: { own: 'text' },
      badge: { own: 'text' },
      badgecolor: { own: COLOURS },
    },
  },
  /** One of its buttons is chosen. */
  IonSegment: {
    tag: 'ion-segment',
    properties: {
      color: colour,
      /** The value of the chosen button. */
      value: chosen,
    },
    reports: { value: 'input' },
    shows: 'value',
    events: { onChange: told() },
  },
  IonSegmentButton: {
    tag: 'button',
    properties: {
      value: chosen,
      label: { own: 'text' },
      icon: { own: 'text' },
      /** The key that chooses it. */
      cmdKey: { own: 'text' },
    },
  },
  IonRange: {
    tag: 'ion-range',
    properties: {
      color: colour,
      min: { own: 'number' },
      max: { own: 'number' },
      step: { own: 'number' },
      /** The range marks every step. */
      snap: { own: 'flag' },
      /** Shows the value above the knob while it is pulled. */
      pin: { word: 'range-has-pin' },
      /** The range has two knobs, for the ends of a span. */
      dualKnobs: { own: 'flag' },
      leftLabel: { own: 'text' },
      rightLabel: { own: 'text' },
      leftIcon: { own: 'text' },
      rightIcon: { own: 'text' },
      /** With `dualKnobs` it holds both ends. */
      value: given<number | { lower: number; upper: number }>(),
    },
    reports: { value: 'input' },
    shows: 'value',
    events: {
      /** Told while the user pulls the knob. */
      onInput: told<PageEvent>(),
      onChange: told<PageEvent>(),
    },
  },
} as const satisfies WidgetRows
