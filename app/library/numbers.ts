// Numbers as people in the town write them, and random numbers.

const MOST_DECIMALS = 3
const RANDOM_RANGE = 2 ** 32

const formats = new Map<string, Intl.NumberFormat>()

/** 1234.5 is "1.234,50"; without `bDecimal` it is "1.234,5". `vFix`: the least number of decimals. */
export function formatNumToLocal(
  valore: number | null | undefined,
  bDecimal = false,
  vFix: number | null = 2,
): string {
  const fewest = bDecimal ? vFix || 2 : 0
  const most = Math.max(fewest, MOST_DECIMALS)
  const key = `${fewest} ${most}`
  let format = formats.get(key)
  if (!format) {
    format = new Intl.NumberFormat('it-IT', {
      minimumFractionDigits: fewest,
      maximumFractionDigits: most,
      // Otherwise Italian numbers would only be grouped from five digits on.
      useGrouping: 'always',
    })
    formats.set(key, format)
  }
  return format.format(valore || 0)
}

/** Fills the text with `z` on its left side. A `z` of several characters is repeated as a whole. */
export function pad(n: number | string, width: number, z = '0'): string {
  const text = String(n)
  return (z || '0').repeat(Math.max(0, width - text.length)) + text
}

/** Rounds half up to one decimal. */
export function roundOne(num: number | null | undefined): number {
  return Math.round((num || 0) * 10) / 10
}

/** Rounds half up to two decimals. */
export function roundTwo(num: number | null | undefined): number {
  return Math.round((num || 0) * 100) / 100
}

/** A number from `min` to `max`, both included. Nobody can predict it, so it is fit for codes and passwords. */
export function getRandomInt(min: number, max: number): number {
  const count = max - min + 1
  // Higher numbers are drawn again. Otherwise some results would come more often than others.
  const end = RANDOM_RANGE - (RANDOM_RANGE % count)
  for (;;) {
    const [drawn] = crypto.getRandomValues(new Uint32Array(1))
    if (drawn! < end) return min + (drawn! % count)
  }
}
