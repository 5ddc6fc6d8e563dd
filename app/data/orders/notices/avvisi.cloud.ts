// Tells shop, rider and customer of a new order, independently of each other. It can be called again: whoever has been
// told isn't told twice.

import type { Session } from '../../../../runtime'
import { avvisaTutti } from './avvisaTutti.cloud'
import { apriFascicolo } from './fascicolo.cloud'
import { chiamaFattorino } from './fattorino.cloud'
import { scriviAlCliente, scriviAlNegozio } from './mail.cloud'
import { avvisaEsercenti } from './notifiche.cloud'
import { inviaSms } from './sms.cloud'
import type { Ordine } from '../ordine'

const PER_NEGOZIO = [avvisaEsercenti, scriviAlNegozio, inviaSms, chiamaFattorino]

export async function avvisa(session: Session, ordine: Ordine): Promise<void> {
  const fascicolo = await apriFascicolo(session, ordine)
  const avvisi = [
    () => scriviAlCliente(session, fascicolo),
    ...fascicolo.parti.flatMap((parte) =>
      PER_NEGOZIO.map((avviso) => () => avviso(session, fascicolo, parte)),
    ),
  ]
  await avvisaTutti(session, ordine, avvisi)
}
