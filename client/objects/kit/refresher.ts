// Pull to refresh: the content follows the finger down, and beyond a mark it is loaded anew.

import type { Client } from '../../widget'
import { onDrag } from '../../widget'
import { create } from './create'
import { haptic } from './haptic'
import { setIcon } from './icons'
import { markup } from './markup'
import { createSpinner } from './spinner'

export interface RefresherOptions {
  /** What holds the scroll area. */
  readonly content: HTMLElement
  readonly scrollArea: HTMLElement
  readonly pullText: string
  readonly refreshText: string
  readonly onRefresh: () => void
}

/** In pixels: beyond the first the release refreshes, beyond the second nothing waits for it. */
const ENOUGH = 60
const FAR = 150

export class Refresher {
  private readonly node: HTMLElement
  private readonly state: HTMLElement
  private readonly stopListening: () => void
  /**
   * Set from the start of a refresh until `complete()`. Meanwhile no new pull begins, and what is
   * left of the current one is ignored.
   */
  private isRefreshing = false

  constructor(
    private readonly client: Client,
    private readonly options: RefresherOptions,
  ) {
    const { content, scrollArea, pullText, refreshText } = options
    const icon = create('ion-icon')
    setIcon(client, icon, 'arrow-down', 'icon-ios')
    const pulling = create('div', 'refresher-pulling', create('div', 'refresher-pulling-icon', icon))
    const refreshing = create(
      'div',
      'refresher-refreshing',
      create('div', 'refresher-refreshing-icon', createSpinner(client)),
    )
    pulling.append(markup(client, 'div', 'refresher-pulling-text', pullText))
    refreshing.append(markup(client, 'div', 'refresher-pulling-text', refreshText))
    this.state = create('ion-refresher-content', '', pulling, refreshing)
    this.node = create('ion-refresher', '', this.state)
    this.show('inactive', 0)
    content.classList.add('has-refresher')
    content.append(this.node)
    this.stopListening = onDrag(client, scrollArea, {
      axis: 'y',
      // Only a downward drag with the list already at its top counts; anywhere else the same
      // movement is ordinary scrolling.
      start: ({ dy, event }) =>
        dy > 0 && !this.isRefreshing && scrollArea.scrollTop <= 0 && !isSliding(event),
      move: ({ dy }) => this.pull(dy),
      end: ({ dy }) => this.release(dy),
    })
  }

  /** The content is new. */
  complete(): void {
    // Whoever gets `onRefresh` has to call this afterwards, also when loading failed, or the
    // content stays down and every later pull is refused.
    this.isRefreshing = false
    this.show('inactive', 0)
  }

  close(): void {
    this.stopListening()
    this.node.remove()
    this.options.content.classList.remove('has-refresher')
  }

  private pull(way: number): void {
    // Past the far mark the refresh begins with the finger still down. The moves that follow, and
    // the release, must not start a second one.
    if (this.isRefreshing) return
    // A way of 60 still shows "pulling", 61 to 150 "ready", and 151 refreshes without a release.
    // Upward ways count as 0.
    if (way > FAR) this.refresh()
    else this.show(way > ENOUGH ? 'ready' : 'pulling', Math.max(0, way))
  }

  private release(way: number): void {
    if (this.isRefreshing) return
    if (way > ENOUGH) this.refresh()
    else this.show('inactive', 0)
  }

  private refresh(): void {
    // Comes before `onRefresh`, which may call `complete()` at once: set afterwards, the flag
    // would stay on for good.
    this.isRefreshing = true
    // From wherever the finger left it, the content goes to 60 pixels and rests there, with the
    // spinner in view.
    this.show('refreshing', ENOUGH)
    haptic(this.client, { type: '>m' })
    this.options.onRefresh()
  }

  private show(state: 'inactive' | 'pulling' | 'ready' | 'refreshing', way: number): void {
    this.state.setAttribute('state', state)
    this.node.classList.toggle('refresher-active', state !== 'inactive')
    const { style } = this.options.scrollArea
    // Under the finger it moves at once, and by itself it glides.
    style.transition = state === 'pulling' || state === 'ready' ? 'none' : ''
    // At 0 the transform is removed, since even `translateY(0px)` would make fixed nodes inside
    // position themselves by the scroll area.
    style.transform = way > 0 ? `translateY(${way}px)` : ''
  }
}

/** An item that is slid aside has the finger. */
function isSliding({ target }: Event): boolean {
  return target instanceof Element && target.closest('.active-slide') !== null
}
