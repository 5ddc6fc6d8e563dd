// Plays an element's animations when something happens to it: it appears, hides or leaves, it is pressed, its text
// changes.

import type { AnimationDefinition, AnimationTrigger, Segment, StateMap } from '../../common/animations'
import type { Element } from '../element/element'
import { wantsLessMotion } from '../browser/motion'
import { readDefinition } from './definition'
import { AnimationPlayer } from './player'
import { segmentsOf } from './presets'
import type { Occasion } from './presets'
import { spreadRipple } from './ripple'

export interface Happening {
  /** The trigger has ended: the pointer has left, or the button is up. Its animations run backwards. */
  readonly isBack?: boolean
  readonly event?: MouseEvent
  /** Called when the element's own animations have ended; without any, at once. */
  readonly onEnd?: () => void
}

/** An animation that runs now. */
interface Playing {
  finish(): void
}

/** What an animation has last played. */
export interface Movement {
  readonly segments: readonly Segment[]
  readonly player: AnimationPlayer
}

/** The page's events for each trigger, and those that end it. */
const PAGE_EVENTS: { readonly [Trigger in AnimationTrigger]?: readonly [begin: string, ...ends: string[]] } =
  {
    hover: ['mouseenter', 'mouseleave'],
    active: ['pointerdown', 'pointerup', 'pointercancel', 'pointerleave'],
    click: ['click'],
    dblclick: ['dblclick'],
    change: ['change'],
    scroll: ['scroll'],
  }
const PRESSES: ReadonlySet<string> = new Set(['active', 'click', 'dblclick'])

/** These take the place of the element's earlier ones. */
export function attachAnimations(element: Element, definitions: readonly unknown[]): void {
  element.animations = definitions.map(readDefinition).filter((definition) => definition !== undefined)
  const heard = (element.triggers ??= new Set())
  for (const { trigger } of element.animations) {
    if (!heard.has(trigger)) element.addTrigger(trigger)
    heard.add(trigger)
  }
}

export function listenForTrigger(element: Element, trigger: AnimationTrigger): void {
  const [begin, ...ends] = PAGE_EVENTS[trigger] ?? []
  let hasBegun = false
  const listen = (name: string, isBack: boolean): void =>
    element.domObj.addEventListener(
      name,
      (event) => {
        if (PRESSES.has(trigger) && !isBack && element.client.mainFrame.isClickPrevented()) return
        // A release ends one press: the button goes up, and then the finger leaves. A mouse also leaves without a press.
        if (isBack && !hasBegun) return
        hasBegun = !isBack
        element.onAnimationTrigger(trigger, { isBack, event: event as MouseEvent })
      },
      { passive: true },
    )
  if (begin) listen(begin, false)
  for (const end of ends) listen(end, true)
}

/** Whether the element has an animation for it. */
export function hasTrigger({ animations, animate }: Element, trigger: AnimationTrigger): boolean {
  return animate !== false && (animations?.some((definition) => isMeant(definition, trigger)) ?? false)
}

export function playTrigger(
  element: Element,
  trigger: AnimationTrigger,
  { isBack = false, event, onEnd = () => undefined }: Happening = {},
): void {
  const own = new Set<Playing>()
  const start = (target: Element, play: (ended: () => void) => Playing): void => {
    const playing: Playing = play(() => {
      if (own.delete(playing) && own.size === 0) onEnd()
    })
    if (target === element) own.add(playing)
  }
  if (element.animate !== false)
    for (const definition of element.animations ?? []) {
      const target = isMeant(definition, trigger) && targetOf(element, definition)
      // An "enter" animation runs backwards when its element hides.
      const isReversed = isBack || (trigger === 'exit' && definition.trigger === 'enter')
      if (!target) continue
      if (definition.type === 'ripple') {
        if (!isBack) ripple(target, definition, event)
      } else if (definition.type === 'class') {
        start(target, (ended) => changeClasses(target, definition, isReversed, ended))
      } else {
        const player = playerOf(element, target, definition, { trigger, isBack })
        if (player) start(target, (ended) => player(isReversed, ended))
      }
    }
  if (own.size === 0) onEnd()
  else if (trigger === 'enter' || trigger === 'exit' || trigger === 'remove') element.appearance = own
}

/** Jumps to the end of the animations that show or hide the element. */
export function finishAppearance(element: Element): void {
  const { appearance } = element
  element.appearance = undefined
  for (const playing of appearance ?? []) playing.finish()
}

function isMeant({ trigger, autoreverse }: AnimationDefinition, happened: AnimationTrigger): boolean {
  return trigger === happened || (happened === 'exit' && trigger === 'enter' && autoreverse === true)
}

function targetOf(element: Element, { target }: AnimationDefinition): Element | undefined {
  if (!target || target === 'this') return element
  const found = element.client.eleMap.get(target)
  return found && 'getRootObject' in found ? (found as Element) : undefined
}

type StartPlayer = (isReversed: boolean, ended: () => void) => Playing

function playerOf(
  element: Element,
  target: Element,
  definition: AnimationDefinition,
  { trigger, isBack }: { trigger: AnimationTrigger; isBack: boolean },
): StartPlayer | undefined {
  const node = target.getRootObject()
  const movements = (element.movements ??= new WeakMap())
  const last = movements.get(definition)
  // What has moved already isn't measured again. It would grow with each touch of the mouse.
  const isMeasured = last && (isBack || last.player.isPlaying)
  const segments = isMeasured ? last.segments : segmentsOf(definition, occasionOf(definition.trigger), node)
  if (!segments || segments.length === 0) return undefined
  return (isReversed, ended) => {
    const finalState = stateAfter(definition, occasionOf(trigger), node, segments)
    const player = new AnimationPlayer(target, { id: definition.id, segments, finalState }, ended)
    player.play(isReversed)
    movements.set(definition, { segments, player })
    return player
  }
}

function occasionOf(trigger: AnimationTrigger): Occasion {
  if (trigger === 'enter') return 'enter'
  return trigger === 'exit' || trigger === 'remove' ? 'leave' : 'stay'
}

/** The styles to restore once the element has appeared or gone. */
function stateAfter(
  { type, restore }: AnimationDefinition,
  occasion: Occasion,
  { style }: HTMLElement,
  [first]: readonly Segment[],
): StateMap | undefined {
  if (occasion === 'stay') return undefined
  // Once it is expanded, the element has its own size again.
  const sizes = type === 'expand' ? Object.keys(first?.from ?? {}) : []
  const state = sizes.map((name) => [name, style.getPropertyValue(name.slice('style_'.length))])
  // The element may be shown again without an animation, and must be visible then.
  if (occasion === 'leave' || restore) state.push(['style_opacity', ''], ['style_transform', ''])
  return Object.fromEntries(state) as StateMap
}

function changeClasses(
  target: Element,
  { addclasses = '', removeclasses = '', delay = 0, duration = 0, restore }: AnimationDefinition,
  isReversed: boolean,
  ended: () => void,
): Playing {
  const { classList } = target.getRootObject()
  const exchange = (isUndone: boolean): void => {
    const [added, removed] =
      isUndone === isReversed ? [addclasses, removeclasses] : [removeclasses, addclasses]
    if (added) classList.add(added)
    if (removed) classList.remove(removed)
  }
  const change = (): void => {
    exchange(false)
    if (restore && duration > 0) setTimeout(() => exchange(true), duration)
    ended()
  }
  const timer = setTimeout(change, delay)
  return {
    finish() {
      clearTimeout(timer)
      change()
    },
  }
}

function ripple(target: Element, definition: AnimationDefinition, event: MouseEvent | undefined): void {
  const onEnd = (): void => target.onEndAnimation(1, true, false, definition.id ?? 'ripple')
  if (wantsLessMotion()) return onEnd()
  const { left, top } = target.domObj.getBoundingClientRect()
  const place = event && 'clientX' in event ? { posX: event.clientX - left, posY: event.clientY - top } : {}
  spreadRipple(target.domObj, { ...definition, ...place }, onEnd)
}
