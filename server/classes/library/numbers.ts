// Numbers as the town writes them, and random ones.

const MOST_DECIMALS = 3
const RANDOM_RANGE = 2 ** 32

const formats = new Map<string, Intl.NumberFormat>()

/** 1234.5 is "1.234,50", and "1.234,5" without `bDecimal`. `vFix`: fewest decimals. */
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
      // By themselves Italian numbers are only grouped from five digits on.
      useGrouping: 'always',
    })
    formats.set(key, format)
  }
  return format.format(valore || 0)
}

/** Fills the text up on its left. A filler of several characters is repeated whole. */
export function pad(n: number | string, width: number, z = '0'): string {
  const text = String(n)
  return (z || '0').repeat(Math.max(0, width - text.length)) + text
}

/** Half up. */
export function roundOne(num: number | null | undefined): number {
  return Math.round((num || 0) * 10) / 10
}

/** Half up. */
export function roundTwo(num: number | null | undefined): number {
  return Math.round((num || 0) * 100) / 100
}

/** Both ends may come out. Nobody can foresee the number: codes and passwords are made of these. */
export function getRandomInt(min: number, max: number): number {
  const count = max - min + 1
  // Beyond the last whole round some numbers would come out more often.
  const end = RANDOM_RANGE - (RANDOM_RANGE % count)
  for (;;) {
    const [drawn] = crypto.getRandomValues(new Uint32Array(1))
    if (drawn! < end) return min + (drawn! % count)
  }
}
