// Makes a recorded walk again. It waits for the screens and not for the times of the recording, and does only what somebody
// who looks at the app could do, too.

import type { Client } from '../../client'
import type { AppFrame } from '../appFrame'
import { drag } from './drags'
import type { TestedSession } from './testedSession'
import { findAll, findElement, isSame, isShown, markNode, readSight, readThere } from './things'
import { nameOf } from './walk'
import type { Progress, Step, Thing, Walk } from './walk'

export interface ReplayOptions {
  /** Milliseconds in which what comes next must be there. */
  patience?: number
  /** Gives the password of whoever has been typed in last. */
  password?: (user: string) => string
  /** Resolves when the next step may begin. */
  next?: (progress: Progress) => unknown
}

type Check = Extract<Step, { do: 'check' }>

const PATIENCE = 20_000
const INTERVAL = 100
/** Milliseconds for which people see a thing before they touch it. The app may ignore whoever is faster. */
const DECISION = 500
/** Milliseconds after which the app is scrolled to find what isn't in sight. */
const BEFORE_SCROLL = 1500
const [RIGHT, WRONG] = ['4px solid #1f7a4d', '4px solid #b3261e']
const CHANGED = 'The screen has changed: '

export async function replay(
  frame: AppFrame,
  session: TestedSession,
  walk: Walk,
  options: ReplayOptions = {},
): Promise<Progress> {
  if (frame.client) session.begin(frame.client)
  const progress = await makeSteps(frame, session, walk, options)
  return session.failures.length > 0 ? { ...progress, errors: [...session.failures] } : progress
}

async function makeSteps(
  frame: AppFrame,
  session: TestedSession,
  walk: Walk,
  options: ReplayOptions,
): Promise<Progress> {
  let user = ''
  for (const [done, step] of walk.steps.entries()) {
    await options.next?.({ done })
    const failure = await new Attempt(frame, session, walk.steps, done, options, user).run()
    if (failure) return { done, failure }
    if (step.do === 'type' && step.text !== undefined) user = step.text
  }
  return { done: walk.steps.length }
}

/** Tries one step until it can be done. */
class Attempt {
  private readonly begun = performance.now()
  private place = ''
  /** When the thing has last begun to stand free. */
  private seenAt: number | undefined
  private readonly step: Step

  constructor(
    private readonly frame: AppFrame,
    private readonly session: TestedSession,
    private readonly steps: readonly Step[],
    private readonly index: number,
    private readonly options: ReplayOptions,
    private readonly user: string,
  ) {
    this.step = steps[index]!
  }

  /** Gives why it couldn't be done. */
  async run(): Promise<string | undefined> {
    const { patience = PATIENCE } = this.options
    for (;;) {
      const { client } = this.frame
      const obstacle = client?.mainFrame.appStarted ? await this.tryOnce(client) : 'The app doesn’t start'
      if (!obstacle) return undefined
      if (performance.now() - this.begun > patience) return obstacle
      await new Promise((resolve) => setTimeout(resolve, INTERVAL))
    }
  }

  private async tryOnce(client: Client): Promise<string | undefined> {
    const { step } = this
    if (step.do === 'see') {
      const seen = readSight(client)
      return seen === step.text ? undefined : `${CHANGED}it says “${seen}”, and was “${step.text}”`
    }
    if (step.do === 'check') return this.check(client, step)
    const node =
      step.do === 'drag' ? findElement(client, step.on)?.node : findAll(client, step.on)[step.on.index ?? 0]
    if (!node) {
      this.seenAt = undefined
      if (performance.now() - this.begun > BEFORE_SCROLL) scrollOn(client)
      return explain(client, step.on)
    }
    const obstacle = this.obstacleOf(client, node)
    if (obstacle) {
      this.seenAt = undefined
      return `${nameOf(step.on)} ${obstacle}`
    }
    this.seenAt ??= performance.now()
    if (performance.now() - this.seenAt < DECISION) return `${nameOf(step.on)} has only just come`
    await this.do(node)
    return undefined
  }

  private async check(client: Client, { on, property, value }: Check): Promise<string | undefined> {
    const element = findElement(client, on)
    if (!element) return explain(client, on)
    const difference = await this.session.compare(client, element.id, property, value)
    markNode(element.node, difference ? WRONG : RIGHT)
    if (!difference) return undefined
    const { newValue, oldValue } = difference
    return `${CHANGED}${property} of ${on.place} is ${JSON.stringify(newValue)}, and was ${JSON.stringify(oldValue)}`
  }

  /** Why nobody could touch the node now. */
  private obstacleOf({ mainFrame }: Client, node: HTMLElement): string | undefined {
    const { top, left, width, height } = node.getBoundingClientRect()
    const [x, y] = [left + width / 2, top + height / 2]
    const place = `${x} ${y}`
    const isCalm = place === this.place
    this.place = place
    const page = node.ownerDocument
    const hit = page.elementFromPoint(x, y)
    if (!hit) {
      node.scrollIntoView({ block: 'center' })
      return 'is out of sight'
    }
    if (!isCalm || mainFrame.isClickPrevented()) return 'doesn’t stand still'
    if (node.matches(':disabled')) return 'can’t be used'
    // Its library is still being loaded.
    if (node.querySelector(':scope > [aria-busy=true]')) return 'isn’t there yet'
    if (!node.contains(hit) && !hit.contains(node)) {
      node.scrollIntoView({ block: 'center' })
      return 'is covered'
    }
    return undefined
  }

  private async do(node: HTMLElement): Promise<void> {
    const { step, steps, index, options, user } = this
    if (step.do === 'tap') node.click()
    if (step.do === 'type') {
      fill(node as HTMLInputElement, step.text ?? options.password?.(user) ?? '')
      if (!endsTyping(step, steps[index + 1])) reportChange(node)
    }
    if (step.do === 'drag') await drag(node, step.path)
    if (step.do === 'enter') pressEnter(node, endsTyping(steps[index - 1], step))
  }
}

/** Whether Enter ends what is being typed. What the app then does may take the field away. */
function endsTyping(typing: Step | undefined, next: Step | undefined): boolean {
  return typing?.do === 'type' && next?.do === 'enter' && isSame(typing.on, next.on)
}

function explain(client: Client, thing: Thing): string {
  const there = readThere(client, thing)
  const sight = `on “${readSight(client)}”`
  if (there.length === 0) return `${CHANGED}${nameOf(thing)} isn’t ${sight}`
  return `${CHANGED}${nameOf(thing)} isn’t ${sight}. There stands “${there.slice(0, 5).join('”, “')}”`
}

/** Somebody who doesn't find a thing looks further down, and at the end once more from the top. */
function scrollOn({ root }: Client): void {
  const areas = [...root.querySelectorAll<HTMLElement>('*')].filter(
    (node) =>
      node.scrollHeight > node.clientHeight + 1 && node.clientHeight > innerHeight / 4 && isShown(node),
  )
  const area = areas.findLast((node) => /auto|scroll/.test(getComputedStyle(node).overflowY))
  if (!area) return
  const isAtEnd = area.scrollTop + area.clientHeight >= area.scrollHeight - 1
  area.scrollTop = isAtEnd ? 0 : area.scrollTop + area.clientHeight / 2
}

/** The app must hear of it as if somebody had typed. */
function fill(field: HTMLInputElement, value: string): void {
  field.focus()
  field.value = value
  field.dispatchEvent(new Event('input', { bubbles: true }))
}

function reportChange(field: HTMLElement): void {
  field.dispatchEvent(new Event('change', { bubbles: true }))
}

function pressEnter(node: HTMLElement, hasTyped: boolean): void {
  const press = (type: string): unknown =>
    node.dispatchEvent(
      new KeyboardEvent(type, { key: 'Enter', keyCode: 13, bubbles: true, cancelable: true }),
    )
  press('keydown')
  press('keypress')
  if (hasTyped) reportChange(node)
  press('keyup')
}
