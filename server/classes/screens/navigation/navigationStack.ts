// The screens that are open, one upon the other, and the steps between them. A step waits until the one before it has come
// to rest.

import { inBackground } from '../../../runtime'
import type { Session, View } from '../../../runtime'
import type { IonNavController } from '../../../view/widgets/ionic/navController'
import { keepScreens } from '../../session/openScreens'
import type { OpenScreen } from '../../session/openScreens'
import type { PushOptions } from './screens'

interface Entry extends OpenScreen {
  readonly view: View
  readonly isDialog: boolean
  readonly isAnimated: boolean
}

/** Milliseconds until a page that leaves is out of sight, with the time that its commands take. */
const TURN_TIME = 500
const JUMP_TIME = 50

export class NavigationStack {
  private entries: readonly Entry[] = []
  private readonly waiting: (() => Promise<void> | void)[] = []
  private isMoving = false

  constructor(
    private readonly app: Session,
    private readonly pages: IonNavController,
  ) {}

  get length(): number {
    return this.entries.length
  }

  get top(): View | undefined {
    return this.entries.at(-1)?.view
  }

  /** From the first one up. */
  get views(): readonly View[] {
    return this.entries.map(({ view }) => view)
  }

  push(name: string, { popup: isDialog = false, remove, animate = true, ...options }: PushOptions): void {
    this.step(() => {
      const view = this.app.createView(name, options)
      const isAnimated = animate && this.length > 0
      this.entries = [...this.entries, { name, options, view, isDialog, isAnimated }]
      if (this.length > 1) this.app.historyPush({})
      if (isDialog) view.show({ mode: 'popup', modal: true })
      else {
        this.pages.appendChild(view)
        this.showTop(isAnimated)
      }
      if (remove === undefined) return undefined
      return this.leave(this.below(remove), isAnimated)
    })
  }

  /**
   * One step back, so many, or as many as lead to the lowest screen of that name. `info` goes to the screen that comes to
   * light.
   */
  pop(where?: string | number, info?: unknown): void {
    this.step(() => {
      const named = this.indexOf(where)
      const steps = typeof where === 'number' && where > 0 ? where : 1
      const target = this.entries[named >= 0 ? named : Math.max(0, this.length - 1 - steps)]
      const top = this.entries.at(-1)
      if (!target || !top || target === top) return undefined
      const left = this.entries.slice(this.entries.indexOf(target) + 1)
      this.entries = this.entries.slice(0, -left.length)
      this.showTop(top.isAnimated)
      inBackground(this.app, () => target.view.onBack?.(top.view, info ?? {}))
      return this.leave(left, top.isAnimated && !top.isDialog)
    })
  }

  /** Closes screens below the top: all, so many, or those above the lowest screen of that name. */
  remove(which: true | number | string): void {
    this.step(() => {
      const left = this.below(which)
      return left.length > 0 ? this.leave(left, false) : undefined
    })
  }

  private below(which: true | number | string): readonly Entry[] {
    const end = Math.max(0, this.length - 1)
    if (which === true) return this.entries.slice(0, end)
    const first = typeof which === 'number' ? end - which : this.indexOf(which) + 1 || end
    return this.entries.slice(Math.max(0, first), end)
  }

  /** Of the lowest screen of that name, or -1. */
  private indexOf(name: unknown): number {
    return this.entries.findIndex(({ view }) => view.className === name)
  }

  /** Takes them out once they can't be seen any more. */
  private async leave(left: readonly Entry[], isAnimated: boolean): Promise<void> {
    this.entries = this.entries.filter((entry) => !left.includes(entry))
    const dialogs = left.filter(({ isDialog }) => isDialog)
    await Promise.all(dialogs.map(({ view }) => view.close()))
    await this.app.sleep(isAnimated ? TURN_TIME : JUMP_TIME)
    for (const { view, isDialog } of left) if (!isDialog) this.pages.removeChild(view)
    this.showTop(false)
  }

  private showTop(isAnimated: boolean): void {
    const top = this.entries.findLast(({ isDialog }) => !isDialog)
    const place = top ? this.pages.elements!.indexOf(top.view) : -1
    if (place < 0 || place === this.pages.selectedPage) return
    this.pages.animate = isAnimated
    this.pages.selectedPage = place
  }

  /** Dialogs ask for something that is forgotten with the page. */
  private keep(): void {
    const dialog = this.entries.findIndex(({ isDialog }) => isDialog)
    keepScreens(this.app, dialog < 0 ? this.entries : this.entries.slice(0, dialog))
  }

  private step(run: () => Promise<void> | void | undefined): void {
    this.waiting.push(run)
    if (!this.isMoving) inBackground(this.app, () => this.move())
  }

  private async move(): Promise<void> {
    this.isMoving = true
    try {
      for (let run = this.waiting.shift(); run; run = this.waiting.shift()) {
        // What needs no rest is done at once.
        const rest = run()
        if (rest) await rest
        this.keep()
      }
    } finally {
      this.isMoving = false
      if (this.waiting.length > 0) inBackground(this.app, () => this.move())
    }
  }
}
