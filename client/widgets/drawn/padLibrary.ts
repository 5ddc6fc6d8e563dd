// The library for signatures. It is loaded when the first pad is seen.

import SignaturePad from 'signature_pad'
import type { Options } from 'signature_pad'
import type { Wrapped } from '../kit/wrappedWidget'

export interface PadSettings extends Pick<Options, (typeof LOOKS)[number]> {
  onBegin?: () => void
  onEnd?: () => void
}

const LOOKS = [
  'backgroundColor',
  'dotSize',
  'maxWidth',
  'minWidth',
  'penColor',
  'velocityFilterWeight',
] as const

export class Pad {
  private readonly canvas = document.createElement('canvas')
  private readonly pad: SignaturePad
  private settings: PadSettings

  constructor(
    private readonly box: HTMLElement,
    settings: PadSettings,
    readonly element: Wrapped,
  ) {
    this.settings = settings
    // The finger must draw, not scroll.
    this.canvas.style.touchAction = 'none'
    box.replaceChildren(this.canvas)
    this.pad = new SignaturePad(this.canvas, settings)
    this.pad.addEventListener('beginStroke', () => this.settings.onBegin?.())
    this.pad.addEventListener('endStroke', () => this.settings.onEnd?.())
    this.resize()
  }

  /** What is drawn stays, in the colour and width that it was drawn with. */
  change(changes: PadSettings): true {
    this.settings = { ...this.settings, ...changes }
    for (const name of LOOKS)
      if (changes[name] !== undefined) Object.assign(this.pad, { [name]: changes[name] })
    if (changes.backgroundColor) this.pad.redraw()
    return true
  }

  /** A canvas of another size is empty, so the strokes are drawn again. */
  resize(): void {
    const { clientHeight, clientWidth } = this.box
    const ratio = Math.max(1, devicePixelRatio)
    const [width, height] = [Math.round(clientWidth * ratio), Math.round((clientHeight || 150) * ratio)]
    if (this.canvas.width === width && this.canvas.height === height) return
    Object.assign(this.canvas, { width, height })
    Object.assign(this.canvas.style, { width: `${width / ratio}px`, height: `${height / ratio}px` })
    this.canvas.getContext('2d')?.scale(ratio, ratio)
    this.pad.redraw()
  }

  clear(): void {
    this.pad.clear()
  }

  isEmpty(): boolean {
    return this.pad.isEmpty()
  }

  picture(type: string): string {
    return this.pad.toDataURL(type)
  }

  destroy(): void {
    this.pad.off()
  }
}
