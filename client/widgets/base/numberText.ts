// What number a text means, and which one its field takes in the end. Numbers are texts with a point, so that "1.50" stays.

export interface NumberLimits {
  /** As the field's attributes give them. An empty text means no limit. */
  step: string
  min: string
  max: string
}

const TOLERANCE = 0.000001
/** That of the browser's language. */
const DECIMAL_SIGN = (1.5).toLocaleString().includes(',') ? ',' : '.'

/** The number of decimals that a step needs: 0.25 needs two. */
export function decimalsOf(step: string): number {
  if (step === 'any') return Infinity
  const text = String(Number(step) || 1)
  const exponent = /e-(\d+)$/.exec(text)?.[1]
  return exponent ? Number(exponent) : (text.split('.')[1]?.length ?? 0)
}

/**
 * The number that somebody means, with so many decimals at most: "€ 1.234,50" is "1234.50". Empty when there is no digit.
 *
 * Decimals follow the last separator. With three digits behind it, it parts thousands when it has come before, and where so many
 * decimals don't fit: "45.120" is a whole number, and an Italian price.
 */
export function readNumber(text: string, decimals: number): string {
  const sign = /^[^\d.,]*[-−]/.test(text) ? '-' : ''
  const typed = text.replace(/[^\d.,]/g, '')
  const [, before = typed, separator = '', behind = ''] = /^(.*)([.,])(\d*)$/.exec(typed) ?? []
  const hasNoDecimals = decimals === 0 || (decimals < 3 && separator !== DECIMAL_SIGN)
  const isThousand = hasNoDecimals && /^[1-9]\d{0,2}$/.test(before)
  const isWhole = behind.length === 3 && (isThousand || before.includes(separator))
  const whole = (isWhole ? typed : before).replace(/\D/g, '')
  const fraction = isWhole ? '' : behind.slice(0, decimals)
  return whole + fraction && `${sign}${whole}${fraction && `.${fraction}`}`
}

/** How a field shows the number. Other texts are empty there. */
export function shownNumber(number: string): string {
  return Number.isFinite(Number(number)) ? number.replace('.', DECIMAL_SIGN) : ''
}

/** The nearest number within the limits. Decimals are cut to the step. */
export function moveIntoLimits(number: string, { step, min, max }: NumberLimits): string {
  if (number === '') return ''
  const rounded = number.includes('.') ? cutToStep(number, Number(step), decimalsOf(step)) : number
  if (min !== '' && Number(rounded) < Number(min)) return min
  return max !== '' && Number(rounded) > Number(max) ? max : rounded
}

/** Rounds towards zero. */
function cutToStep(number: string, step: number, decimals: number): string {
  const rest = Number(number) % step
  const isStep = Math.abs(rest) <= TOLERANCE || Math.abs(Math.abs(rest) - step) <= TOLERANCE
  return isStep || Number.isNaN(rest) ? number : (Number(number) - rest).toFixed(decimals)
}
