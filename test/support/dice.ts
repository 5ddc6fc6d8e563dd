// Random tests that can be repeated: the same seed gives the same numbers. `PROGRAMS=500 SEED=1000 npx vitest run …`
// runs more of them than usual.

/** A seed for each random test. */
export function seeds(usual: number): number[] {
  const { PROGRAMS = usual, SEED = 1 } = process.env
  return Array.from({ length: Number(PROGRAMS) }, (_value, i) => Number(SEED) + i)
}

/** Makes a function that gives random whole numbers below a limit. */
export function dice(seed: number): (limit: number) => number {
  let state = seed
  return (limit) => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return Math.floor((state / 2 ** 32) * limit)
  }
}
