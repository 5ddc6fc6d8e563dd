// The parts of a card: how people write each of them, and what can be wrong with it.

import { hasRightChecksum } from '../testCards'

export interface FieldError {
  type: 'validation_error'
  code: string
  message: string
}

/**
 * The functions take bare digits, without the spaces and slashes that write adds. Callers ask for
 * the problem only once leastDigits is reached.
 */
interface CardPart {
  label: string
  placeholder: string
  mostDigits: number
  /** With fewer digits the part isn't complete yet. */
  leastDigits: number
  incomplete: FieldError
  write: (digits: string) => string
  /** What is wrong with a complete part. */
  problem: (digits: string) => FieldError | null
}

export const PARTS = {
  number: {
    label: 'Numero della carta',
    placeholder: '1234 1234 1234 1234',
    mostDigits: 16,
    leastDigits: 16,
    incomplete: error('incomplete_number', 'Il numero della carta è incompleto.'),
    // The lookahead puts a space only before a further digit: "42424" becomes "4242 4", but "4242"
    // stays. A trailing space would come back whenever somebody deletes it.
    write: (digits) => digits.replace(/\d{4}(?=\d)/g, '$& '),
    problem: (digits) =>
      hasRightChecksum(digits) ? null : error('invalid_number', 'Il numero della carta non è valido.'),
  },
  expiry: {
    label: 'Scadenza',
    placeholder: 'MM / AA',
    mostDigits: 4,
    leastDigits: 4,
    incomplete: error('incomplete_expiry', 'La data di scadenza della carta è incompleta.'),
    // No month begins with 2 to 9, so "5" becomes "05". The slash waits for the third digit: "12"
    // stays, "129" becomes "12 / 9".
    write: (digits) => digits.replace(/^[2-9]/, '0$&').replace(/^\d\d(?=\d)/, '$& / '),
    problem: (digits) => {
      const { month, year } = readExpiry(digits)
      if (month < 1 || month > 12) return error('invalid_expiry_month', 'Il mese di scadenza non è valido.')
      // Months count from 0 in Date, so this is the first day of the month after the expiry: 12 /
      // 99 gives 1 January 2100. The card is good through its last month.
      const isPast = new Date(year, month) <= new Date()
      return isPast ? error('invalid_expiry_year_past', 'La carta è scaduta.') : null
    },
  },
  cvc: {
    label: 'Codice di sicurezza',
    placeholder: 'CVC',
    mostDigits: 4,
    leastDigits: 3,
    incomplete: error('incomplete_cvc', 'Il codice di sicurezza della carta è incompleto.'),
    write: (digits) => digits,
    problem: () => null,
  },
} satisfies Record<string, CardPart>

export type PartName = keyof typeof PARTS

/**
 * Two digits of month and two of year: "1299" gives month 12 and year 2099.
 */
export function readExpiry(digits: string): { month: number; year: number } {
  return { month: Number(digits.slice(0, 2)), year: 2000 + Number(digits.slice(2)) }
}

function error(code: string, message: string): FieldError {
  return { type: 'validation_error', code, message }
}
