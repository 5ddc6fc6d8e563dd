// The package has no types.

declare module 'canvas-gauges' {
  export interface GaugeOptions {
    renderTo: HTMLCanvasElement
    width: number
    height: number
    /**
     * Further options are allowed under any name, but unchecked.
     */
    [name: string]: unknown
  }
  export interface CanvasGauge {
    /**
     * Read only: changes go through `update`, while the value can be set directly.
     */
    readonly options: Readonly<GaugeOptions>
    value: number
    draw(): void
    update(options: Partial<GaugeOptions>): void
    destroy(): void
  }
  export const LinearGauge: new (options: GaugeOptions) => CanvasGauge
  export const RadialGauge: new (options: GaugeOptions) => CanvasGauge
}
