// Two people of the town who can sign in: Ada, a customer, and Gino, who runs a pizzeria.

import { storePassword } from '../../data/accounts/password.cloud'
import { vlRuolo, vlTipoLogin, vlTipoPunto } from '../../valueLists/app'
import { addressAt } from '../../../tools/standIns/maps/addresses'
import { keyOf } from './rows'
import type { Rows } from './rows'
import { TOWN } from '../../../tools/standIns/maps/streets'
import { TENANT } from './tenant'
import { LANGUAGES } from './texts'

/**
 * Both constants are the `Username` as well as the name from which `keyOf` makes the keys, so a
 * new value here also changes the keys of the rows.
 */
export const CUSTOMER = 'ada'
export const MERCHANT = 'gino'

/** The passwords by user name. */
export type Passwords = Readonly<Record<typeof CUSTOMER | typeof MERCHANT, string>>

/** This is enough for one or two rewards. */
const POINTS = 25

/** Adds both and gives the key of the customer's login. */
export async function addPeople(
  rows: Rows,
  passwords: Passwords,
  cipherKey: string,
  now: Date,
): Promise<string> {
  // The number comes from the result, not from the 21 passed in, so the written address goes with
  // the position that was found.
  const { position, number } = addressAt('Via Mazzini', 21)
  const home = { Indirizzo: 'Via Mazzini', Cap: TOWN.postalCode, Citta: TOWN.name, PV: TOWN.province }
  const ada = rows.add('Cliente', CUSTOMER, {
    ...home,
    Nome: 'Ada',
    Cognome: 'Neri',
    Telefono: '3330100001',
    Civico: String(number),
    IndirizzoGeo: `Via Mazzini ${number}, ${TOWN.postalCode}, ${TOWN.name} (${TOWN.province})`,
    Latitudine: position.lat,
    Longitudine: position.lng,
    Genere: 'F',
    DataNascita: '1988-05-14',
  })
  // The link to the shop is computed, not looked up. It fits as long as `addShop` adds a shop with
  // exactly this name.
  const gino = rows.add('Esercente', MERCHANT, {
    ...home,
    IDNegozio: keyOf('Negozio', 'Da Gino'),
    Nome: 'Gino',
    Cognome: 'Ferri',
    Telefono: '3330100002',
  })
  const logins = [
    { name: CUSTOMER, role: vlRuolo.Cliente, profile: ada },
    { name: MERCHANT, role: vlRuolo.Esercente, profile: gino },
  ] as const
  // `IDCodice` points to a row of `Cliente` or `Esercente`, depending on the role, so both
  // profiles are added before the logins.
  for (const { name, role, profile } of logins)
    rows.add('Utente', name, {
      IDCodice: profile,
      IDApp: TENANT,
      IDLingua: LANGUAGES[0],
      Username: name,
      Pwd: await storePassword(passwords[name], cipherKey),
      Ruolo: role,
      DataRegistrazione: now.toISOString(),
      Email: `${name}@borgochiaro.test`,
      TipoLogin: vlTipoLogin.Standard,
    })
  // The loop drops the keys that `rows.add` returns. The same table and name give the same key
  // again.
  const customer = keyOf('Utente', CUSTOMER)
  // With 25 points Ada can afford the rewards for 5 and 20 points, but not those for 30 and 100.
  rows.add('PuntoOrdine', CUSTOMER, {
    Tipo: vlTipoPunto.Saldo,
    DataOrdine: now.toISOString(),
    IDUtente: customer,
    Punti: POINTS,
  })
  return customer
}
