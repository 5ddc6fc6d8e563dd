/*
 * Feeds small made-up answers of the maps service to getIndirizzoFromLocation and compares the
 * five parts of the address that come out. Each case is written as a short text, which found turns
 * into the components of a place. The last test covers an empty answer and the way back from parts
 * to text.
 */
import { expect, test } from 'vitest'
import { openSession } from '../../../test/support/session'
import { getIndirizzoFromLocation, addressText } from './indirizzo'

const { session } = openSession()

/** "route=Via Roma; street_number=" */
function found(components: string) {
  const indirizzo = getIndirizzoFromLocation(session, [
    {
      formatted_address: 'Via Roma 12, Lago',
      geometry: { location: { lat: 45, lng: 12 } },
      address_components: components.split('; ').map((component) => {
        // Commas on the left separate several types of one component. Nothing after the equals
        // sign gives an empty name.
        const [types = '', short_name = ''] = component.split('=')
        return { types: types.split(','), short_name }
      }),
    },
  ])
  const { Indirizzo, Civico, Cap, Citta, Provincia } = indirizzo!
  return [Indirizzo, Civico, Cap, Citta, Provincia]
}

// Without a street, the whole address takes its place. An empty locality gives way to the spare
// component, and a route counts only as the first type.
test.each([
  [
    'route= Via Roma ; street_number=12; postal_code=00100; locality=Roma; administrative_area_level_2=RM',
    ['Via Roma', '12', '00100', 'Roma', 'RM'],
  ],
  ['street_number=', ['Via Roma 12, Lago', 'SN', null, null, null]],
  ['establishment=Stazione; route=Via Po', ['Via Po', null, null, null, null]],
  ['route=Via Po; establishment=Stazione', ['Via Po', null, null, null, null]],
  ['establishment=Stazione', ['Stazione', null, null, null, null]],
  ['administrative_area_level_3=Comune; locality=Borgo', ['Via Roma 12, Lago', null, null, 'Borgo', null]],
  ['locality=; administrative_area_level_3=Comune', ['Via Roma 12, Lago', null, null, 'Comune', null]],
  ['political,route=Via Po', ['Via Roma 12, Lago', null, null, null, null]],
])('%s', (components, parts) => {
  expect(found(components)).toEqual(parts)
})

test('without a place there is no address, and its text leaves out a number that the house lacks', () => {
  expect(getIndirizzoFromLocation(session, [])).toBeNull()
  const parts = { Indirizzo: 'Via Roma', Cap: '00100', Citta: 'Roma', Provincia: 'RM' }
  expect(addressText({ ...parts, Civico: '12' })).toBe('Via Roma 12, 00100, Roma (RM)')
  expect(addressText({ ...parts, Civico: 'SN' })).toBe('Via Roma, 00100, Roma (RM)')
})
