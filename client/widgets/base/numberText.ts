// The texts that a user may type into a number field: as many digits as its step allows, and nothing else.

export interface NumberLimits {
  /** The field's limits as its attributes give them. An empty text means no limit. */
  step: string
  min: string
  max: string
  /** The most characters of number and sign. 0 or less: no limit. */
  maxLength: number
}

const TOLERANCE = 0.000001

/** The number of decimals that a step needs: 0.25 needs two. */
export function decimalsOf(step: string): number {
  if (step === 'any') return Infinity
  const text = String(Number(step) || 1)
  const exponent = /e-(\d+)$/.exec(text)?.[1]
  return exponent ? Number(exponent) : (text.split('.')[1]?.length ?? 0)
}

/** Whether the text needs another digit to be a number. */
export function isIncomplete(text: string, { step }: NumberLimits): boolean {
  return text.endsWith('-') || (/[.,]$/.test(text) && decimalsOf(step) > 0)
}

/**
 * The typed text as a number with a point. It is rounded to the step only when all decimals are there. The range counts
 * only at the end of the edit, since a 1 comes before 15. `accepted`: the earlier text, which replaces one that is too
 * long.
 */
export function cleanNumberText(
  typed: string,
  limits: NumberLimits,
  { isFinal = false, accepted = '' }: { isFinal?: boolean; accepted?: string } = {},
): string {
  const decimals = decimalsOf(limits.step)
  let text = keepNumber(typed, decimals).replace(/\.$/, '')
  const kept = text.split('.')[1]?.length ?? 0
  if (kept > 0 && (isFinal || kept === decimals)) text = roundToStep(text, Number(limits.step), decimals)
  if (isFinal) text = clamp(text, limits)
  const longest = limits.maxLength + (text.includes('.') ? 1 : 0)
  if (limits.maxLength > 0 && text.length > longest) return accepted || text.slice(-longest)
  return text
}

/** Removes all characters that can't stand in a number with so many decimals. */
export function keepNumber(typed: string, decimals: number): string {
  let text = ''
  let afterSeparator = 0
  let hasSeparator = false
  for (const char of typed) {
    if (char === '-' && text === '') {
      text = char
    } else if (/\d/.test(char)) {
      if (!hasSeparator || ++afterSeparator <= decimals) text += char
    } else if ((char === '.' || char === ',') && !hasSeparator) {
      hasSeparator = true
      if (decimals > 0) text += '.'
    }
  }
  return text
}

/** "1.000" with another separator after it is a thousand, written with its groups. Nothing for other texts. */
export function wholeThousands(text: string): string | undefined {
  return /^-?\d{1,3}(?:[.,]\d{3})+$/.test(text) ? text.replace(/[.,]/g, '') : undefined
}

/**
 * A number from elsewhere, such as "1.000,50", with a point before its decimals and no other separators. In "1.234", the point
 * can only part thousands where there are no `decimals`.
 */
export function withPoint(text: string, decimals = Infinity): string {
  const number = text.replace(/[\s\p{Sc}]/gu, '')
  const isWhole = /^-?[1-9]\d{0,2}([.,])\d{3}(\1\d{3})*$/.exec(number)
  if (isWhole && (isWhole[2] || decimals === 0)) return number.replace(/[.,]/g, '')
  const [, whole = '', fraction] = /^(.*)[.,](\d*)$/.exec(number) ?? []
  return fraction === undefined ? text : `${wholeThousands(whole) ?? whole}.${fraction}`
}

/** Rounds towards zero. */
function roundToStep(text: string, step: number, decimals: number): string {
  const rest = Number(text) % step
  const isStep = Math.abs(rest) <= TOLERANCE || Math.abs(Math.abs(rest) - step) <= TOLERANCE
  return isStep || Number.isNaN(rest) ? text : (Number(text) - rest).toFixed(decimals)
}

function clamp(text: string, { min, max }: NumberLimits): string {
  if (text === '') return text
  if (min !== '' && Number(text) < Number(min)) return min
  return max !== '' && Number(text) > Number(max) ? max : text
}
