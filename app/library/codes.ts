// Makes first passwords and coupon codes that nobody can guess.

import { getRandomInt } from './numbers'

const LOWER_CASE = 'abcdefghijklmnopqrstuvwxyz'
const SYMBOLS = '!@#$&*()-_'
const UPPER_CASE = LOWER_CASE.toUpperCase()
const DIGITS = '1234567890'

/** The password contains a small letter, a capital, a symbol and a digit, in any order. */
export function getRandomPwd(ln = 8): string {
  const kinds = [LOWER_CASE, UPPER_CASE, SYMBOLS, DIGITS]
  if (ln < kinds.length) throw new Error(`A password has at least ${kinds.length} characters`)
  const places = Array.from({ length: ln }, (_, place) => place)
  const characters: string[] = []
  for (const kind of kinds) {
    const [place] = places.splice(getRandomInt(0, places.length - 1), 1)
    characters[place!] = drawn(kind)
  }
  for (const place of places) characters[place] = drawn(kinds.join(''))
  return characters.join('')
}

export function getCoupon(ln = 0): string {
  return Array.from({ length: ln }, () => drawn(UPPER_CASE + DIGITS)).join('')
}

function drawn(alphabet: string): string {
  return alphabet.charAt(getRandomInt(0, alphabet.length - 1))
}
