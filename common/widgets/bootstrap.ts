// The widgets of the Bootstrap set.

import type { PageEvent } from '../events'
import { does, given, inCommon, told } from '../widgetMembers'
import type { WidgetRows } from '../widgetTable'

const KINDS = ['default', 'primary', 'success', 'info', 'warning', 'danger'] as const
const SIZES = ['lg', 'sm', 'xs'] as const
const TWELFTHS = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12] as const

/** A box with a text that opens when its element is pressed. Title and content are markup. */
export interface PopoverOptions {
  title?: string
  content?: string
  placement?: 'top' | 'right' | 'bottom' | 'left'
}

export interface PickerOptions {
  minDate?: string
  maxDate?: string
  /** Minutes between two times that can be chosen. */
  stepping?: number
  /** What an empty field has at first. */
  defaultDate?: string
  /** The day that an empty field's picker shows. */
  viewDate?: string
  /** An empty field takes the present day when its picker opens. */
  useCurrent?: boolean
  /** Sunday is 0. */
  daysOfWeekDisabled?: readonly number[]
  disabledDates?: readonly string[]
  /** Only these can be chosen. */
  enabledDates?: readonly string[]
  disabledHours?: readonly number[]
  enabledHours?: readonly number[]
  /** Shows the numbers of the weeks. */
  calendarWeeks?: boolean
  showTodayButton?: boolean
  showClear?: boolean
  showClose?: boolean
  /** The picker stays open after a choice. */
  keepOpen?: boolean
}

const common = { popover: inCommon<string | PopoverOptions>() } as const

const section = '.navbar-header > *, .navbar-collapse > *'
const heading = ':is(h1, h2, h3, h4, h5, h6)'

const grid = {
  xs: { words: 'col-xs-', values: TWELFTHS },
  sm: { words: 'col-sm-', values: TWELFTHS },
  md: { words: 'col-md-', values: TWELFTHS },
  lg: { words: 'col-lg-', values: TWELFTHS },
} as const

export const bootstrapWidgets = {
  // --- Layout ---
  BSContainer: {
    tag: 'div',
    words: 'container',
    properties: {
      ...common,
      type: { words: '', values: ['container', 'container-fluid'], usual: 'container' },
    },
  },
  BSRow: { tag: 'div', words: 'row', properties: common },
  /** Without a width it takes four columns of a wide window. */
  BSCell: {
    tag: 'div',
    words: 'col-md-4',
    properties: {
      ...common,
      ...grid,
      offsetXs: { words: 'col-xs-offset-', values: TWELFTHS },
      offsetSm: { words: 'col-sm-offset-', values: TWELFTHS },
      offsetMd: { words: 'col-md-offset-', values: TWELFTHS },
      offsetLg: { words: 'col-lg-offset-', values: TWELFTHS },
    },
  },
  BSGroup: {
    tag: 'div',
    words: 'btn-group',
    properties: {
      ...common,
      type: {
        each: {
          tb: 'btn-toolbar',
          input: 'input-group',
          list: 'list-group',
          medialist: 'media-list',
          mediaitem: 'media',
          mediabody: 'media-body',
          panel: 'panel-group',
          modalheader: 'modal-header',
          modalbody: 'modal-body',
          modalfooter: 'modal-footer',
          /** Any number of its buttons can be chosen. */
          'btn-check': 'btn-group btn-check',
          /** One of its buttons can be chosen. */
          'btn-radio': 'btn-group btn-radio',
        },
        usual: 'btn-group',
      },
      height: {
        each: {
          lg: 'btn-group-lg input-group-lg',
          sm: 'btn-group-sm input-group-sm',
          xs: 'btn-group-xs',
        },
      },
      vertical: { word: 'btn-group-vertical' },
      justified: { word: 'btn-group-justified' },
    },
  },
  BSAddon: {
    tag: 'span',
    where: {
      ':has(> .btn, > .btn-group)': 'input-group-btn',
      ':not(:has(> .btn, > .btn-group))': 'input-group-addon',
    },
    properties: common,
  },
  BSListItem: {
    tag: 'div',
    words: 'list-group-item',
    properties: {
      ...common,
      disabled: { word: 'disabled' },
      active: { word: 'active' },
      itemStyle: { words: 'list-group-item-', values: ['success', 'info', 'warning', 'danger'] },
    },
  },
  BSMediaObject: {
    tag: 'div',
    words: 'media-left',
    properties: {
      ...common,
      halign: { words: 'media-', values: ['left', 'right'], usual: 'left' },
      valign: { words: 'media-', values: ['top', 'middle', 'bottom'] },
      src: { own: 'text' },
    },
  },
  /** Its parts are groups of the types "modalheader", "modalbody" and "modalfooter". */
  BSModal: {
    tag: 'div',
    words: 'modal-content',
    reports: { visible: 'state' },
    properties: { ...common, width: { own: ['lg', 'sm'] }, closeButton: { own: 'flag' } },
  },

  // --- What moves ---
  BSCarousel: {
    tag: 'div',
    words: 'carousel slide',
    properties: {
      ...common,
      controls: { own: 'flag' },
      indicators: { own: 'flag' },
      /** Milliseconds for which a slide is shown. */
      interval: { own: 'number' },
      /** Whether the first slide comes after the last. It does unless this is false. */
      wrap: { own: 'flag' },
      /** Whether the arrow keys turn the slides. They do unless this is false. */
      keyboard: { own: 'flag' },
      autoStart: { own: 'flag' },
    },
    events: { onChangePage: told<{ direction: 'left' | 'right'; page: number }>() },
    methods: { next: does(), prev: does(), pause: does(), cycle: does(), goto: does<[page: number]>() },
  },
  BSDropDown: {
    tag: 'div',
    words: 'btn-group',
    properties: { ...common, type: { each: { du: 'dropup' } } },
  },
  /** The button or the link before it opens it. */
  BSDDMenu: {
    tag: 'ul',
    words: 'dropdown-menu',
    properties: { ...common, rightAligned: { word: 'dropdown-menu-right' } },
  },
  BSDDMenuItem: {
    tag: 'button',
    properties: { ...common, type: { own: ['header', 'divider'] }, disabled: { own: 'flag' } },
  },

  // --- Navigation ---
  BSNav: {
    tag: 'ul',
    words: 'nav',
    properties: {
      ...common,
      type: {
        each: {
          bc: 'breadcrumb',
          pag: 'pagination',
          pgr: 'pager',
          tab: 'nav nav-tabs',
          pill: 'nav nav-pills',
          nav: 'nav navbar-nav',
        },
        usual: 'nav',
        tags: { bc: 'ol' },
      },
      stacked: { word: 'nav-stacked' },
      justified: { word: 'nav-justified' },
    },
  },
  BSNavLink: {
    tag: 'button',
    reports: { active: 'state' },
    properties: { ...common, active: { own: 'flag' }, disabled: { own: 'flag' }, href: { own: 'text' } },
  },
  BSNavBar: {
    tag: 'nav',
    words: 'navbar navbar-default',
    properties: {
      ...common,
      inverted: { own: 'flag' },
      type: {
        each: { ftop: 'navbar-fixed-top', fbot: 'navbar-fixed-bottom', stop: 'navbar-static-top' },
      },
    },
  },
  /** A phone shows the part after the header when the header's button is pressed. */
  BSNavSection: {
    tag: 'div',
    words: 'collapse navbar-collapse',
    properties: {
      ...common,
      type: { each: { header: 'navbar-header' }, usual: 'collapse navbar-collapse' },
    },
    methods: { showContent: does<[isShown: boolean]>() },
  },

  // --- Texts, buttons and panels ---
  BSText: {
    tag: 'span',
    where: {
      [section]: 'navbar-text',
      [`.list-group-item > ${heading}`]: 'list-group-item-heading',
      [`.list-group-item > :not(${heading})`]: 'list-group-item-text',
      [`.media-body > ${heading}`]: 'media-heading',
    },
    properties: {
      ...common,
      /**
       * "h4", "blockquote" or any other, also "table" and "td": the set's words, such as "table-striped", reach only its own
       * elements.
       */
      tag: { own: 'text' },
      txtStyle: { any: 'words' },
    },
  },
  BSButton: {
    tag: 'button',
    words: 'btn btn-default',
    where: { [section]: 'navbar-btn' },
    reports: { active: 'input' },
    properties: {
      ...common,
      btnstyle: { words: 'btn-', values: [...KINDS, 'link'], usual: 'default' },
      height: { words: 'btn-', values: SIZES },
      block: { word: 'btn-block' },
      active: { own: 'flag' },
      /** Each press chooses the button or takes the choice back. */
      toggleable: { own: 'flag' },
      /** Before a menu: only the arrow beside the button opens it. */
      split: { own: 'flag' },
      icon: { own: 'text' },
      label: { own: 'text' },
      type: { own: ['button', 'submit', 'reset'] },
      cmdKey: { own: 'text' },
    },
  },
  BSIcon: { tag: 'span', properties: { ...common, icon: { own: 'text' } } },
  BSAlert: {
    tag: 'div',
    words: 'alert alert-info',
    reports: { visible: 'state' },
    properties: {
      ...common,
      type: { words: 'alert-', values: ['success', 'info', 'warning', 'danger'], usual: 'info' },
      dismissible: { own: 'flag' },
    },
  },
  BSProgress: {
    tag: 'div',
    words: 'progress',
    properties: {
      ...common,
      value: { own: 'number' },
      type: { own: ['success', 'info', 'warning', 'danger'] },
      striped: { own: 'flag' },
      active: { own: 'flag' },
      hasLabel: { own: 'flag' },
    },
  },
  BSPanel: {
    tag: 'div',
    words: 'panel panel-default',
    reports: { collapsed: 'state' },
    properties: {
      ...common,
      type: { words: 'panel-', values: KINDS, usual: 'default' },
      /** A press on its heading or footer opens and closes it. In a group of panels only one is open. */
      collapsible: { own: 'flag' },
      collapsed: { own: 'flag' },
    },
  },
  BSPanelSection: {
    tag: 'div',
    words: 'panel-body',
    properties: {
      ...common,
      type: { words: 'panel-', values: ['heading', 'body', 'footer'], usual: 'body' },
    },
  },
  BSWell: {
    tag: 'div',
    words: 'well',
    properties: { ...common, height: { words: '', values: ['well-lg', 'well-sm'] } },
  },

  // --- Forms ---
  BSForm: {
    tag: 'form',
    where: { [section]: 'navbar-form' },
    properties: { ...common, inline: { word: 'form-inline' }, horizontal: { word: 'form-horizontal' } },
    events: { onSubmit: told<PageEvent>() },
  },
  BSInput: {
    tag: 'input',
    isField: true,
    properties: {
      ...common,
      label: { own: 'text' },
      helpText: { own: 'text' },
      formGroup: { own: 'flag' },
      /** Columns of the field. In a horizontal form the label has the others. */
      xs: { own: TWELFTHS },
      sm: { own: TWELFTHS },
      md: { own: TWELFTHS },
      lg: { own: TWELFTHS },
      height: { own: ['sm', 'lg'] },
      state: { own: ['success', 'warning', 'error'] },
      /** Shows the state also as an icon in the field. */
      feedback: { own: 'flag' },
      /** For checkboxes and radio buttons that stand in one line. */
      inline: { own: 'flag' },
      /** A picker opens with a press on the field: the browser's own, as long as that knows all of the options. */
      datePicker: { own: 'flag' },
      pickerOptions: given<PickerOptions>(),
      cmdKey: { own: 'text' },
    },
    methods: { showPicker: does() },
  },
} as const satisfies WidgetRows
