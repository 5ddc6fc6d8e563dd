// What the cloud can do besides data, one operation for each button of the screen "Services".

import { dataClass } from '../../app/data/base/dataClass'
import { Negozio as table } from '../../app/tables/shopTables'
import { onCloud } from '../../runtime'

/** `address`: a file or page to open. */
export interface Result {
  readonly text: string
  readonly address?: string
  readonly picture?: string
}

const service = () => onCloud<[], Result>()

export class Servizi extends dataClass(table, {
  name: 'Prova.Servizi',
  cloud: {
    carta: service(),
    foto: service(),
    codice: service(),
    messaggio: service(),
    /** Asks for the consent of whoever presses the button. `compila` goes on when he comes back. */
    documento: service(),
    compila: onCloud<[code: string, state: string], Result>(),
    posta: service(),
    magazzino: service(),
    diario: service(),
  },
}) {}
