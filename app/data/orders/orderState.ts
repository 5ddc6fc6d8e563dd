// Calculates the state of an order from the states of its parts.

import { vlStatoOrdine } from '../../valueLists/app'

const {
  Nuovo,
  InLavorazione,
  Spedito,
  Chiuso,
  ErrorePagamento,
  PrenotazioneAperta,
  PrenotazioneAccettata,
  PrenotazioneRifiutata,
} = vlStatoOrdine
/** Only reservations can have these. */
export const OF_RESERVATIONS: readonly unknown[] = [
  PrenotazioneAperta,
  PrenotazioneAccettata,
  PrenotazioneRifiutata,
]

/** Whether only a reservation can have this state. */
export function isOfReservation(stato: string | null): boolean {
  return OF_RESERVATIONS.includes(stato)
}

/** The states that a merchant can choose. */
export function statesToChoose(isReservation: boolean): readonly string[] {
  return isReservation
    ? [PrenotazioneAccettata, PrenotazioneRifiutata]
    : [Nuovo, InLavorazione, Spedito, Chiuso]
}

/** `parts`: the stored states of all parts, including the changed one. */
export function stateOfWhole(changed: string, current: string, parts: readonly string[]): string {
  switch (changed) {
    case InLavorazione:
      return current === Nuovo || parts.length === 1 ? InLavorazione : current
    case Spedito:
      return parts.some((stato) => stato === Nuovo || stato === InLavorazione) ? current : Spedito
    case Chiuso:
      return parts.every((stato) => stato === Chiuso) ? Chiuso : current
    case ErrorePagamento:
      return current
    default:
      return changed
  }
}

interface Payment {
  readonly EsitoPagBool: boolean | null
  readonly EsitoPagTesto: string | null
}

/** Whether the money of a card payment is reserved, and it isn't known yet that it was taken. */
export function isUnpaid({ EsitoPagBool, EsitoPagTesto }: Payment): boolean {
  return EsitoPagBool === false && EsitoPagTesto === null
}

export function isPaymentFailed(ordine: Payment): boolean {
  return ordine.EsitoPagBool === false && !isUnpaid(ordine)
}

/** Whether a card has paid, or its money is reserved. Orders that are paid on delivery have no outcome. */
export function isPaidByCard(ordine: Payment): boolean {
  return isUnpaid(ordine) || (ordine.EsitoPagBool === true && ordine.EsitoPagTesto !== null)
}
