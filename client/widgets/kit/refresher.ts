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

type State = 'inactive' | 'pulling' | 'ready' | 'refreshing'

/** In pixels: beyond the first the release refreshes, beyond the second nothing waits for it. */
const ENOUGH = 60
const FAR = 150

export class Refresher {
  private readonly node: HTMLElement
  private readonly shown: HTMLElement
  private readonly stopListening: () => void
  private state: State = 'inactive'
  /** Where the finger was when the content began to follow it. */
  private start = 0
  /** Pulled so far that nothing waits for the release. */
  private isOver = true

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
    this.shown = create('ion-refresher-content', '', pulling, refreshing)
    this.node = create('ion-refresher', '', this.shown)
    this.show('inactive', 0)
    content.classList.add('has-refresher')
    content.append(this.node)
    this.stopListening = onDrag(client, scrollArea, {
      axis: 'y',
      start: ({ dy, event }) => {
        this.start = dy
        this.isOver = dy <= 0 || this.state === 'refreshing' || scrollArea.scrollTop > 0 || isSliding(event)
        return !this.isOver
      },
      move: ({ dy }) => this.pull(dy - this.start),
      end: () => this.release(),
    })
  }

  /** The content is new. */
  complete(): void {
    this.show('inactive', 0)
  }

  close(): void {
    this.stopListening()
    this.node.remove()
    this.options.content.classList.remove('has-refresher')
  }

  private pull(way: number): void {
    if (this.isOver) return
    if (way > FAR) this.release()
    else this.show(way > ENOUGH ? 'ready' : 'pulling', Math.max(0, way))
  }

  private release(): void {
    if (this.isOver) return
    this.isOver = true
    if (this.state === 'ready') this.refresh()
    else this.show('inactive', 0)
  }

  private refresh(): void {
    this.show('refreshing', ENOUGH)
    haptic(this.client, { type: '>m' })
    this.options.onRefresh()
  }

  private show(state: State, way: number): void {
    this.state = state
    this.shown.setAttribute('state', state)
    this.node.classList.toggle('refresher-active', state !== 'inactive')
    const { style } = this.options.scrollArea
    // Under the finger it moves at once, and by itself it glides.
    style.transition = state === 'pulling' || state === 'ready' ? 'none' : ''
    style.transform = way > 0 ? `translateY(${way}px)` : ''
  }
}

/** An item that is slid aside has the finger. */
function isSliding({ target }: Event): boolean {
  return target instanceof Element && target.closest('.active-slide') !== null
}
