// Finds addresses of the invented town, by their text or by a position.

import { STREETS, TOWN } from './streets'
import type { Place, Position, Street } from './streets'

export interface Address {
  street: Street
  /** Missing when the whole street is meant. */
  number?: number
  position: Position
}

/** Metres between two house numbers. Even numbers are on the other side of the street. */
const METRES_A_NUMBER = 6
const HOUSE_DISTANCE = 12
const METRES_A_DEGREE = 111_320
const EAST_METRES_A_DEGREE = METRES_A_DEGREE * Math.cos((TOWN.centre.lat * Math.PI) / 180)

export function toPosition([east, north]: Place): Position {
  const { lat, lng } = TOWN.centre
  return {
    lat: Number((lat + north / METRES_A_DEGREE).toFixed(6)),
    lng: Number((lng + east / EAST_METRES_A_DEGREE).toFixed(6)),
  }
}

export function toPlace({ lat, lng }: Position): Place {
  return [(lng - TOWN.centre.lng) * EAST_METRES_A_DEGREE, (lat - TOWN.centre.lat) * METRES_A_DEGREE]
}

/** The address of a house. A number that is too high gives the last house of the street. */
export function addressAt(streetName: string, number?: number): Address {
  const street = STREETS.find(({ name }) => name === streetName)
  if (!street) throw new Error(`There is no ${streetName} in ${TOWN.name}`)
  return addressOn(street, number)
}

/** The addresses that a typed text can mean, the best one first. The text may contain a house number. */
export function searchAddresses(text: string): Address[] {
  const words = wordsOf(text)
  const number = Number.parseInt(words.find((word) => /^\d{1,4}[a-z]?$/.test(word)) ?? '', 10) || undefined
  const names = words.filter((word) => !/^\d/.test(word) && !isTownName(word))
  if (names.length === 0) return []
  const matches = STREETS.flatMap((street) => {
    const parts = wordsOf(street.name)
    const found = names.filter((name) => parts.some((part) => part.startsWith(name)))
    return found.length === names.length
      ? { street, exact: parts.filter((part) => names.includes(part)).length }
      : []
  })
  return matches.sort((a, b) => b.exact - a.exact).map(({ street }) => addressOn(street, number))
}

/** Whether the text only names the town or its country. */
export function namesTown(text: string): boolean {
  const words = wordsOf(text)
  return words.length > 0 && words.every(isTownName)
}

/** The nearest house. Null when the position is far from all streets. */
export function nearestAddress(position: Position, within = 300): Address | null {
  const place = toPlace(position)
  let nearest: Address | null = null
  let least = within
  for (const street of STREETS) {
    for (let number = 1; number <= lastNumber(street); number++) {
      const distance = between(place, housePlace(street, number))
      if (distance >= least) continue
      least = distance
      nearest = addressOn(street, number)
    }
  }
  return nearest
}

function addressOn(street: Street, number?: number): Address {
  if (number === undefined)
    return { street, position: toPosition(along(street.line, lengthOf(street.line) / 2).place) }
  const known = Math.min(number, lastNumber(street))
  return { street, number: known, position: toPosition(housePlace(street, known)) }
}

function lastNumber({ line }: Street): number {
  return Math.trunc(lengthOf(line) / METRES_A_NUMBER)
}

function housePlace({ line }: Street, number: number): Place {
  const { place, direction } = along(line, (number - 0.5) * METRES_A_NUMBER)
  const side = number % 2 === 0 ? -HOUSE_DISTANCE : HOUSE_DISTANCE
  return [place[0] - direction[1] * side, place[1] + direction[0] * side]
}

/** The point after so many metres of the line, and the direction that the line has there. */
function along(line: readonly Place[], metres: number): { place: Place; direction: Place } {
  let left = metres
  for (const [index, end] of line.entries()) {
    const start = line[index - 1]
    if (!start) continue
    const length = between(start, end)
    if (left <= length || index === line.length - 1) {
      const direction: Place = [(end[0] - start[0]) / length, (end[1] - start[1]) / length]
      const run = Math.min(left, length)
      return { place: [start[0] + direction[0] * run, start[1] + direction[1] * run], direction }
    }
    left -= length
  }
  throw new Error('A street needs two points')
}

function lengthOf(line: readonly Place[]): number {
  return line.reduce((sum, place, index) => sum + (index > 0 ? between(line[index - 1]!, place) : 0), 0)
}

function between(a: Place, b: Place): number {
  return Math.hypot(a[0] - b[0], a[1] - b[1])
}

const TOWN_WORDS: ReadonlySet<string> = new Set([
  ...wordsOf(TOWN.name),
  TOWN.province.toLowerCase(),
  'italia',
  'italy',
])

function isTownName(word: string): boolean {
  return TOWN_WORDS.has(word)
}

/** The words in lower case, without accents and punctuation. */
function wordsOf(text: string): string[] {
  return text
    .normalize('NFD')
    .replaceAll(/\p{M}/gu, '')
    .toLowerCase()
    .split(/[^a-z0-9]+/)
    .filter((word) => word !== '')
}
