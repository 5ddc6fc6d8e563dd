// What the user may type into a number field: the digits that its step allows, and nothing that is no number.

export interface NumberLimits {
  /** As the field's attributes have them; the empty text for none. */
  step: string
  min: string
  max: string
  /** Digits and sign at most; zero or less for no limit. */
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

/** True while the text needs at least one more digit to be a number. */
export function isIncomplete(text: string, { step }: NumberLimits): boolean {
  return text.endsWith('-') || (/[.,]$/.test(text) && decimalsOf(step) > 0)
}

/**
 * The typed text as a number with a point. Rounding to the step waits until all decimals are there, and the range
 * counts only for the finished edit: on the way to 15 stands a 1. `accepted` replaces a text that has grown too long.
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

/** The characters that may stand in a number with so many decimals. */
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

/** With its thousands parted and another separator behind it, "1.000" is a thousand; nothing for other texts. */
export function wholeThousands(text: string): string | undefined {
  return /^-?\d{1,3}(?:[.,]\d{3})+$/.test(text) ? text.replace(/[.,]/g, '') : undefined
}

/** The text of a number from elsewhere, such as "1.000,50", with a point for its decimals alone. */
export function withPoint(text: string): string {
  const [, whole = '', decimals] = /^(.*)[.,](\d*)$/.exec(text.trim()) ?? []
  return decimals === undefined ? text : `${wholeThousands(whole) ?? whole}.${decimals}`
}

/** Towards zero. */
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
