/*
 * Checks the courier request without a database or a network: plain objects go into
 * `shipmentRequest`, and the record that comes back is compared. One complete shipment is the
 * base. The first test sends it as it is, and the others spread it into copies with a few values
 * changed, so it must never be altered in place. Days and hours are made in the town's zone, which
 * keeps the results independent of the machine.
 */
import { expect, test } from 'vitest'
import { inTown } from '../../library/dates'
import { shipmentRequest } from './shipment'
import type { Shipment } from './shipment'

/**
 * A band is a time of day. The date in 1970 only carries it and must not appear in a request.
 */
const time = (hour: string): Date => inTown(`1970-01-01 ${hour}`).toDate()
const everything: Shipment = {
  app: {
    TknTeamID: 7,
    TknAutoAssignment: true,
    TknTrackingLink: true,
    TknFleetID: 'f',
    TknGeofence: null,
    TknTags: 't',
    TknRideType: true,
  },
  ordine: {
    Numero: '26000001',
    Totale: 1234.5,
    Nota: 'al piano',
    // The clocks change in the night after the order.
    DataConsegna: inTown('2024-10-28').toDate(),
    IndirizzoDest: 'Via Roma 12',
    CittaDest: 'Lago',
    PVDestinatario: 'TN',
    CapDest: '38010',
    Latitudine: 45.5,
    Longitudine: 11,
  },
  negozio: {
    Nome: 'Da Gino',
    Telefono: '',
    Email: 'gino@town.test',
    IndirizzoGeo: 'Piazza 1',
    Latitudine: 45,
    Longitudine: 11.25,
  },
  cliente: { Nome: 'Ada', Cognome: 'Neri', Email: 'ada@town.test', Telefono: '333' },
  fascia: { Dalle: time('19:00'), Alle: time('20:30') },
  isPaid: true,
}

test('a request has the fields of the service in its order', () => {
  // Compared as text, because `toEqual` would ignore the order of the fields. The empty phone
  // becomes '-', the geofence that is null becomes 0, and 28 October already has winter time, one
  // hour ahead of UTC, hence '-60'.
  expect(JSON.stringify(shipmentRequest('key', everything))).toBe(
    JSON.stringify({
      '@s.type': 'ZOVIR.Tookan',
      api_key: 'key',
      order_id: '26000001',
      team_id: 7,
      auto_assignment: '1',
      job_description: 'Ordine #26000001 [P] - €1.234,50 Note:al piano',
      job_pickup_phone: '-',
      job_pickup_name: 'Da Gino',
      job_pickup_email: 'gino@town.test',
      job_pickup_address: 'Piazza 1',
      job_pickup_latitude: '45',
      job_pickup_longitude: '11.25',
      job_pickup_datetime: '10/28/2024 19:00:00',
      customer_email: 'ada@town.test',
      customer_username: 'Ada Neri',
      customer_phone: '333',
      customer_address: 'Via Roma 12,  Lago (TN) 38010',
      latitude: '45.5',
      longitude: '11',
      job_delivery_datetime: '10/28/2024 20:30:00',
      timezone: '-60',
      has_pickup: '1',
      has_delivery: '1',
      layout_type: '0',
      tracking_link: 1,
      fleet_id: 'f',
      geofence: 0,
      tags: 't',
      ride_type: 1,
    }),
  )
})

test('what nobody has set is left out or empty, as the service expects it', () => {
  const { app, ordine, negozio } = everything
  // A team of 0 counts as not set. 1 July has summer time, so the offset is '-120'. Without a band
  // both moments are the bare day.
  const request = shipmentRequest('key', {
    ...everything,
    app: { ...app, TknTeamID: 0, TknFleetID: null, TknTags: null },
    ordine: { ...ordine, Nota: null, DataConsegna: inTown('2024-07-01').toDate() },
    negozio: { ...negozio, Email: null },
    fascia: null,
    isPaid: false,
  })
  expect(request).toMatchObject({
    fleet_id: '',
    tags: '',
    job_description: 'Ordine #26000001 - €1.234,50',
    job_pickup_datetime: '07/01/2024',
    job_delivery_datetime: '07/01/2024',
    timezone: '-120',
  })
  // `toMatchObject` doesn't notice surplus fields, so their absence needs its own check.
  expect('team_id' in request || 'job_pickup_email' in request).toBe(false)
})

test('nobody is to deliver before he has fetched the goods, also around midnight', () => {
  // In this night the clocks change.
  const ordine = { ...everything.ordine, DataConsegna: inTown('2024-03-30').toDate() }
  // The end is smaller than the start as a time of day, and this alone tells that the band reaches
  // the next date.
  const fascia = { Dalle: time('23:30'), Alle: time('00:00') }
  expect(shipmentRequest('key', { ...everything, ordine, fascia })).toMatchObject({
    job_pickup_datetime: '03/30/2024 23:30:00',
    job_delivery_datetime: '03/31/2024 00:00:00',
  })
})
