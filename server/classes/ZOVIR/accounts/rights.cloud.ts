// Who may have what of the accounts.

import { cloudPart } from '../../../runtime'
import type { CloudPart } from '../../../runtime'
import { Cliente } from './cliente'
import { Dispositivo } from './dispositivo'
import { Esercente } from './esercente'
import { Utente } from './utente'

export const accountParts: readonly CloudPart[] = [
  cloudPart(Utente, { load: { Codice: 'user' } }),
  cloudPart(Cliente, {
    load: { Codice: 'customer' },
    update: {
      rows: { Codice: 'customer' },
      columns: [
        'Nome',
        'Cognome',
        'Telefono',
        'Indirizzo',
        'Civico',
        'Cap',
        'Citta',
        'PV',
        'IndirizzoGeo',
        'Latitudine',
        'Longitudine',
        'Genere',
        'Foto',
        'CodiceFiscale',
        'DataNascita',
      ],
    },
  }),
  cloudPart(Esercente, {
    load: { Codice: 'merchant' },
    update: {
      rows: { Codice: 'merchant' },
      columns: ['Nome', 'Cognome', 'Telefono', 'Indirizzo', 'Cap', 'Citta', 'PV', 'CodiceFiscale'],
    },
  }),
  cloudPart(Dispositivo, { load: { IDUtente: 'user' }, delete: { IDUtente: 'user' } }),
]
