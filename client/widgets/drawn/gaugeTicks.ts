interface Range {
  readonly minValue?: number | null
  readonly maxValue?: number | null
}

const STEPS = 5

/** Six ticks, evenly between both ends, with as many decimals as the range needs. */
export function ticksOf({ minValue, maxValue }: Range): string[] {
  const [least, most] = [minValue ?? 0, maxValue ?? 100]
  const step = Math.abs(most - least) / STEPS
  const decimals = step >= 2 || Number.isInteger(step) ? 0 : 1 - Math.floor(Math.log10(step))
  return Array.from({ length: STEPS + 1 }, (_, at) =>
    String(Number((least + (at * (most - least)) / STEPS).toFixed(decimals))),
  )
}
