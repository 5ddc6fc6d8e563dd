// Columns with keys, passwords and business terms. They never leave the cloud, and nothing that a phone sends is written to them.

import type { ColumnName, TableName } from './definition'

const columns: { readonly [Table in TableName]?: readonly ColumnName<Table>[] } = {
  App: [
    'StripeSecretKey',
    'StripeSecretKeyTest',
    'ChiaveGoogle',
    'ApiTookan',
    // How the town works with its dispatch service. No screen shows it.
    'TookanTemplate',
    'TknTeamID',
    'TknFleetID',
    'TknTags',
    'TwlApi',
    'TwlToken',
    'TwlTelefono',
    'TwlTelefonoTest',
    // This address gets copies of all orders.
    'EmailCC',
    // The terms between the town and its shops.
    'Commissione',
    'PercDelivery',
    'PercTakeAway',
    'PercPrenotazione',
    'PercCommissione',
  ],
  Config: ['TknAPI', 'TknAPITest'],
  Utente: ['Pwd'],
  // What a shop has agreed with its town, and the account that gets its money.
  Negozio: ['ConnectID', 'Commissione', 'PercCommissione', 'CellulareSms'],
  NegozioTipoConsegna: ['PercCommissione'],
}

/** Table name to the names of its secret columns. */
export const secretColumns: ReadonlyMap<string, ReadonlySet<string>> = new Map(
  Object.entries(columns).map(([table, names]) => [table, new Set<string>(names)]),
)
