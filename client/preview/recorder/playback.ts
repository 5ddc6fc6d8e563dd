// Shows a replay: how far it is, how long it takes, and why it has stopped. People can hold it and go step by step.

import { makeButton } from '../panel/button'
import type { Preview } from '../preview'
import { startFresh } from './freshStart'
import { describeStep } from './walk'
import type { Walk } from './walk'

const SECOND = 1000

export class Playback {
  readonly controls = document.createElement('span')
  private readonly hold = makeButton('', () => this.toggleHold())
  /**
   * `goOn` is looked up at the click, as each waiting step sets its own. The replay stays held, so
   * the step after it waits again.
   */
  private readonly next = makeButton('Next step', () => this.goOn?.())
  private readonly status = document.createElement('p')
  private isHeld = false
  /** Lets the step begin that waits. */
  private goOn: (() => void) | undefined

  constructor(
    private readonly walk: Walk,
    private readonly preview: Preview,
  ) {
    this.controls.append(this.hold, this.next, this.status)
    this.show()
  }

  /** Whatever goes wrong, the app can be used again afterwards. */
  async run(onProgress: (done: number) => void): Promise<void> {
    const { preview, status } = this
    const { style } = preview.frame.node
    status.textContent = 'The app starts anew…'
    try {
      // Throws when the app doesn't start in time, and then no step is tried.
      await startFresh(preview.frame)
      // Nobody else may touch the app meanwhile.
      style.pointerEvents = 'none'
      await this.play(onProgress)
    } catch (error) {
      status.className = 'negativemsg'
      status.textContent = String(error)
    } finally {
      style.pointerEvents = ''
      this.hold.remove()
      this.next.remove()
    }
  }

  private async play(onProgress: (done: number) => void): Promise<void> {
    const { walk, preview, status } = this
    const { steps } = walk
    const start = performance.now()
    let password = ''
    const {
      done,
      failure,
      errors = [],
    } = await preview.replay(walk, {
      // Asked once, then kept for the rest of the walk. Who cancels gives an empty password and is
      // asked again at the next such step.
      password: (user) => (password ||= prompt(`The password of ${user}`) ?? ''),
      next: ({ done: step }) => {
        onProgress(step)
        status.textContent = `${step} / ${steps.length}, ${timeSince(start)}`
        // The replay awaits this before each step. A pause therefore never breaks off a step that
        // has begun, but holds the one after it.
        return this.isHeld ? new Promise<void>((resolve) => (this.goOn = resolve)) : undefined
      },
    })
    // Before the steps only the numbers below the total are reported: 0, 1 and 2 of three. This
    // adds the 3, or repeats where it has stopped.
    onProgress(done)
    status.className = failure || errors.length > 0 ? 'negativemsg' : 'positivemsg'
    // `done` counts the finished steps, so it is also the index of the one that failed: with 2
    // done, it is `steps[2]`, shown as step 3.
    status.textContent = failure
      ? `Stopped at step ${done + 1}, ${describeStep(steps[done]!)}. ${failure}`
      : `All ${done} steps went as recorded, in ${timeSince(start)}.`
    // The app can report errors although each step went as recorded. Then the text stands in the
    // negative style.
    if (errors.length > 0) status.append(` The app has failed: ${errors.join('; ')}`)
  }

  private toggleHold(): void {
    this.isHeld = !this.isHeld
    this.show()
    // Without a waiting step this does nothing: a promise that is already resolved ignores it.
    if (!this.isHeld) this.goOn?.()
  }

  private show(): void {
    this.hold.textContent = this.isHeld ? 'Go on' : 'Pause'
    this.next.disabled = !this.isHeld
  }
}

/** "01:05" */
function timeSince(start: number): string {
  // Rounded before it is split, so 59.6 seconds give "01:00" and not "00:60". Hours aren't split
  // off: 3660 seconds are "61:00".
  const seconds = Math.round((performance.now() - start) / SECOND)
  return [Math.floor(seconds / 60), seconds % 60].map((part) => String(part).padStart(2, '0')).join(':')
}
