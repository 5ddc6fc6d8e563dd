// Which address the map hands over, whatever the user does while the maps service still thinks.

import { expect, test, vi } from 'vitest'
import { openSession } from '../../../test/support/session'
import { Gmap } from '../../../runtime/view/widgets/gmap'
import type { FoundPlace, MapPlace } from '../../../runtime/view/widgets/gmap'
import { register } from '../../app'
import { Indirizzo } from '../../data/accounts/indirizzo'
import { Main } from '../navigation/main'
import type { GoogleMaps } from './addressPicker'
import { PATIENCE } from '../../../test/support/patience'

const { session } = openSession({ register })
await session.application.classes.loadAll()
/**
 * The screen hands its result to Main.pop as the third argument. With pop replaced nothing
 * navigates, and save reads the address from the recorded call.
 */
const pop = vi.spyOn(Main, 'pop').mockImplementation(() => undefined)
const popup = vi.spyOn(session, 'popup').mockResolvedValue(0)

/**
 * The latitude keeps onLoad from looking this address up: it then only asks for the town. 44.1
 * also differs from each latitude that placesFor gives.
 */
const ROMA = {
  Completo: 'Via Roma 1',
  Indirizzo: 'Via Roma',
  Civico: '1',
  Latitudine: 44.1,
  Longitudine: 10.1,
}
const TOWN = { Citta: 'Borgochiaro', Provincia: 'BC', Cap: '00010' }

/** "Via Dante 5": houses stand at the latitude of their number. */
function placesFor(place: MapPlace): FoundPlace[] {
  // A tap on the map comes as coordinates, and all of them lead to the same house.
  const text = typeof place === 'string' ? place : 'Via del Ponte 9'
  // The street matches lazily, so that a number at its end goes into the second group. "Via Dante
  // 5, 00010, Borgochiaro (BC)" gives "Via Dante" and "5", and what follows the comma is dropped.
  const [, street = '', number] = /^(Via \w+(?: \w+)*?)(?: (\d+))?(?:,.*)?$/.exec(text) ?? []
  // An empty list is an answer: the service found nothing. Silence is undefined instead, and the
  // screen treats the two differently.
  if (!street) return []
  const component = (type: string, short_name: string) => ({ types: [type], short_name, long_name: '' })
  // A street without a number lies at 0.5 and not at 0, because showAddress takes a latitude of 0
  // for a missing position.
  return [
    {
      formatted_address: `${street} ${number ?? ''}, Italia`,
      geometry: { location: { lat: Number(number ?? 0.5), lng: 10 } },
      address_components: [
        component('route', street),
        ...(number ? [component('street_number', number)] : []),
        component('locality', TOWN.Citta),
        component('administrative_area_level_2', TOWN.Provincia),
        component('postal_code', TOWN.Cap),
      ],
      place_id: '',
      types: [],
    },
  ]
}

const geocode = vi.spyOn(Gmap.prototype, 'geocodeLocation')

/**
 * The mocks are shared by all tests, so the calls of earlier screens are cleared here. Otherwise
 * save could return the address of a screen opened before.
 */
function open(known: Partial<Indirizzo> = { ...ROMA, ...TOWN }): GoogleMaps {
  pop.mockClear()
  popup.mockClear()
  const objIndirizzo = new Indirizzo(session, known)
  return session.createView('GoogleMaps', { objIndirizzo }).show() as GoogleMaps
}

/**
 * Presses the save button and tells how that ended: the main fields of the address if the screen
 * closed with one, and otherwise the messages shown since the screen was opened.
 */
async function save(screen: GoogleMaps) {
  const { btnSave } = screen.page.header.navbar.buttons
  await btnSave.onClick!({}, btnSave)
  const [[, , info] = []] = pop.mock.calls
  if (!info) return popup.mock.calls.map(([options]) => 'message' in options && options.message)
  const { Completo, Civico, Latitudine } = (info as { objIndirizzo: Indirizzo }).objIndirizzo
  return { Completo, Civico, Latitudine }
}

const fieldsOf = ({ page }: GoogleMaps) => page.footer.form
const searchOf = ({ page }: GoogleMaps) => page.content.finder.search.field

test('the address that the user has typed or tapped last is the one that is saved', async () => {
  geocode.mockImplementation((place) => Promise.resolve(placesFor(place)))
  const unchanged = open()
  expect(await save(unchanged)).toMatchObject({
    Completo: 'Via Roma 1, 00010, Borgochiaro (BC)',
    Civico: '1',
  })

  const typed = open()
  // Only the text changes, and no onChange follows. So takeTyped has to notice that it differs
  // from the address shown, and look it up before saving.
  searchOf(typed).filter = 'Via Dante 5'
  expect(await save(typed)).toMatchObject({ Completo: 'Via Dante 5, 00010, Borgochiaro (BC)', Latitudine: 5 })

  const numbered = open()
  // The position must follow the new number: positionOf asks for "Via Roma 7" and gets latitude 7
  // in place of 44.1.
  fieldsOf(numbered).Civico.item.field.value = '7'
  expect(await save(numbered)).toMatchObject({ Civico: '7', Latitudine: 7 })

  const tapped = open()
  let answerFirst: (places: FoundPlace[]) => void = () => undefined
  // Holds one question open until answerFirst is called, so that its answer arrives after the
  // second tap. By then lookups has moved on, and lookUp drops "Via Verdi 3" in favour of the
  // later question.
  geocode.mockImplementationOnce(() => new Promise((resolve) => (answerFirst = resolve)))
  const { map } = tapped.page.content.finder
  map.onClick!({ lat: 1, lng: 1 }, map)
  map.onClick!({ lat: 2, lng: 2 }, map)
  answerFirst(placesFor('Via Verdi 3'))
  expect(await save(tapped)).toMatchObject({ Completo: 'Via del Ponte 9, 00010, Borgochiaro (BC)' })
})

test('an address that nobody finds is not saved in place of another', async () => {
  geocode.mockImplementation((place) => Promise.resolve(placesFor(place)))
  const screen = open()
  searchOf(screen).filter = 'Atlantide'
  expect(await save(screen)).toEqual(["Impossibile recuperare l'indirizzo"])
  // Without any text there is nothing to look up, so save goes straight on to the empty parts.
  expect(await save(open({}))).toEqual(["Compila tutti i campi dell'indirizzo"])
})

test.each(['typed', 'chosen'])('a %s street without a number is saved once that was read', async (how) => {
  geocode.mockImplementation((place) => Promise.resolve(placesFor(place)))
  const screen = open({})
  const search = searchOf(screen)
  // The field accepts the text when the user leaves it for the button.
  search.filter = search.value = 'Via Dante'
  const shown = search.onChange!({}, search)
  // In the typed case the lookup still runs when the button is pressed, and takeTyped has to wait
  // for it. In the chosen case the address is already shown.
  if (how === 'chosen') await shown
  const select = vi.spyOn(fieldsOf(screen).Civico.item.field, 'setSelection')
  expect(await save(screen)).toEqual([expect.stringContaining('Manca il numero civico')])
  // What he types now takes the place of "SN".
  expect(select).toHaveBeenCalledWith(0, 2)
  // The first save has put "SN" into the address as its number, so the same check now lets it
  // pass.
  expect(await save(screen)).toMatchObject({ Completo: 'Via Dante, 00010, Borgochiaro (BC)', Civico: 'SN' })
})

test('a tap on the street leads to the field where it can be typed', () => {
  geocode.mockImplementation((place) => Promise.resolve(placesFor(place)))
  const screen = open({})
  const focus = vi.spyOn(searchOf(screen), 'focus')
  const { item } = fieldsOf(screen).Indirizzo
  item.onClick!({}, item)
  expect(focus).toHaveBeenCalled()
})

test('where the maps service stays silent the address is typed, and has no position', async () => {
  // An immediate undefined counts as silence just like the timeout in patiently, so the test
  // needn't wait that long.
  geocode.mockImplementation(() => Promise.resolve(undefined))
  const screen = open({})
  const fields = fieldsOf(screen)
  await vi.waitFor(() => expect(fields.Indirizzo.item.field.disabled).toBe(false), PATIENCE)
  const values = { Indirizzo: 'Via Po', Citta: 'Borgo', Provincia: 'BC', Cap: '00010' } as const
  for (const [name, value] of Object.entries(values))
    fields[name as keyof typeof values].item.field.value = value
  // This one only brings the message about the number, since Civico still holds the "SN" that
  // showAddress put there. The next save goes through.
  await save(screen)
  expect(await save(screen)).toEqual({
    Completo: 'Via Po, 00010, Borgo (BC)',
    Civico: 'SN',
    Latitudine: null,
  })
})

test('an address that the silent service has not found is found once it answers again, unless it is typed', async () => {
  geocode.mockImplementation(() => Promise.resolve(undefined))
  const [waiting, typing] = [open({}), open({})]
  for (const screen of [waiting, typing]) {
    await vi.waitFor(() => expect(fieldsOf(screen).Indirizzo.item.field.disabled).toBe(false), PATIENCE)
    searchOf(screen).filter = 'Via Dante 5'
  }
  // Has to happen before the service answers again. A part that differs from the address shown
  // makes hasTypedParts true, which ends askAgain without a lookup on this screen.
  fieldsOf(typing).Indirizzo.item.field.value = 'Via P'
  geocode.mockImplementation((place) => Promise.resolve(placesFor(place)))
  // The screen asks again only after a pause, and then looks up the text left in its search field.
  await vi.waitFor(() => expect(fieldsOf(waiting).Indirizzo.item.field.value).toBe('Via Dante'), PATIENCE)
  const { field } = fieldsOf(typing).Indirizzo.item
  expect([field.value, field.disabled]).toEqual(['Via P', false])
})
