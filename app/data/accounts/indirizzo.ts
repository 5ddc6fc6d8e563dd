// An address that the maps service has found, and its suggestions. Both are only needed while somebody chooses an
// address, and are never stored.

import { defineSchema, documentClass } from '../../../runtime'
import type { Session } from '../../../runtime'
import type { Cliente } from './cliente'

export class Indirizzo extends documentClass(
  defineSchema({
    name: 'ZOVIR.Indirizzo',
    memory: {
      /** The whole address as one text. */
      Completo: { type: 'vc' },
      Latitudine: { type: 'f' },
      Longitudine: { type: 'f' },
      Indirizzo: { type: 'vc' },
      /** `SENZA_NUMERO` when the house has no number. */
      Civico: { type: 'vc' },
      Cap: { type: 'vc' },
      Citta: { type: 'vc' },
      Provincia: { type: 'vc' },
    },
  }),
) {}

export class CittaMaps extends documentClass(
  defineSchema({ name: 'ZOVIR.CittaMaps', memory: { Valore: { type: 'vc' }, Nome: { type: 'vc' } } }),
) {}

export const SENZA_NUMERO = 'SN'

/** The parts of the maps service's answer that are used. */
export interface MapsPlace {
  readonly formatted_address: string
  readonly geometry: { readonly location: { readonly lat: number; readonly lng: number } }
  readonly address_components: readonly {
    readonly short_name?: string | null
    readonly types: readonly string[]
  }[]
}

type AddressPart = 'Indirizzo' | 'Civico' | 'Cap' | 'Citta' | 'Provincia'

/**
 * For the first type of a component, the part of the address that it contains. `isSpare`: only used when no better
 * component is there.
 */
const COMPONENTS: ReadonlyMap<string | undefined, { parte: AddressPart; isSpare?: true }> = new Map([
  ['street_number', { parte: 'Civico' }],
  ['route', { parte: 'Indirizzo' }],
  ['establishment', { parte: 'Indirizzo', isSpare: true }],
  ['locality', { parte: 'Citta' }],
  ['administrative_area_level_3', { parte: 'Citta', isSpare: true }],
  ['administrative_area_level_2', { parte: 'Provincia' }],
  ['postal_code', { parte: 'Cap' }],
])

/** The address of the first place found. Null when there is none. */
export function getIndirizzoFromLocation(
  session: Session,
  aryLocation: readonly MapsPlace[],
): Indirizzo | null {
  const [luogo] = aryLocation
  if (!luogo) return null
  const parti: Partial<Record<AddressPart, string>> = {}
  for (const { short_name, types } of luogo.address_components) {
    const component = COMPONENTS.get(types[0])
    if (!component || (component.isSpare && parti[component.parte])) continue
    const isMissingNumber = component.parte === 'Civico' && !short_name
    parti[component.parte] = isMissingNumber ? SENZA_NUMERO : (short_name ?? '').trim()
  }
  return new Indirizzo(session, {
    ...parti,
    Completo: luogo.formatted_address,
    Latitudine: luogo.geometry.location.lat,
    Longitudine: luogo.geometry.location.lng,
    Indirizzo: parti.Indirizzo || luogo.formatted_address,
  })
}

/** The options with which the map is opened, and its result. */
export interface ChosenAddress {
  readonly objIndirizzo: Indirizzo
}

/** Profiles and the checkout have an address in these columns. Each stands beside its name here. */
const COLUMNS = {
  IndirizzoGeo: 'Completo',
  Latitudine: 'Latitudine',
  Longitudine: 'Longitudine',
  Indirizzo: 'Indirizzo',
  Civico: 'Civico',
  Cap: 'Cap',
  Citta: 'Citta',
  PV: 'Provincia',
} as const
type Column = keyof typeof COLUMNS
export type WithAddress = Pick<Cliente, Column>

export const ADDRESS_COLUMNS = Object.keys(COLUMNS) as Column[]

export function addressOf(session: Session, record: WithAddress): Indirizzo {
  return new Indirizzo(
    session,
    Object.fromEntries(ADDRESS_COLUMNS.map((name) => [COLUMNS[name], record[name]])),
  )
}

export function takeAddress(record: WithAddress, indirizzo: Indirizzo): void {
  Object.assign(record, Object.fromEntries(ADDRESS_COLUMNS.map((name) => [name, indirizzo[COLUMNS[name]]])))
}

/** "Via Roma 12, 00100, Roma (RM)" */
export function addressText(parti: { readonly [Name in AddressPart]?: string | null }): string {
  const { Indirizzo, Civico, Cap, Citta, Provincia } = parti
  const number = Civico && Civico !== SENZA_NUMERO ? ` ${Civico}` : ''
  const town = [Citta, Provincia && `(${Provincia})`].filter(Boolean).join(' ')
  return [`${Indirizzo ?? ''}${number}`, Cap, town].filter(Boolean).join(', ')
}
