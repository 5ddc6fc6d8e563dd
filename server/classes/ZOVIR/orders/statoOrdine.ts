// How the states of an order's parts make the state of the whole.

import { vlStatoOrdine } from '../../valueLists/app'

const { Nuovo, InLavorazione, Spedito, Chiuso, ErrorePagamento } = vlStatoOrdine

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
