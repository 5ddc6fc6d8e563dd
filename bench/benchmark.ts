// What a benchmark file exports: `export const benchmarks: Benchmark[]`.

export interface Benchmark {
  name: string
  /** The highest ratio that is good enough. */
  target: number
  run: () => Promise<Measurement>
}

export interface Measurement {
  /** Our time divided by that of the plain yardstick. Both are measured in this run. */
  ratio: number
  /** What else was measured: "longest frame 9 ms". */
  notes?: string
}

/** The middle one of the values. A single hiccup of the machine doesn't change it. */
export function median(values: readonly number[]): number {
  const sorted = [...values].sort((a, b) => a - b)
  return sorted[Math.floor(sorted.length / 2)] ?? Number.NaN
}
