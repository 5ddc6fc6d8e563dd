// The widgets of the Material set.

import { does, given, told } from '../widgetMembers'
import type { WidgetRows } from '../widgetTable'

const LIVELY = [
  'red',
  'pink',
  'purple',
  'deep-purple',
  'indigo',
  'blue',
  'light-blue',
  'cyan',
  'teal',
  'green',
  'light-green',
  'lime',
  'yellow',
  'amber',
  'orange',
  'deep-orange',
] as const
const HUES = [...LIVELY, 'brown', 'grey', 'blue-grey'] as const
const SHADES = [50, 100, 200, 300, 400, 500, 600, 700, 800, 900] as const
const ACCENTS = ['A100', 'A200', 'A400', 'A700'] as const
/** White and black, and those of the app's own look. */
const OTHERS = [
  'white',
  'black',
  'primary',
  'primary-dark',
  'primary-contrast',
  'accent',
  'accent-contrast',
] as const

type Hue = (typeof HUES)[number]
type MaterialColour =
  | Hue
  | `${Hue}-${(typeof SHADES)[number]}`
  | `${(typeof LIVELY)[number]}-${(typeof ACCENTS)[number]}`
  | (typeof OTHERS)[number]

const COLOURS: readonly MaterialColour[] = [
  ...OTHERS,
  ...HUES.flatMap((hue) => [hue, ...SHADES.map((shade) => `${hue}-${shade}` as const)]),
  ...LIVELY.flatMap((hue) => ACCENTS.map((accent) => `${hue}-${accent}` as const)),
]

/** What every widget of the set understands. */
const common = {
  shadow: { words: 'mdl-shadow--', values: [2, 3, 4, 6, 8, 16], end: 'dp' },
  /** A wave spreads from where it is pressed. */
  ripple: { word: 'mdl-js-ripple-effect' },
  backColor: { words: 'mdl-color--', values: COLOURS },
  textColor: { words: 'mdl-color-text--', values: COLOURS },
  /** The windows in which it is shown. */
  screenSize: {
    each: { large: 'mdl-layout--large-screen-only', small: 'mdl-layout--small-screen-only', every: '' },
  },
} as const

const TWELFTHS = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12] as const
const cell = (end: string) => ({ words: 'mdl-cell--', values: TWELFTHS, end }) as const
const icon = { own: 'text' } as const

export const materialWidgets = {
  // --- The frame of a page ---
  /** With a drawer it has a button that opens it. */
  MDLayout: {
    tag: 'div',
    words: 'mdl-layout',
    properties: {
      ...common,
      fixedHeader: { word: 'mdl-layout--fixed-header' },
      /** In wide windows the drawer stands beside the page. */
      fixedDrawer: { word: 'mdl-layout--fixed-drawer' },
      /** The tabs share the whole width. */
      fixedTabs: { word: 'mdl-layout--fixed-tabs' },
    },
  },
  MDHeader: {
    tag: 'header',
    words: 'mdl-layout__header',
    properties: {
      ...common,
      /** It leaves with the page when that is scrolled, also in a layout with a fixed header. */
      scroll: { word: 'mdl-layout__header--scroll' },
      waterfall: { word: 'mdl-layout__header--waterfall' },
      trasparent: { word: 'mdl-layout__header--transparent' },
      seamed: { word: 'mdl-layout__header--seamed' },
      /** Keeps a place for an icon before the title. */
      menuIcon: { word: 'mdl-layout__header--icon' },
    },
  },
  /** A bar of tabs holds links. Each of them shows the section of its number. */
  MDHeaderRow: {
    tag: 'div',
    words: 'mdl-layout__header-row',
    properties: { ...common, tabBar: { word: 'mdl-layout__tab-bar' } },
  },
  MDNavigation: { tag: 'nav', words: 'mdl-navigation', properties: common },
  MDDrawer: {
    tag: 'div',
    words: 'mdl-layout__drawer',
    properties: common,
    methods: { show: does<[isShown: boolean]>() },
  },
  MDContent: {
    tag: 'div',
    words: 'page-content',
    reports: { default: 'state' },
    properties: {
      ...common,
      type: {
        each: { main: 'mdl-layout__content', section: 'mdl-layout__tab-panel', grid: 'mdl-grid' },
        tags: { main: 'main', section: 'section' },
      },
      nospacing: { word: 'mdl-grid--no-spacing' },
      /** The section that is shown. */
      default: { word: 'is-active' },
    },
  },
  MDCell: {
    tag: 'div',
    words: 'mdl-cell',
    properties: {
      ...common,
      cols: cell('-col'),
      desktopCols: cell('-col-desktop'),
      tabletCols: cell('-col-tablet'),
      phoneCols: cell('-col-phone'),
      hideDesktop: { word: 'mdl-cell--hide-desktop' },
      hideTablet: { word: 'mdl-cell--hide-tablet' },
      hidePhone: { word: 'mdl-cell--hide-phone' },
      verticalAlign: { words: 'mdl-cell--', values: ['stretch', 'top', 'middle', 'bottom'] },
    },
  },
  MDFooter: {
    tag: 'footer',
    words: 'mdl-mini-footer',
    properties: {
      ...common,
      type: { words: 'mdl-', values: ['mini', 'mega'], end: '-footer', usual: 'mini' },
    },
  },
  MDFooterSection: {
    tag: 'div',
    words: 'mdl-footer__section',
    properties: {
      ...common,
      type: { words: 'mdl-footer__', values: ['left', 'right', 'top', 'middle', 'bottom'], end: '-section' },
    },
  },
  MDFooterLinkList: { tag: 'ul', words: 'mdl-footer__link-list', properties: common },
  MDFooterLink: { tag: 'button', properties: { href: { own: 'text' } } },
  MDFooterButton: {
    tag: 'button',
    words: 'mdl-button mdl-button--icon mdl-footer__social-btn',
    properties: { ...common, icon },
  },

  // --- Buttons, cards and dialogs ---
  MDButton: {
    tag: 'button',
    words: 'mdl-button',
    properties: {
      ...common,
      btnType: {
        each: {
          fab: 'mdl-button--fab',
          'mini-fab': 'mdl-button--fab mdl-button--mini-fab',
          icon: 'mdl-button--icon',
          raised: 'mdl-button--raised',
        },
      },
      color: { words: 'mdl-color--', values: COLOURS },
      icon,
      cmdKey: { own: 'text' },
    },
  },
  MDCard: { tag: 'div', words: 'mdl-card', properties: common },
  MDCardSection: {
    tag: 'div',
    properties: {
      ...common,
      secType: { words: 'mdl-card__', values: ['title', 'media', 'supporting-text', 'actions', 'menu'] },
      border: { word: 'mdl-card--border' },
      expand: { word: 'mdl-card--expand' },
    },
  },
  MDDialog: { tag: 'div', words: 'mdl-dialog', reports: { visible: 'state' }, properties: common },
  MDDialogTitle: { tag: 'div', words: 'mdl-dialog__title', properties: common },
  MDDialogContent: { tag: 'div', words: 'mdl-dialog__content', properties: common },
  MDDialogActions: {
    tag: 'div',
    words: 'mdl-dialog__actions',
    properties: { ...common, fullWidth: { word: 'mdl-dialog__actions--full-width' } },
  },

  // --- Fields ---
  MDInput: {
    tag: 'input',
    isField: true,
    properties: {
      ...common,
      label: { own: 'text' },
      /** The label stands in the empty field and moves up. */
      floatingLabel: { own: 'flag' },
      /** Only this icon is shown until it is pressed. */
      expandIcon: { own: 'text' },
      fullWidth: { own: 'flag' },
      cmdKey: { own: 'text' },
    },
  },
  MDToggle: {
    tag: 'input',
    reports: { checked: 'input', errorText: 'input' },
    shows: 'checked',
    properties: {
      ...common,
      type: { own: ['checkbox', 'radio', 'icon-toggle', 'switch'] },
      /** An icon toggle shows the icon of this name. */
      label: { own: 'text' },
      /** Of the radio buttons of a group only one is on. */
      group: { own: 'text' },
      checked: { own: 'flag' },
    },
    events: { onChange: told<object>() },
  },
  MDSlider: { tag: 'input', isField: true, properties: common },

  // --- Lists and menus ---
  MDList: { tag: 'ul', words: 'mdl-list', properties: common },
  MDListItem: {
    tag: 'li',
    words: 'mdl-list__item',
    properties: { ...common, rows: { words: 'mdl-list__item--', values: [2, 3], end: '-line' } },
  },
  MDListContent: {
    tag: 'span',
    words: 'mdl-list__item-primary-content',
    properties: {
      ...common,
      type: {
        each: {
          primary: 'mdl-list__item-primary-content',
          secondary: 'mdl-list__item-secondary-content',
          info: 'mdl-list__item-secondary-info',
          text: 'mdl-list__item-text-body',
        },
        usual: 'mdl-list__item-primary-content',
      },
    },
  },
  MDListAction: {
    tag: 'button',
    words: 'mdl-button mdl-button--icon mdl-list__item-secondary-action',
    properties: { ...common, icon },
  },
  MDListIcon: {
    tag: 'span',
    words: 'mdl-list__item-icon',
    properties: {
      ...common,
      type: { words: 'mdl-list__item-', values: ['icon', 'avatar'], usual: 'icon' },
      icon,
    },
  },
  /** What stands before it opens it. */
  MDMenu: {
    tag: 'div',
    words: 'mdl-menu',
    properties: {
      ...common,
      position: {
        words: 'mdl-menu--',
        values: ['bottom-left', 'bottom-right', 'top-left', 'top-right', 'unaligned'],
      },
    },
    methods: { show: does(), hide: does() },
  },
  MDMenuItem: {
    tag: 'button',
    words: 'mdl-menu__item',
    role: 'menuitem',
    properties: { ...common, disabled: { flag: 'disabled' } },
  },

  // --- Tabs and tables ---
  /** Each link in its bar shows the panel of its number. */
  MDTab: { tag: 'div', words: 'mdl-tabs', properties: common },
  MDTabBar: { tag: 'div', words: 'mdl-tabs__tab-bar', properties: common },
  MDTabPanel: {
    tag: 'div',
    words: 'mdl-tabs__panel',
    reports: { default: 'state' },
    properties: { ...common, default: { word: 'is-active' } },
  },
  /** When it is selectable, people can choose rows of its body. */
  MDDataTable: {
    tag: 'table',
    words: 'mdl-data-table',
    properties: { ...common, selectable: { word: 'mdl-data-table--selectable' } },
  },
  MDTableSection: { tag: 'tbody', properties: { type: { tags: { head: 'thead', body: 'tbody' } } } },
  MDTableRow: { tag: 'tr', reports: { selected: 'input' }, properties: { selected: { own: 'flag' } } },
  MDTableCell: {
    tag: 'td',
    properties: { ...common, nonNumeric: { word: 'mdl-data-table__cell--non-numeric' } },
  },

  // --- Texts and progress ---
  MDText: {
    tag: 'span',
    properties: {
      ...common,
      /** A kind of text, or any tag that holds text: "h4", "blockquote". The text of an icon is its name. */
      type: given<'title' | 'logo' | 'spacer' | 'icon' | 'heading' | (string & {})>(),
      badge: { attribute: 'data-badge' },
    },
  },
  MDLink: {
    tag: 'button',
    where: {
      '.mdl-tabs__tab-bar > *': 'mdl-tabs__tab',
      '.mdl-layout__tab-bar > *': 'mdl-layout__tab',
      ':not(.mdl-tabs__tab-bar, .mdl-layout__tab-bar) > *': 'mdl-navigation__link',
    },
    properties: { ...common, href: { own: 'text' } },
  },
  MDProgress: {
    tag: 'div',
    words: 'mdl-progress',
    role: 'progressbar',
    properties: {
      ...common,
      progress: { own: 'number' },
      /** How much is ready to be used. */
      buffer: { own: 'number' },
      indeterminate: { word: 'mdl-progress__indeterminate' },
    },
  },
  MDSpinner: {
    tag: 'div',
    words: 'mdl-spinner',
    role: 'status',
    properties: {
      ...common,
      active: { word: 'is-active' },
      singleColor: { word: 'mdl-spinner--single-color' },
    },
  },
  /** Shows short messages one after the other. */
  MDSnackBar: {
    tag: 'div',
    words: 'mdl-snackbar',
    role: 'status',
    properties: common,
    events: { onClick: told<{ actionText: string }>() },
    methods: { show: does<[message: { message: string; timeout?: number; actionText?: string }]>() },
  },
} as const satisfies WidgetRows
