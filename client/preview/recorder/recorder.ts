// Writes down what somebody does in the app. Only he counts: what the app does by itself follows again in each replay.

import type { Client } from '../../client'
import { DragRecord } from './drags'
import { describe, isSame, REACTING, readSight } from './things'
import type { Step, Thing } from './walk'

const FIELDS = 'input:not([type=checkbox], [type=radio], [type=button]), textarea, select'
/** Milliseconds. A click that follows a drag at once belongs to it. */
const SAME = 50
const SECRET = '[type=password], [autocomplete*=password]'

export class Recorder {
  steps: readonly Step[] = []
  /** A field that is being filled in. */
  private field: HTMLInputElement | undefined
  private typed: Thing | undefined
  private press: DragRecord | undefined
  private dragged = { at: -Infinity, isTaken: false }
  /** Somebody has tapped on its label. In the same turn the browser taps the field, too. */
  private labelled: HTMLElement | null = null
  private listening: AbortController | undefined

  constructor(private readonly onChange: (steps: readonly Step[]) => void) {}

  /** Called again each time that the app has been loaded. */
  listen(client: Client): void {
    this.pause()
    this.listening = new AbortController()
    const { signal } = this.listening
    const page = client.root.ownerDocument
    const hear = (type: string, take: (event: Event, node: HTMLElement) => void): void =>
      page.addEventListener(
        type,
        (event) => {
          if (event.isTrusted) take(event, event.composedPath()[0] as HTMLElement)
        },
        { capture: true, signal },
      )
    hear('click', ({ timeStamp }, node) => {
      const { at, isTaken } = this.dragged
      if (timeStamp - at < SAME && (isTaken || !node.closest(REACTING))) return
      const { labelled } = this
      this.labelled = node.closest('label')?.control ?? null
      setTimeout(() => (this.labelled = null))
      if (labelled === node) return
      this.endTyping()
      if (!node.matches(FIELDS)) this.add('tap', describe(client, node))
    })
    hear('input', (_event, node) => {
      if (!node.matches(FIELDS)) return
      if (this.field !== node) this.endTyping()
      this.field = node as HTMLInputElement
      this.typed ??= describe(client, node)
    })
    hear('pointerdown', (event, node) => {
      // What is pulled in a field is its value.
      this.press = node.matches(FIELDS) ? undefined : new DragRecord(client, node, event as PointerEvent)
    })
    for (const type of ['pointermove', 'dragover'])
      hear(type, (event) => this.press?.move(event as MouseEvent))
    for (const type of ['mousedown', 'pointermove', 'mousemove'])
      hear(type, (event, node) => {
        const { press } = this
        // Whoever reacts keeps the browser from selecting texts meanwhile. He hears of it after this. What people choose
        // may only keep the focus where it is.
        if (press && !(type === 'mousedown' && node.closest('button, [role=option]')))
          setTimeout(() => {
            press.isTaken ||= event.defaultPrevented
          })
      })
    for (const type of ['gotpointercapture', 'dragstart'])
      hear(type, () => {
        if (this.press) this.press.isTaken = true
      })
    for (const type of ['pointerup', 'dragend']) hear(type, (event) => this.endDrag(event as MouseEvent))
    hear('pointercancel', () => {
      // The page scrolls by itself.
      if (!this.press?.isTaken) this.press = undefined
    })
    hear('keydown', (event, node) => {
      if ((event as KeyboardEvent).key !== 'Enter' || node.localName === 'textarea') return
      this.endTyping()
      this.add('enter', describe(client, node))
    })
  }

  pause(): void {
    this.endTyping()
    this.listening?.abort()
  }

  /** The walk ends where its user is now. */
  end(client: Client | undefined): readonly Step[] {
    this.pause()
    const text = client && readSight(client)
    if (text) this.note({ do: 'see', text })
    return this.steps
  }

  note(step: Step): void {
    this.change([...this.steps, step])
  }

  /** Takes back what has been chosen of it in this pause. Gives whether there was anything. */
  dropChecks(thing: Thing): boolean {
    // It may have been checked earlier in the walk, too.
    const pause = this.steps.findLastIndex((step) => step.do !== 'check')
    const kept = this.steps.filter((step, at) => at < pause || step.do !== 'check' || !isSame(step.on, thing))
    const isChecked = kept.length < this.steps.length
    if (isChecked) this.change(kept)
    return isChecked
  }

  private change(steps: readonly Step[]): void {
    this.steps = steps
    this.onChange(steps)
  }

  private add(action: 'tap' | 'enter', on: Thing | undefined): void {
    if (on) this.note({ do: action, on })
  }

  private endDrag(event: MouseEvent): void {
    const { press } = this
    this.press = undefined
    if (!press?.hasMoved) return
    const step = press.end(event)
    this.dragged = { at: event.timeStamp, isTaken: step !== undefined }
    if (!step) return
    this.endTyping()
    this.note(step)
  }

  private endTyping(): void {
    const { field, typed } = this
    this.field = this.typed = undefined
    if (!field || !typed) return
    this.note({ do: 'type', on: typed, ...(!field.matches(SECRET) && { text: field.value }) })
  }
}
