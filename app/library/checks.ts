// Checks mail addresses, passwords and tax codes.

import type { TranslatableText } from '../../common/texts'
import { refusal } from './esitoFx'
import type { Esito } from './esitoFx'
import { inItalian } from './translation'

const NAME_PIECE = String.raw`[^<>()[\]\\.,;:@"\s]+`
const NAME = String.raw`${NAME_PIECE}(?:\.${NAME_PIECE})*|".+"`
const DOMAIN = String.raw`\[\d{1,3}(?:\.\d{1,3}){3}\]|(?:[a-z\d-]+\.)+[a-z]{2,}`
const EMAIL = new RegExp(`^(?:${NAME})@(?:${DOMAIN})$`, 'i')

export function checkRegularEmail(strEmail: string | null | undefined): boolean {
  return EMAIL.test(strEmail ?? '')
}

/** What a password must contain, and the name of each part in the message when it is missing. */
const PASSWORD_PARTS: readonly (readonly [part: RegExp, name: TranslatableText])[] = [
  [/[A-Z]/, { t: 'un carattere MAIUSCOLO' }],
  [/[a-z]/, { t: 'un carattere minuscolo' }],
  [/\d/, { t: 'un numero' }],
  [/[!@#$%^&*()\-_+<>]/, { t: 'un carattere speciale: ! @ # $ % ^ & * ( ) - _ + < >' }],
]

const TROPPO_CORTA = { t: 'La password deve essere lunga almeno @ln caratteri' }
const INCOMPLETA = { t: 'La password deve contenere almeno @parts' }

/** `ln`: the least number of characters. */
export function isCorrectPwd(strPwd: string, ln = 8, translate = inItalian): Esito {
  if (strPwd.length < ln) return refusal(translate(TROPPO_CORTA, { ln }))
  const missing = PASSWORD_PARTS.filter(([part]) => !part.test(strPwd)).map(([, name]) => translate(name))
  return missing.length > 0
    ? refusal(translate(INCOMPLETA, { parts: missing.join(', ') }))
    : { EsitoBool: true, Testo: '' }
}

const CODICE_CORTO = { t: 'Il codice fiscale deve essere lungo @n caratteri' }
const CODICE_ERRATO = { t: 'Il codice fiscale non è corretto' }
const TAX_CODE_LENGTH = 16
/** When two people would have the same code, some digits are replaced by letters. These stand for 0 to 9. */
const DIGIT_LETTERS = 'LMNPQRSTUV'
const DIGIT = `[\\d${DIGIT_LETTERS}]`
const PERSON_NAME = '(?:[A-Z][AEIOU][AEIOUX]|[B-DF-HJ-NP-TV-Z]{2}[A-Z])'
const TAX_CODE = new RegExp(
  `^${PERSON_NAME}{2}(${DIGIT}{2})([A-EHLMPR-T])(${DIGIT}{2})([A-MZ])(${DIGIT}{3})[A-Z]$`,
  'i',
)
const FEBRUARY = 'B'
const MONTHS_OF_31_DAYS = 'ACELMRT'
/** In a woman's code, this is added to the day of birth. */
const WOMAN = 40

/** Checks an Italian tax code, but not its last letter, which is a check sum. */
export function isCorrectCF(strCodFis: string, translate = inItalian): Esito {
  if (strCodFis.length !== TAX_CODE_LENGTH) return refusal(translate(CODICE_CORTO, { n: TAX_CODE_LENGTH }))
  const [, year, month, day, place, number] = TAX_CODE.exec(strCodFis.toUpperCase()) ?? []
  const isCorrect =
    year !== undefined &&
    isDayOfBirth(numberOf(day!), month!, numberOf(year)) &&
    numberOf(number!) >= (place === 'Z' ? 100 : 1)
  return isCorrect ? { EsitoBool: true, Testo: '' } : refusal(translate(CODICE_ERRATO))
}

function numberOf(digits: string): number {
  return Number(digits.replace(/[A-Z]/g, (letter) => String(DIGIT_LETTERS.indexOf(letter))))
}

function isDayOfBirth(written: number, month: string, year: number): boolean {
  const day = written > WOMAN ? written - WOMAN : written
  const last = month === FEBRUARY ? (year % 4 === 0 ? 29 : 28) : MONTHS_OF_31_DAYS.includes(month) ? 31 : 30
  return day >= 1 && day <= last
}
