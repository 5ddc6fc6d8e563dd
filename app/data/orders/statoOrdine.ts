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
const DI_PRENOTAZIONE: readonly unknown[] = [PrenotazioneAperta, PrenotazioneAccettata, PrenotazioneRifiutata]

/** Whether only a reservation can have this state. */
export function isDiPrenotazione(stato: string | null): boolean {
  return DI_PRENOTAZIONE.includes(stato)
}

/** `parti`: the stored states of all parts, including the changed one. */
export function statoDelTotale(cambiato: string, attuale: string, parti: readonly string[]): string {
  switch (cambiato) {
    case InLavorazione:
      return attuale === Nuovo ? InLavorazione : attuale
    case Spedito:
      return parti.some((stato) => stato === Nuovo || stato === InLavorazione) ? attuale : Spedito
    case Chiuso:
      return parti.every((stato) => stato === Chiuso) ? Chiuso : attuale
    case ErrorePagamento:
      return attuale
    default:
      return cambiato
  }
}

interface Pagamento {
  readonly EsitoPagBool: boolean | null
  readonly EsitoPagTesto: string | null
}

/** Whether the money of a card payment is reserved, and it isn't known yet that it was taken. */
export function isDaIncassare({ EsitoPagBool, EsitoPagTesto }: Pagamento): boolean {
  return EsitoPagBool === false && EsitoPagTesto === null
}

export function isPagamentoFallito(ordine: Pagamento): boolean {
  return ordine.EsitoPagBool === false && !isDaIncassare(ordine)
}
