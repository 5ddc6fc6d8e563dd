// How an operation has ended, and what the user reads about it.

import { defineSchema, documentClass } from '../../runtime'

/** The answer of a rule. Operations make a document of it, which can be sent. */
export interface Esito {
  EsitoBool: boolean
  /** May contain line breaks and bold words in HTML. */
  Testo: string
}

export const TROPPI_TENTATIVI = 'Troppi tentativi: riprova tra qualche minuto.'

export function refusal(Testo: string): Esito {
  return { EsitoBool: false, Testo }
}

export class EsitoFx extends documentClass(
  defineSchema({
    name: 'NorbexLibrary.EsitoFx',
    memory: {
      EsitoBool: { type: 'b' },
      Testo: { type: 'vc' },
      /** What the operation has made: a document, a key, a number. */
      Appoggio: {},
    },
  }),
) {}
