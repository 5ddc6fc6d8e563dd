// How an operation ended, and what to tell the user about it.

import { defineSchema, documentClass } from '../../runtime'

/** What rules answer. An operation makes a document of it, which can travel. */
export interface Esito {
  EsitoBool: boolean
  /** May hold line breaks and bold words of HTML. */
  Testo: string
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
