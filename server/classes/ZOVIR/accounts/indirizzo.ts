// An address that the maps service has found, and the suggestions that lead to it. Both live only while somebody picks an
// address.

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
      /** `SENZA_NUMERO` where the house has none. */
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

/** What is read of a result of the maps service. */
export interface Luogo {
  readonly formatted_address: string
  readonly geometry: { readonly location: { readonly lat: number; readonly lng: number } }
  readonly address_components: readonly {
    readonly short_name?: string | null
    readonly types: readonly string[]
  }[]
}

type Parte = 'Indirizzo' | 'Civico' | 'Cap' | 'Citta' | 'Provincia'

/** By the first type of a component: the part that it tells, and whether only while nothing better is known. */
const COMPONENTS: ReadonlyMap<string | undefined, { parte: Parte; isSpare?: true }> = new Map([
  ['street_number', { parte: 'Civico' }],
  ['route', { parte: 'Indirizzo' }],
  ['establishment', { parte: 'Indirizzo', isSpare: true }],
  ['locality', { parte: 'Citta' }],
  ['administrative_area_level_3', { parte: 'Citta', isSpare: true }],
  ['administrative_area_level_2', { parte: 'Provincia' }],
  ['postal_code', { parte: 'Cap' }],
])

/** The first of the places found; null when there is none. */
export function getIndirizzoFromLocation(session: Session, aryLocation: readonly Luogo[]): Indirizzo | null {
  const [luogo] = aryLocation
  if (!luogo) return null
  const parti: Partial<Record<Parte, string>> = {}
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

/** What the map is opened with, and what it hands back. */
export interface IndirizzoScelto {
  readonly objIndirizzo: Indirizzo
}

/** The columns in which a profile and the checkout hold an address, and what they are called here. */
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
export type ConIndirizzo = Pick<Cliente, Column>

export const COLONNE_INDIRIZZO = Object.keys(COLUMNS) as Column[]

export function indirizzoDi(session: Session, record: ConIndirizzo): Indirizzo {
  return new Indirizzo(
    session,
    Object.fromEntries(COLONNE_INDIRIZZO.map((name) => [COLUMNS[name], record[name]])),
  )
}

export function prendiIndirizzo(record: ConIndirizzo, indirizzo: Indirizzo): void {
  Object.assign(record, Object.fromEntries(COLONNE_INDIRIZZO.map((name) => [name, indirizzo[COLUMNS[name]]])))
}

/** "Via Roma 12, 00100, Roma (RM)" */
export function testoIndirizzo(parti: { readonly [Name in Parte]?: string | null }): string {
  const { Indirizzo, Civico, Cap, Citta, Provincia } = parti
  const number = Civico && Civico !== SENZA_NUMERO ? ` ${Civico}` : ''
  const town = [Citta, Provincia && `(${Provincia})`].filter(Boolean).join(' ')
  return [`${Indirizzo ?? ''}${number}`, Cap, town].filter(Boolean).join(', ')
}
