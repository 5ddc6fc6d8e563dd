// The request for a courier. It has one task for each shop of an order, from the shop to the customer's door. The
// dispatch service prescribes the fields and their order.

import { formatData, inTown, ISO_DAY, minuteOfDay } from '../../library/dates'
import { formatNumToLocal } from '../../library/numbers'

/**
 * Null means that nothing was set. Whether such a value is left out, sent empty or replaced is
 * decided for each field in `shipmentRequest`.
 */
type Text = string | null
type Degrees = number | null
type Switch = boolean | null

/**
 * Holds plain values only, so the request can be built and tested without loading anything.
 */
export interface Shipment {
  readonly app: {
    readonly TknTeamID: number | null
    readonly TknAutoAssignment: Switch
    readonly TknTrackingLink: Switch
    readonly TknFleetID: Text
    readonly TknGeofence: Switch
    readonly TknTags: Text
    readonly TknRideType: Switch
  }
  readonly ordine: {
    readonly Numero: Text
    readonly Totale: number | null
    readonly Nota: Text
    /**
     * Gives only the day. The hours come from `fascia`.
     */
    readonly DataConsegna: Date | null
    readonly IndirizzoDest: Text
    readonly CittaDest: Text
    readonly PVDestinatario: Text
    readonly CapDest: Text
    readonly Latitudine: Degrees
    readonly Longitudine: Degrees
  }
  readonly negozio: {
    readonly Nome: Text
    readonly Telefono: Text
    readonly Email: Text
    readonly IndirizzoGeo: Text
    readonly Latitudine: Degrees
    readonly Longitudine: Degrees
  }
  readonly cliente: {
    readonly Nome: Text
    readonly Cognome: Text
    readonly Email: Text
    readonly Telefono: Text
  }
  /** Missing when the order has no time band. */
  readonly fascia: { readonly Dalle: Date | null; readonly Alle: Date | null } | null
  /**
   * Changes nothing but the [P] mark in the description.
   */
  readonly isPaid: boolean
}

/** `apiKey`: the tenant's key. It must not appear in a log. */
export function shipmentRequest(apiKey: string, shipment: Shipment): Record<string, unknown> {
  const { app, ordine, negozio, cliente, fascia } = shipment
  // The order of these lines is the order in which the fields are sent. A null takes its field out
  // of the request at the end, while an empty string stays in. Therefore a team of 0 is turned
  // into null, but a missing fleet or tag into ''. Some switches go out as '0' or '1' and others
  // as numbers, so the two forms can't be exchanged.
  const fields = {
    '@s.type': 'ZOVIR.Tookan',
    api_key: apiKey,
    order_id: ordine.Numero,
    team_id: app.TknTeamID || null,
    auto_assignment: flag(app.TknAutoAssignment),
    job_description: description(shipment),
    job_pickup_phone: negozio.Telefono || '-',
    job_pickup_name: negozio.Nome,
    job_pickup_email: negozio.Email,
    job_pickup_address: negozio.IndirizzoGeo,
    job_pickup_latitude: text(negozio.Latitudine),
    job_pickup_longitude: text(negozio.Longitudine),
    job_pickup_datetime: momentOf(ordine.DataConsegna, fascia?.Dalle),
    customer_email: cliente.Email,
    customer_username: [cliente.Nome, cliente.Cognome].filter(Boolean).join(' '),
    customer_phone: cliente.Telefono || '-',
    customer_address: address(ordine),
    latitude: text(ordine.Latitudine),
    longitude: text(ordine.Longitudine),
    job_delivery_datetime: momentOf(lastDay(ordine.DataConsegna, fascia), fascia?.Alle),
    timezone: minutesBehindUtc(ordine.DataConsegna, fascia?.Dalle),
    has_pickup: '1',
    has_delivery: '1',
    layout_type: '0',
    tracking_link: Number(flag(app.TknTrackingLink)),
    fleet_id: app.TknFleetID ?? '',
    geofence: Number(flag(app.TknGeofence)),
    tags: app.TknTags ?? '',
    ride_type: Number(flag(app.TknRideType)),
  }
  // Drops the fields that are null and keeps the others in their order. Zeros and empty strings
  // pass.
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== null))
}

/** A sample task with which a tenant can try his account. */
export function sampleShipment(apiKey: string): Record<string, unknown> {
  // Written out by hand, so a change to the fields of `shipmentRequest` doesn't reach it. Only the
  // offset is calculated, for today at midnight in the town.
  return {
    '@s.type': 'ZOVIR.Tookan',
    api_key: apiKey,
    order_id: '125',
    auto_assignment: '0',
    job_description: 'Test Pickup and Delivery',
    job_pickup_phone: '0000 100100',
    job_pickup_email: 'negozio@example.org',
    job_pickup_address: 'Piazza del Duomo, Milano',
    job_pickup_latitude: '45.4642',
    job_pickup_longitude: '9.1900',
    job_pickup_datetime: '2020-08-28 19:00:00',
    pickup_custom_field_template: 'Test',
    pickup_meta_data: [
      { label: 'Articolo', data: 'Pane' },
      { label: 'Quantita', data: '7' },
      { label: 'Prezzo', data: '10.25' },
    ],
    customer_email: 'cliente@example.org',
    customer_username: 'Ada Neri',
    customer_phone: '-',
    customer_address: 'Piazza del Popolo, Roma',
    latitude: '41.9109',
    longitude: '12.4764',
    job_delivery_datetime: '2020-08-28 21:00:00',
    timezone: minutesBehindUtc(null, null),
    has_pickup: '1',
    has_delivery: '1',
    layout_type: '0',
    tracking_link: 1,
    fleet_id: '',
    notify: 1,
    geofence: 0,
    tags: '',
    ride_type: 0,
  }
}

function flag(value: Switch): '0' | '1' {
  // A switch that is null counts as off.
  return value ? '1' : '0'
}

function text(value: Degrees): Text {
  // Compares with null so that 0 degrees is sent as '0'. `String` writes a decimal point whatever
  // the language: 11.25 gives '11.25'.
  return value === null ? null : String(value)
}

function description({ ordine: { Numero, Totale, Nota }, isPaid }: Shipment): string {
  // A paid order of 1234.5 with a note gives 'Ordine #26000001 [P] - €1.234,50 Note:al piano'.
  // Without a note its label goes too.
  const number = `Ordine #${Numero ?? ''}${isPaid ? ' [P]' : ''}`
  return `${number} - €${formatNumToLocal(Totale, true)}${Nota ? ` Note:${Nota}` : ''}`
}

function address({ IndirizzoDest, CittaDest, PVDestinatario, CapDest }: Shipment['ordine']): string {
  // The service has always got two blanks after the comma, so they stay.
  return `${IndirizzoDest ?? ''},  ${CittaDest ?? ''} (${PVDestinatario ?? ''}) ${CapDest ?? ''}`
}

/** A band may end at midnight, which is the beginning of the next day. */
function lastDay(day: Date | null, fascia: Shipment['fascia']): Date | null {
  // Without a day or a complete band there is nothing to compare, so the day stays as it is, also
  // when it is null.
  if (!day || !fascia?.Dalle || !fascia.Alle) return day
  // From 19:00 to 20:30 is 1230 > 1140 minutes, so the day stays. From 23:30 to 00:00 is 0 against
  // 1410, so the delivery falls on the next day. Equal times move it as well.
  return minuteOfDay(fascia.Alle) > minuteOfDay(fascia.Dalle) ? day : inTown(day).add(1, 'day').toDate()
}

function momentOf(day: Date | null, time: Date | null | undefined): Text {
  // The null makes `shipmentRequest` leave the field out.
  if (!day) return null
  const date = formatData(day, 'MM/DD/YYYY')
  // The day gives the date and the band gives the hours; the band's own date is dropped. Without a
  // time only the date is sent.
  return time ? `${date} ${formatData(time, 'HH:mm:ss')}` : date
}

/** Calculated for the day of the delivery, because the clocks may change before it. */
function minutesBehindUtc(day: Date | null, time: Date | null | undefined): string {
  const hour = time ? formatData(time, 'HH:mm') : '00:00'
  // Day and hour are joined as wall time in the town. The hour matters on a day when the clocks
  // change: 31 March 2024 gives '-60' at 00:30 and '-120' at 19:00. Without a day, today is taken.
  const delivery = inTown(`${formatData(day ?? Date.now(), ISO_DAY)} ${hour}`)
  // `utcOffset` is positive east of Greenwich and the service counts the other way, so the sign is
  // turned.
  return String(0 - delivery.utcOffset())
}
