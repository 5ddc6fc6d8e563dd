/*
 * Checks placeOf against one table: absent places become the zero point, JSON text and nested or
 * long-named coordinates become numbers, half a position becomes undefined.
 */
import { expect, test } from 'vitest'
import { placeOf } from './places'

test.each([
  [undefined, { lat: 0, lng: 0 }],
  ['', { lat: 0, lng: 0 }],
  ['Via Roma 12', 'Via Roma 12'],
  ['{"lat":0,"lng":10.5}', { lat: 0, lng: 10.5 }],
  [{ latLng: { lat: 45, lng: 9 } }, { lat: 45, lng: 9 }],
  [
    { latitude: 45, longitude: 0 },
    { lat: 45, lng: 0 },
  ],
  [{ lat: 45 }, undefined],
  [12, undefined],
])('%j is the place %j', (given, place) => {
  expect(placeOf(given)).toEqual(place)
})
