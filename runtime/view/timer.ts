// A part of a screen that shows nothing. It calls its handler again and again, always after the same time.

import type { PropertyChange } from '../../common/protocol'
import { inBackground } from '../errors/inBackground'
import type { ElementDescription } from './description'
import { designId } from './buildElement'
import { TreeNode } from './treeNode'
import type { CloneMap, TreeParent } from './treeNode'
import type { View } from './view'

export class Timer extends TreeNode {
  private period = 0
  private running: ReturnType<typeof setInterval> | null = null
  /** It doesn't run only because its screen has closed. */
  private isPaused = false

  /** Runs at each tick; its failure doesn't stop the timer. */
  onTick?: () => unknown

  constructor(
    public view: View,
    description: ElementDescription,
    public parent: TreeParent = view,
  ) {
    super()
    this.id = view.app.generateCounter()
    this.pid = designId(parent, description)
    this.name = description.name
    view.app.eleMap.set(this.id, this)
    this.interval = Number(description['interval'] ?? 0)
    this.enabled = description['enabled'] === true
  }

  get enabled(): boolean {
    return this.running !== null
  }

  set enabled(enabled: boolean) {
    // The screen may have closed while its code still waited for something.
    if (!this.view.app.eleMap.has(this.id)) this.isPaused = enabled
    else if (enabled) this.running ??= setInterval(() => this.tick(), this.period)
    else this.stop()
  }

  /** Milliseconds between two calls. A new value counts from the moment when it is set. */
  get interval(): number {
    return this.period
  }

  set interval(interval: number) {
    if (interval === this.period) return
    this.period = interval
    if (!this.enabled) return
    this.stop()
    this.enabled = true
  }

  override clone(map?: CloneMap, view: View = this.view): Timer {
    const { name, pid: id, interval } = this
    // Lists take the template of their rows off the screen. Its timers run in the rows.
    const enabled = this.enabled || this.isPaused
    const copy = new Timer(view, { name, id, interval, enabled }, this.parent)
    if (this.onTick) copy.onTick = this.onTick
    map?.set(this.id, copy)
    return copy
  }

  override setParent(view: View, parent: TreeParent): void {
    this.view = view
    this.parent = parent
  }

  override setIsOpen(isOpen: boolean): void {
    if (!isOpen) return
    this.view.app.eleMap.set(this.id, this)
    if (this.isPaused) this.enabled = true
    this.isPaused = false
  }

  override close(): void {
    this.isPaused ||= this.enabled
    this.stop()
    this.view.app.eleMap.delete(this.id)
  }

  /** Sets one of the timer's two properties, for the development tools. */
  chgProp({ name, value }: PropertyChange): void {
    if (name === 'enabled') this.enabled = value === true
    if (name === 'interval') this.interval = Number(value)
  }

  override getElementsByPid(pid: string, list: TreeNode[]): void {
    if (this.pid === pid) list.push(this)
  }

  private tick(): void {
    const { app } = this.view
    app.dttobj.beginRequest([])
    app.dttobj.setRequestName(`${this.name}.onTick`)
    app.application.observer.markObservers()
    inBackground(app, () => this.onTick?.())
    app.dttobj.endRequest()
  }

  private stop(): void {
    if (this.running !== null) clearInterval(this.running)
    this.running = null
  }
}
