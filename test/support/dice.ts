// Random programs that can be run again: the same seed rolls the same numbers. `PROGRAMS=500 SEED=1000 npx vitest run …`
// tries more of them than each run of the tests does.

/** One for each program. */
export function seeds(usual: number): number[] {
  const { PROGRAMS = usual, SEED = 1 } = process.env
  return Array.from({ length: Number(PROGRAMS) }, (_value, i) => Number(SEED) + i)
}

/** Rolls whole numbers below a limit. */
export function dice(seed: number): (limit: number) => number {
  let state = seed
  return (limit) => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return Math.floor((state / 2 ** 32) * limit)
  }
}
