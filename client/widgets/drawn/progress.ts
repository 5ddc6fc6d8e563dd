// A line, a circle or a path of a picture in the page that fills up to a value.

import { drawnWidgets } from '../../../common/widgets/drawn'
import type { PropertiesOf } from '../../../common/widgetTable'
import {
  createSvg,
  declareCommands,
  declareProperties,
  Element,
  elementCommands,
  wantsLessMotion,
} from '../../widget'
import type { PropertySet, PropertyTable } from '../../widget'
import { create } from '../kit/create'
import { takenProperties } from '../kit/takenProperties'
import { easings } from './easings'

type Settings = PropertiesOf<typeof drawnWidgets.ProgressBar>

/**
 * Milliseconds that a filling takes when the settings name no duration.
 */
const DURATION = 800

const commands = declareCommands<ProgressBar>(['setValue', 'stop'], elementCommands)
const properties = declareProperties<ProgressBar>(
  takenProperties(drawnWidgets.ProgressBar, ({ settings }: ProgressBar, name, value) => {
    // A null is kept as undefined, so a setting that is taken away reads like one that was never
    // given.
    Object.assign(settings, { [name]: value ?? undefined })
  }),
)

export class ProgressBar extends Element {
  readonly settings: Settings = {}
  /** How much of the shape is filled, from 0 to 1. */
  private share = 0
  /**
   * Null before the first drawing, and also when the page has no path to fill. Either way
   * updateElement takes the shape for new and draws again.
   */
  private shape: SVGPathElement | null = null
  private readonly text = create('div', 'progress-shape__text')
  /**
   * The frame that is waited for. Undefined means that nothing moves, which stop and updateElement
   * rely on.
   */
  private frame: number | undefined

  override get commands(): ReadonlySet<string> {
    return commands
  }

  override get properties(): PropertyTable {
    return properties
  }

  protected override get ownEvents(): readonly string[] {
    return ['endAnimation']
  }

  protected override createNode(): HTMLElement {
    const node = create('div', 'progress-shape')
    node.role = 'progressbar'
    return node
  }

  /**
   * Compares the state before and after the new properties, then decides whether to draw anew,
   * jump or move.
   */
  override updateElement(props: PropertySet): void {
    this.purgeMyProp(props)
    // The old whole and value must be read before super.updateElement takes the new ones in.
    const { most } = this
    const { maxValue, value } = this.settings
    const isNew = !this.shape
    const { value: next, maxValue: _, ...looks } = props
    super.updateElement(props)
    // Nothing can be filled up to 0.
    if (this.settings.maxValue === 0) this.settings.maxValue = maxValue
    // A new value or whole alone needs no drawing, since show only changes the dashes of the shape
    // that is there.
    if (isNew || Object.keys(looks).some((name) => name in drawnWidgets.ProgressBar.properties)) this.draw()
    const isOtherValue = next !== undefined && this.settings.value !== value
    // The same value is another part of another whole.
    const isOtherWhole = this.most !== most
    // When only the whole changes and nothing moves, the shape jumps: 5 of 10 turned into 5 of 20
    // goes from a half to a quarter at once. During a movement it runs on to the new target
    // instead.
    if (isNew || (isOtherWhole && !isOtherValue && this.frame === undefined)) this.show(this.target)
    else if (isOtherValue || isOtherWhole)
      this.run(this.target, () =>
        this.sendEvent('endAnimation', { value: this.share * this.most, stopped: false }),
      )
  }

  /**
   * Jumps to the value without a movement. One that was under way is dropped, and its endAnimation
   * is not sent.
   */
  setValue(value: number): void {
    this.halt()
    this.settings.value = value
    this.show(this.target)
    this.client.mainFrame.sendEvents([this.changeEvent('value', value)])
  }

  /**
   * Freezes the shape where it stands and makes that its value: a share of 0.25 with a maxValue of
   * 200 gives 50. The new value goes out ahead of the event that names it.
   */
  stop(): void {
    if (this.frame === undefined) return
    this.halt()
    const value = this.share * this.most
    this.settings.value = value
    this.show(this.share)
    this.client.mainFrame.sendEvents([
      this.changeEvent('value', value),
      { obj: this.id, id: 'endAnimation', content: { value, stopped: true } },
    ])
  }

  /** Whoever edits the screen sees how the shape fills, and where it stands. */
  showEditor(): void {
    // Fills up to the whole first and then goes to the real value. No event tells of it.
    this.run(1, () => this.run(this.target))
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    // A frame that is still waiting would go on drawing in a closed element.
    this.halt()
    super.close(firstLevel, triggerAnimation)
  }

  /**
   * Without a maxValue the value itself is the share, from 0 to 1.
   */
  private get most(): number {
    return this.settings.maxValue ?? 1
  }

  /**
   * The share to show, kept within the shape: 15 of 10 gives 1, and a negative or missing value
   * gives 0.
   */
  private get target(): number {
    return Math.min(1, Math.max(0, (this.settings.value ?? 0) / this.most))
  }

  /**
   * Moves from the share that is shown now, so a run that replaces another goes on without a jump.
   * Only one run may be alive, hence the halt first.
   */
  private run(to: number, onEnd?: () => void): void {
    this.halt()
    const { duration, easing } = this.settings
    const from = this.share
    const time = wantsLessMotion() ? 0 : (duration ?? DURATION)
    const begin = performance.now()
    // What follows before the next frame begins here, such as a countdown that starts again.
    if (time === 0) this.show(to)
    const step = (now: number): void => {
      // The time of a frame can lie a little before begin, which would make this negative. After
      // 200 of 800 ms it is 0.25, and easeIn turns that into 0.015625 of the way.
      const passed = time > 0 ? Math.min(1, Math.max(0, (now - begin) / time)) : 1
      this.show(from + (to - from) * easings[easing ?? 'linear'](passed))
      if (passed < 1) {
        this.frame = requestAnimationFrame(step)
        return
      }
      // Cleared before onEnd, which may start the next run. Clearing it afterwards would lose the
      // frame of that run, and halt couldn't cancel it.
      this.frame = undefined
      onEnd?.()
    }
    this.frame = requestAnimationFrame(step)
  }

  /**
   * Stops without a word to onEnd, so whoever has something to tell does it after this.
   */
  private halt(): void {
    if (this.frame !== undefined) cancelAnimationFrame(this.frame)
    this.frame = undefined
  }

  private draw(): void {
    const { color, fill, path, strokeWidth, trailColor, trailWidth, type } = this.settings
    // The shape stands elsewhere in the page here, and this element holds nothing but the text.
    if (type === 'Path') {
      this.domObj.replaceChildren(this.text)
      this.shape = document.getElementById(path ?? '')?.querySelector('path') ?? null
      // With a length of 1 the dashes count in shares, however long the path really is.
      this.shape?.setAttribute('pathLength', '1')
      this.show(this.share)
      return
    }
    const width = strokeWidth ?? 1
    // The wider of the two lines sets the room, so that neither is cut off at the edge.
    const [height, line] = shapeOf(type, Math.max(width, trailWidth ?? 0))
    const isRound = type === 'Circle' || type === 'SemiCircle'
    const trail = trailColor || trailWidth ? [stroke(line, trailColor ?? '#eee', trailWidth ?? width)] : []
    this.shape = stroke(line, color ?? 'currentColor', width)
    // The filling belongs to the lowest line. On the shape it would cover the inner half of the
    // trail.
    if (fill) (trail[0] ?? this.shape).setAttribute('fill', fill)
    // A line may be stretched to the size of its box, while round shapes keep their proportions.
    const looks = { viewBox: `0 0 100 ${height}`, ...(!isRound && { preserveAspectRatio: 'none' }) }
    this.domObj.replaceChildren(createSvg('svg', looks, ...trail, this.shape), this.text)
    this.show(this.share)
  }

  /**
   * All that depends on the share is set here: dashes, colours, text and what screen readers hear.
   * Each frame of a run passes through it.
   */
  private show(share: number): void {
    this.share = share
    const { color, fromColor, textColor, textValue, toColor } = this.settings
    const { domObj, most, shape, text } = this
    // The colours are mixed only if both are written with #. A share of 0.25 then takes 25% of
    // toColor and the rest of fromColor.
    const hasColours = fromColor?.startsWith('#') && toColor?.startsWith('#')
    const shown = hasColours ? `color-mix(in srgb, ${toColor} ${share * 100}%, ${fromColor})` : color
    // One dash as long as the share, then a gap that is long enough for the rest.
    shape?.setAttribute('stroke-dasharray', `${share} 1`)
    if (shape && hasColours) shape.style.stroke = shown ?? ''
    text.style.color = textColor ?? (hasColours ? (shown ?? '') : '')
    // A whole above 1 shows the value itself, with one decimal up to 10: a quarter of 10 is 2.5, a
    // quarter of 200 is 50. Otherwise it is a percentage, 25.
    const number = most > 1 ? (share * most).toFixed(most <= 10 ? 1 : 0) : (share * 100).toFixed(0)
    text.textContent = (textValue ?? '').replace('@', () => number)
    Object.assign(domObj, {
      ariaValueMin: '0',
      ariaValueMax: String(most),
      ariaValueNow: String(share * most),
    })
  }
}

/** The height of a picture that is 100 wide, and the line in it. */
function shapeOf(type: string | null | undefined, width: number): [height: number, line: string] {
  // Half of a stroke lies outside its line, so the radius is smaller by that half: a width of 10
  // gives 45, and the circle reaches from 5 to 95 before its stroke.
  const radius = 50 - width / 2
  if (type === 'Circle')
    return [
      100,
      `M50,${width / 2} a${radius},${radius} 0 1 1 0,${2 * radius} a${radius},${radius} 0 1 1 0,${-2 * radius}`,
    ]
  if (type === 'SemiCircle') return [50, `M${width / 2},50 a${radius},${radius} 0 1 1 ${2 * radius},0`]
  return [width, `M0,${width / 2} L100,${width / 2}`]
}

const stroke = (line: string, colour: string, width: number): SVGPathElement =>
  createSvg('path', { d: line, stroke: colour, 'stroke-width': width, fill: 'none', pathLength: 1 })
