// Panels side by side, a menu beside an element, and a banner for the app in the phone's store.

import { does, given, told } from '../widgetMembers'
import type { WidgetRows } from '../widgetTable'

export const panelWidgets = {
  /** The first child stands on the left, the others on the right. */
  SplitView: {
    tag: 'div',
    words: 'splitview',
    reports: { portrait: 'state', leftVisibility: 'state' },
    properties: {
      /** A CSS length. */
      leftWidth: { own: 'text' },
      /** "auto" hides the left panel on upright screens; "device" decides by the kind of device. */
      leftVisibility: { own: ['auto', 'always', 'never', 'device'] },
      portrait: { own: 'flag' },
    },
    events: {
      onOrientationChange: told<{ width: number; height: number }>(),
      onVisibilityChange: told<{ visible: boolean }>(),
    },
    methods: { showLeftPanel: does<[isShown: boolean]>() },
  },
  MenuList: {
    tag: 'div',
    words: 'menu-list',
    properties: { /** An arrow points at the element. */ whisker: { own: 'flag' } },
    methods: { show: does<[elementId: string]>(), hide: does() },
  },
  MenuItem: {
    tag: 'div',
    words: 'menu-item',
    properties: {
      /** "svg:name", "cls:words", "ion:name", or the address of a picture. */
      image: { own: 'text' },
      caption: { own: 'text' },
      detail: { own: 'text' },
      /** Where the marked part of the caption begins, and its length. */
      hlpos: { own: 'number' },
      hllen: { own: 'number' },
    },
  },
  /** Offers people with a phone's browser to open the app, or to get it from the store. */
  AppBanner: {
    tag: 'meta',
    properties: {
      itunesAppId: { own: 'text' },
      gplayAppId: { own: 'text' },
      /** Opens the installed app: "myapp://start". */
      argument: { own: 'text' },
      title: { own: 'text' },
      author: { own: 'text' },
      price: { own: 'text' },
      icon: { own: 'text' },
      button: { own: 'text' },
      /** Shows the banner of this platform on every device. */
      force: { own: ['ios', 'android', 'windows'] },
      options: given<object | string>(),
    },
  },
  /** A text that nobody overlooks, for trying out. */
  RedSpan: { tag: 'span', words: 'red-span' },
} as const satisfies WidgetRows
