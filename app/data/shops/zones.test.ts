/*
 * Tries places against two neighbouring zones and against radii around a point at 45° north, 12°
 * east. A hundredth of a degree of latitude makes 1111 metres, so radii one metre apart show where
 * each limit lies. checkDestination still accepts a distance equal to the radius, whereas
 * nearbyShops leaves such a shop out.
 */
import { expect, test } from 'vitest'
import { checkDestination, isInZone, nearbyShops } from './zones'
import type { Territory } from './zones'

/**
 * WEST and EAST share the edge at longitude 12.1, so 12.05 lies only in the first and 12.15 only
 * in the second.
 */
const WEST = { FileXml: '45.0,12.0\n45.0,12.1\n45.1,12.1\n45.1,12.0' }
const EAST = { FileXml: '45.0,12.1\n45.0,12.2\n45.1,12.2\n45.1,12.1' }
const point = (Latitudine: number | null, Longitudine: number | null) => ({ Latitudine, Longitudine })

test('one zone is enough, and a zone without a text is none', () => {
  expect(isInZone([{ FileXml: null }, WEST, EAST], point(45.05, 12.15))).toBe(true)
  expect(isInZone([WEST], point(45.05, 12.15))).toBe(false)
  // Missing coordinates count as 0, 0, which is outside WEST.
  expect(isInZone([WEST], point(null, null))).toBe(false)
  expect(isInZone([], point(45.05, 12.05))).toBe(false)
})

const app = (Raggio: number | null, ...zone: Territory['zones']): Territory => ({
  ...point(45, 12),
  Raggio,
  zones: zone,
})

// A null radius counts as 0, so 1111 metres are too far. With zones the radius is ignored: a
// million metres don't help outside WEST, and one metre doesn't hurt inside it. Latitude 405 is 45
// plus a full turn and is refused before any distance is measured.
test.each([
  ['in the radius', point(45.01, 12), app(1111), [], ''],
  [
    'a metre too far',
    point(45.01, 12),
    app(1110),
    [],
    "L'indirizzo di consegna è troppo distante:<br>1111 mt.",
  ],
  ['no radius', point(45.01, 12), app(null), [], "L'indirizzo di consegna è troppo distante:<br>1111 mt."],
  ['in a zone of the app, whatever the radius', point(45.05, 12.05), app(1, WEST), [], ''],
  [
    'outside them',
    point(45.05, 12.15),
    app(1e6, WEST),
    [EAST],
    "L'app non è abilitata per consegnare nella tua zona",
  ],
  [
    'once around the earth',
    point(405, 12),
    app(1e6),
    [],
    "L'app non è abilitata per consegnare nella tua zona",
  ],
  [
    'outside those of the shop',
    point(45.05, 12.05),
    app(1e6),
    [EAST],
    'Il negozio non consegna nella tua zona',
  ],
  ['in both', point(45.05, 12.15), app(1, WEST, EAST), [EAST], ''],
] as const)('a delivery %s', (_name, to, tenant, shop, Testo) => {
  expect(checkDestination(to, tenant, shop)).toEqual({ EsitoBool: Testo === '', Testo })
})

test('shops at the very radius are too far', () => {
  const shops = [point(45.01, 12), point(45, 12.01), point(null, null)]
  const near = (Raggio: number): number[] =>
    nearbyShops(shops, { Lat: 45, Lng: 12, Raggio }).map(({ distance }) => distance)
  // The distances are 1111 and 786. A radius of 1111 drops the first shop, and 786 drops both. The
  // shop without coordinates is measured from 0, 0 and stays out each time.
  expect([near(1112), near(1111), near(786)]).toEqual([[1111, 786], [786], []])
})
