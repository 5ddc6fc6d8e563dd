// The stack of open screens, and the steps between them. Each step waits until the one before has ended.

import type { ViewOptions } from '../../../common/screens'
import { inBackground } from '../../errors/inBackground'
import type { View } from '../../view/view'
import type { IonNavController } from '../../view/widgets/ionic/navController'
import type { Session } from '../session'

export interface OpenScreen {
  readonly name: string
  readonly options: Readonly<Record<string, unknown>>
}

/** The options of the display are for dialogs. One with `modal: false` is a small box, for example beside a button. */
export interface PushOptions<ScreenName extends string = string> extends Omit<ViewOptions, 'mode'> {
  /** Opens the screen in a dialog over the page. */
  popup?: boolean
  /**
   * The beginning of a part of the app: one that is open comes back as it was, and a finger from the edge opens the menu.
   * It is there at once, unless `animate` is true.
   */
  root?: boolean
  /** Closes screens below the new one: all, so many, or those above the lowest one with this name. */
  remove?: true | number | ScreenName
  animate?: boolean
  /** What the frame's own bar says while the screen is on top. */
  title?: string
  /** Id of the screen that hears of the closing, in place of the one that appears. */
  owner?: string
}

interface Entry extends OpenScreen {
  readonly view: View
  readonly isDialog: boolean
  readonly isAnimated: boolean
}

/** Milliseconds until a page that leaves is out of sight. This includes the time until its commands run. */
const TURN_TIME = 500
const JUMP_TIME = 50

export class NavigationStack {
  private entries: readonly Entry[] = []
  private readonly waiting: (() => Promise<void> | void)[] = []
  private isMoving = false
  private readonly awaitsFirst: (() => void)[] = []
  /** Called before a screen opens in a dialog. The page below stays as it is. */
  onDialog?: () => void
  /** Called when the user leaves a screen. */
  private readonly leavers = new Map<View, Set<() => void>>()

  constructor(
    protected readonly app: Session,
    private readonly pages: IonNavController,
  ) {}

  /** Brings the screens that the app loads after the first one. False when the step isn't to be made. */
  protected async load(_name: string): Promise<boolean> {
    await this.app.application.classes.loadAll()
    return true
  }

  /** The user has made a step. `open`: the screens that an app may open again when its page is loaded again. */
  protected keep(_open: readonly OpenScreen[]): void {}

  /** All steps have been made. */
  protected rest(): void {}

  get length(): number {
    return this.entries.length
  }

  get top(): View | undefined {
    return this.entries.at(-1)?.view
  }

  /** Whether the top screen stands in a dialog. */
  get hasDialog(): boolean {
    return this.entries.at(-1)?.isDialog ?? false
  }

  /** Whether the top screen is the beginning of a part of the app. */
  get isAtRoot(): boolean {
    return this.length <= 1 || this.entries.at(-1)?.options.root === true
  }

  /** What the top screen wants the frame's bar to say. */
  get title(): string | undefined {
    const title = this.entries.at(-1)?.options.title
    return typeof title === 'string' ? title : undefined
  }

  /** The open screens, from the first one up. */
  get views(): readonly View[] {
    return this.entries.map(({ view }) => view)
  }

  /** Resolves when only the first screen is open. */
  async untilFirst(): Promise<void> {
    if (this.length > 1) await new Promise<void>((resolve) => this.awaitsFirst.push(resolve))
  }

  /** Calls `tell` when the user leaves this screen. Gives what ends that. */
  whenLeft(tell: () => void, screen = this.top): () => void {
    if (!screen) return () => undefined
    const leavers = this.leavers.get(screen) ?? new Set()
    this.leavers.set(screen, leavers.add(tell))
    return () => leavers.delete(tell)
  }

  /** Opens the screen. Its `onLoad` gets the options. */
  push(name: string, { root, ...options }: PushOptions | (PushOptions & OpenScreen['options']) = {}): void {
    this.step(() => {
      const isRoot = root && !options.popup
      if (isRoot && options.remove === undefined && this.bringBack(name, options.animate)) return undefined
      const wanted = isRoot ? { animate: false, ...options, root } : options
      return this.app.application.classes.get(name) ? this.open(name, wanted) : this.openLater(name, wanted)
    })
  }

  /**
   * Goes back. `where`: a number of steps, or the name of a screen; of several with that name, the lowest. Without it,
   * one step. `info` is passed to the screens that close and to the one that appears, or to the owner of the top one.
   */
  pop(where?: string | number, info: unknown = {}): void {
    this.step(() => {
      const named = this.indexOf(where)
      const steps = typeof where === 'number' && where > 0 ? where : 1
      const target = this.entries[named >= 0 ? named : Math.max(0, this.length - 1 - steps)]
      const top = this.entries.at(-1)
      if (!target || !top || target === top) return undefined
      const left = this.entries.slice(this.entries.indexOf(target) + 1)
      this.entries = this.entries.slice(0, -left.length)
      this.showTop(top.isAnimated)
      if (!top.view.owner) inBackground(this.app, () => target.view.onBack?.(top.view, info))
      this.app.analytics?.logPage(target.view)
      return this.leave(left, top.isAnimated && !top.isDialog, info)
    })
  }

  /** Closes screens below the top one. `which`: all, a number, or those above the lowest screen with this name. */
  remove(which: true | number | string): void {
    this.step(() => {
      const left = this.below(which)
      return left.length > 0 ? this.leave(left, false) : undefined
    })
  }

  /** Shows the lowest screen with this name again, over all others. False when none is open. */
  private bringBack(name: string, isAnimated = false): boolean {
    const entry = this.entries[this.indexOf(name)]
    if (!entry) return false
    this.entries = [...this.entries.filter((other) => other !== entry), entry]
    this.showTop(isAnimated)
    return true
  }

  private open(
    name: string,
    { popup: isDialog = false, remove, animate = true, ...options }: PushOptions,
  ): Promise<void> | void {
    const view = this.app.createView(name, options)
    // It may have closed itself as soon as it read its options.
    if (!this.app.eleMap.has(view.id)) return undefined
    view.onClosed = () => this.letGo(view)
    this.app.analytics?.logPage(view)
    // Somebody who has tapped before the app ran has waited long enough.
    const isAnimated = animate && this.length > 0 && !this.app.device.showsFirstLook
    this.entries = [...this.entries, { name, options, view, isDialog, isAnimated }]
    if (this.length > 1) this.app.historyPush({})
    if (isDialog) {
      this.onDialog?.()
      view.show({ modal: true, ...options, mode: 'popup' })
    } else {
      this.pages.appendChild(view)
      this.showTop(isAnimated)
    }
    if (remove === undefined) return undefined
    return this.leave(this.below(remove), isAnimated)
  }

  /** The user has been faster than the screens that are loaded after the first one. */
  private async openLater(name: string, options: PushOptions): Promise<void> {
    if (await this.load(name)) await this.open(name, options)
  }

  private below(which: true | number | string): readonly Entry[] {
    const end = Math.max(0, this.length - 1)
    if (which === true) return this.entries.slice(0, end)
    const first = typeof which === 'number' ? end - which : this.indexOf(which) + 1 || end
    return this.entries.slice(Math.max(0, first), end)
  }

  /** The index of the lowest screen with this name, or -1. */
  indexOf(name: unknown): number {
    return this.entries.findIndex(({ view }) => view.className === name)
  }

  /** Closes screens once they are out of sight. */
  private async leave(left: readonly Entry[], isAnimated: boolean, info: unknown = {}): Promise<void> {
    this.entries = this.entries.filter((entry) => !left.includes(entry))
    for (const { view } of left) this.tellLeft(view)
    const dialogs = left.filter(({ isDialog }) => isDialog)
    await Promise.all(dialogs.map(({ view }) => view.close(info)))
    await this.app.sleep(isAnimated ? TURN_TIME : JUMP_TIME)
    for (const { view } of left.filter((entry) => this.isPage(entry))) {
      view.closeWithParent(info)
      this.pages.removeChild(view)
    }
    this.showTop(false)
  }

  /** A screen may also close itself. */
  private letGo(view: View): void {
    this.tellLeft(view)
    const entry = this.entries.find((open) => open.view === view)
    this.entries = this.entries.filter((open) => open !== entry)
    // The next page must be in sight before this one goes.
    this.showTop(false)
    this.pages.removeChild(view)
    this.showTop(false)
    if (entry) this.stepped()
  }

  private tellLeft(view: View): void {
    for (const tell of this.leavers.get(view) ?? []) tell()
    this.leavers.delete(view)
  }

  private isPage({ view }: Entry): boolean {
    return this.pages.elements?.includes(view) ?? false
  }

  private showTop(isAnimated: boolean): void {
    const top = this.entries.findLast(({ isDialog }) => !isDialog)
    const place = top ? this.pages.elements!.indexOf(top.view) : -1
    if (place < 0 || place === this.pages.selectedPage) return
    this.pages.animate = isAnimated
    this.pages.selectedPage = place
  }

  private stepped(): void {
    if (this.length <= 1) for (const goOn of this.awaitsFirst.splice(0)) goOn()
    // Dialogs are left out, because their question belongs to the moment.
    const dialog = this.entries.findIndex(({ isDialog }) => isDialog)
    this.keep(dialog < 0 ? this.entries : this.entries.slice(0, dialog))
  }

  private step(run: () => Promise<void> | void | undefined): void {
    this.waiting.push(run)
    if (!this.isMoving) inBackground(this.app, () => this.move())
  }

  private async move(): Promise<void> {
    this.isMoving = true
    try {
      for (let run = this.waiting.shift(); run; run = this.waiting.shift()) {
        // A step that needs no time has ended already.
        const rest = run()
        if (rest) await rest
        this.stepped()
      }
      this.rest()
    } finally {
      this.isMoving = false
      if (this.waiting.length > 0) inBackground(this.app, () => this.move())
    }
  }
}
