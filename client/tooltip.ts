// A short text beside an element. It is shown while the pointer rests on the element or the element has the focus. With
// a finger one taps the element.

import { plainText } from '../common/texts'
import { isRecord, parseObject } from '../common/values'
import { moveBeside } from './browser/beside'
import type { Place, Side } from './browser/beside'
import type { Client } from './client'
import type { Element } from './element/element'
import './tooltip.css'

export interface TooltipOptions {
  content: string
  /** "auto" takes the side with the most room. "top-start" also names the edge that both have in common. */
  placement: Side | `${Side}-${'start' | 'end'}` | 'auto'
  /** Length of the fade in ms. */
  duration: number
  /** Milliseconds before the text is shown, and before it is hidden. A single number stands for both. */
  delay: number | readonly number[]
}

const DEFAULTS: TooltipOptions = { content: '', placement: 'top', duration: 100, delay: [750, 100] }
const DISTANCE = 6
const HIDING_EVENTS = ['mouseleave', 'blur']
/** A tap on one of these does something else, so it doesn't show the text. */
const TAKES_TAPS = '[click-delay], a, button, input'

/** Gives the element a tooltip in place of its present one. An empty text only removes that. */
export function addTooltip(element: Element, tooltip: unknown): void {
  element.tooltip?.destroy()
  element.tooltip = undefined
  if (!tooltip) return
  // Options of the theme win over the defaults, and options of this tooltip over both.
  const theme = parseObject(element.client.mainFrame.theme?.tooltip) as Partial<TooltipOptions> | undefined
  element.tooltip = new Tooltip(element.client, element.domObj, {
    ...DEFAULTS,
    ...theme,
    ...readOptions(tooltip),
  })
}

export class Tooltip {
  private readonly listening = new AbortController()
  private timer: ReturnType<typeof setTimeout> | undefined
  private bubble: HTMLElement | undefined
  private isTouched = false

  constructor(
    private readonly client: Client,
    private readonly node: HTMLElement,
    private readonly options: TooltipOptions,
  ) {
    const { signal } = this.listening
    const [before = 0, after = before] = [options.delay].flat()
    const showSoon = (): void => this.wait(() => this.show(), before)
    // Phones report a pointer where a finger was, and so on whatever comes under it.
    if (matchMedia('(hover: hover)').matches) node.addEventListener('mouseenter', showSoon, { signal })
    node.addEventListener('focus', showSoon, { signal })
    for (const type of HIDING_EVENTS) {
      node.addEventListener(type, () => this.wait(() => this.hide(), after), { signal })
    }
    node.addEventListener('pointerdown', ({ pointerType }) => (this.isTouched = pointerType === 'touch'), {
      signal,
    })
    node.addEventListener(
      'click',
      () => {
        const isForTooltip = this.isTouched && !node.closest(TAKES_TAPS)
        if (isForTooltip) this.wait(() => this.show(), 0)
        else this.wait(() => this.hide(), after)
      },
      { signal },
    )
  }

  hide(): void {
    clearTimeout(this.timer)
    this.client.mainFrame.tooltips.delete(this)
    this.bubble?.remove()
    this.bubble = undefined
  }

  moveTo(node: HTMLElement): Tooltip {
    this.destroy()
    return new Tooltip(this.client, node, this.options)
  }

  destroy(): void {
    this.listening.abort()
    this.hide()
  }

  private wait(run: () => void, delay: number): void {
    clearTimeout(this.timer)
    this.timer = setTimeout(run, delay)
  }

  private show(): void {
    if (this.bubble || !this.node.isConnected) return
    const bubble = document.createElement('div')
    bubble.className = 'tooltip-bubble'
    bubble.setAttribute('role', 'tooltip')
    bubble.textContent = this.options.content
    bubble.style.animationDuration = `${this.options.duration}ms`
    this.client.root.append(bubble)
    this.bubble = bubble
    this.client.mainFrame.tooltips.add(this)
    const [side, align] = this.options.placement.split('-') as [Place['side'], Place['align']]
    moveBeside(this.node, bubble, { side, align, distance: DISTANCE })
    // The next touch hides it, wherever that is.
    document.addEventListener('pointerdown', () => this.hide(), { once: true, capture: true })
  }
}

function readOptions(tooltip: unknown): Partial<TooltipOptions> {
  if (!isRecord(tooltip)) return { content: plainText(tooltip) }
  if (!('text' in tooltip)) return tooltip
  return {
    content: plainText(tooltip.text),
    placement: (tooltip.position as TooltipOptions['placement'] | undefined) ?? 'auto',
    ...(tooltip.animate === 'false' && { duration: 0 }),
  }
}
