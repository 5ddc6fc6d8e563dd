/*
 * Checks the address search against the town's own STREETS, from text to address and from position
 * back to house. The expected names and numbers depend on that list, so a change of a street can
 * break them.
 */
import { expect, test } from 'vitest'
import { addressAt, nearestAddress, searchAddresses, toPosition } from './addresses'
import { STREETS } from './streets'

const found = (text: string): (string | number | undefined)[][] =>
  searchAddresses(text).map(({ street, number }) => [street.name, number])

test.each<[string, (string | number | undefined)[][]]>([
  ['via ro', [['Via Roma', undefined]]],
  ['ROMA 12', [['Via Roma', 12]]],
  ['Via Roma 12, 00010, Borgochiaro (BC)', [['Via Roma', 12]]],
  ['corso italia 5b', [['Corso Italia', 5]]],
  ['mercato', [['Piazza del Mercato', undefined]]],
  ["dell'ospedale", [["Via dell'Ospedale", undefined]]],
  ['Via Roma 12, 00185, Roma (RM)', []],
  ['Borgochiaro', []],
])('"%s" means %j', (text, expected) => {
  expect(found(text)).toEqual(expected)
})

test('each house is found again by its position', () => {
  for (const { name } of STREETS) {
    const { position } = addressAt(name, 7)
    expect(nearestAddress(position)).toMatchObject({ street: { name }, number: 7, position })
  }
  // This point lies about 12.7 kilometres from the centre, far beyond the default limit of 300
  // metres.
  expect(nearestAddress(toPosition([9000, 9000]))).toBeNull()
})

test('the houses of a street stand on both sides in their order', () => {
  const [one, two, three] = [1, 2, 3].map((number) => addressAt('Via Roma', number).position)
  expect(one!.lat).toBeGreaterThan(two!.lat)
  expect(two!.lat).toBeGreaterThan(three!.lat)
  expect(one!.lng).toBe(three!.lng)
  expect(one!.lng).not.toBe(two!.lng)
  // With 6 metres a number, 172 means that Via Roma is at least 1032 but less than 1038 metres
  // long.
  expect(addressAt('Via Roma', 9999).number).toBe(172)
})
