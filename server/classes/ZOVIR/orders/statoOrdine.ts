// How the states of an order's parts make the state of the whole.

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

/** Only a request for a reservation can be in such a state. */
export function isDiPrenotazione(stato: string | null): boolean {
  return DI_PRENOTAZIONE.includes(stato)
}

/** `parti`: the states of all parts as they are stored, the changed one among them. */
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

/** Paid by card: the money is reserved, but nobody knows yet whether it was taken. */
export function isDaIncassare({ EsitoPagBool, EsitoPagTesto }: Pagamento): boolean {
  return EsitoPagBool === false && EsitoPagTesto === null
}

export function isPagamentoFallito(ordine: Pagamento): boolean {
  return ordine.EsitoPagBool === false && !isDaIncassare(ordine)
}
