// What lists have beside their rows: a handle to put them in order, and an index to jump with.

import { does, given, told } from '../widgetMembers'
import type { WidgetRows } from '../widgetTable'

/** Where a row has been put among the elements of its list. The other clients of the session get the same. */
export interface Reordered {
  newIndex: number
  /** Where it has been. A data map has moved it already. */
  originalIndex: number
  /** The row that follows now, or "". */
  nextElementID: string
  clid?: string
}

export const listWidgets = {
  /** Stands in a row. Whoever drags it puts the row elsewhere; the arrow keys do the same. */
  ListSorter: {
    tag: 'button',
    words: 'listhandle',
    properties: {
      /** "svg:name", "cls:words,text", "ion:name", or the address of a picture. */
      src: { own: 'text' },
      /** Without the icon the whole row can be dragged. */
      showIcon: { own: 'flag' },
    },
    events: {
      /** The `uiRows` of a data map have the new order already. Number them to store it: the next sort or load goes by values. */
      onReorder: told<Reordered>(),
    },
    methods: { cancel: does() },
  },
  IndexScrollbar: {
    tag: 'div',
    words: 'index-scrollbar',
    role: 'listbox',
    reports: { value: 'input' },
    shows: 'value',
    properties: {
      /** A text stands for its letters. */
      list: given<readonly (string | number)[] | string>(),
      /** From the first to the last letter or whole number. */
      minValue: given<string | number>(),
      maxValue: given<string | number>(),
      /** Class words, or CSS such as "color: red". */
      listStyle: { own: 'text' },
      valueStyle: { own: 'text' },
      value: { own: 'text' },
    },
    events: { onChange: told<object>(), onInput: told<object>() },
  },
  /**
   * Scrolls its content, by pages if it should. A child with the class word "pulltemplate" appears when the user pulls the
   * content down, one with "revealtemplate" lies above it until he scrolls there.
   */
  ScrollContainer: {
    tag: 'div',
    words: 'scroll-container',
    properties: {
      /** Pixels after which the pulled template appears, and after which the content is asked for anew. */
      scrollOptions: given<{ revealOffset?: number; refreshOffset?: number } | string>(),
      showScrollbar: { own: 'flag' },
      /** Stops at the children that match the selector, or at whole pages. */
      snap: given<boolean | string>(),
      /** 1 is vertical, 2 horizontal, 3 both. */
      scrollDirection: { own: [1, 2, 3] },
    },
    events: { onScroll: told<object>(), onPullRefresh: told() },
    methods: {
      scrollTo: does<[elementId: string]>(),
      nextPage: does(),
      prevPage: does(),
      goToPage: does<[x: number, y: number]>(),
      refreshScroll: does(),
      showPullTemplate: does(),
      hidePullTemplate: does(),
      showRevealTemplate: does(),
      hideRevealTemplate: does(),
    },
  },
} as const satisfies WidgetRows
