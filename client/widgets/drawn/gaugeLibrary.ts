// The gauges' library. It is loaded when the first gauge is seen. It only draws: size, ticks and what screen readers hear
// come from here.

import { LinearGauge, RadialGauge } from 'canvas-gauges'
import type { CanvasGauge } from 'canvas-gauges'
import { isNull } from '../../../common/values'
import type { GaugeSettings } from './gauge'
import { ticksOf } from './gaugeTicks'

const MAX_ZOOM = 5

export class Gauge {
  private readonly canvas = document.createElement('canvas')
  private readonly drawn: CanvasGauge

  constructor(
    private readonly box: HTMLElement,
    private readonly meter: HTMLElement,
    private settings: GaugeSettings,
    isStill: boolean,
  ) {
    box.replaceChildren(this.canvas)
    // The type only chooses the class, so it is kept out of what the library gets as options.
    const { type, ...options } = settings
    // Whatever isn't 'linear' is round, a missing type too.
    const kind = type === 'linear' ? LinearGauge : RadialGauge
    // Later entries win over earlier ones: the replacement for a missing value and the measured
    // size must stay behind the options.
    this.drawn = new kind({
      renderTo: this.canvas,
      ...(isStill && { animation: false }),
      ...options,
      // The needle would show a value that is missing as 0.
      ...(isNull(options.value) && { value: options.minValue ?? 0, needle: false, valueBox: false }),
      ...this.size(),
      majorTicks: options.majorTicks ?? ticksOf(options),
    })
    this.drawn.draw()
    this.tell()
  }

  /** Another type needs a new gauge, and so does a setting that is taken away. */
  change({ type, ...changes }: GaugeSettings): boolean {
    // The value goes its own way, by the setter below, and not with the options.
    const { value, ...options } = changes
    // This leaves before the settings are touched, so a refused change has no effect here.
    if (type !== undefined || Object.values(changes).includes(null)) return false
    // A gauge built without a value has its needle and value box switched off, and setting a value
    // wouldn't bring them back.
    if (value !== undefined && isNull(this.settings.value)) return false
    this.settings = { ...this.settings, ...changes }
    const hasNewRange = 'minValue' in changes || 'maxValue' in changes
    // A change of nothing but the value skips the update. The size is worked out again because a
    // zoom may be among the options.
    if (Object.keys(options).length > 0)
      this.drawn.update({
        ...options,
        ...this.size(),
        ...(hasNewRange && { majorTicks: this.settings.majorTicks ?? ticksOf(this.settings) }),
      })
    // This comes after the update, so that the value meets the new range and not the old one.
    if (!isNull(value)) this.drawn.value = value
    this.tell()
    return true
  }

  resize(): void {
    const { height, width } = this.size()
    const { options } = this.drawn
    // The same size again would only cost a drawing.
    if (options.width !== width || options.height !== height) this.drawn.update({ height, width })
  }

  destroy(): void {
    this.drawn.destroy()
  }

  /**
   * A width or height that is set wins, and isn't zoomed. Otherwise the box counts, times its
   * zoom: 200 wide with a zoom of 1.5 gives 300. A box without a size, such as a hidden one,
   * counts as 100.
   */
  private size(): { height: number; width: number } {
    const { height, width, zoomX, zoomY } = this.settings
    return {
      width: width ?? (this.box.clientWidth || 100) * zoomOf(zoomX),
      height: height ?? (this.box.clientHeight || 100) * zoomOf(zoomY),
    }
  }

  /**
   * Screen readers get the value with its units, such as "42 km", and a dash when there is none.
   * It reads the settings, so it has to run after they are replaced.
   */
  private tell(): void {
    const { maxValue, minValue, title, units, value } = this.settings
    Object.assign(this.meter, {
      ariaValueMin: String(minValue ?? 0),
      ariaValueMax: String(maxValue ?? 100),
      ariaValueNow: String(value ?? 0),
      ariaValueText: isNull(value) ? '–' : [value, units].filter((part) => !isNull(part)).join(' '),
    })
    if (title) this.meter.ariaLabel = title
  }
}

/**
 * Keeps a zoom between 1 and 5: 0.5 becomes 1, 8 becomes 5, and a missing one is 1.
 */
const zoomOf = (zoom: number | null | undefined): number => Math.min(MAX_ZOOM, Math.max(1, zoom ?? 1))
