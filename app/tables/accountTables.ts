// Logins, the profiles of their roles, and the devices they are used on.

import type { TableDefinition } from '../../runtime'

/** A login: the person who may enter and his role. `IDCodice` is the key of the profile for that role. */
export const Utente = {
  id: '53Wt1EJim+UE5x2OA8Z0tg==',
  name: 'Utente',
  fields: [
    { id: 'DaERM8W9fwehrh1xcsYTNg==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'a1580vyXcBviBIZHVum+mA==', name: 'IDCodice', datatype: 'id' },
    { id: 'bWnnXhWWkEx+OFUB6dL9HQ==', name: 'IDApp', datatype: 'vc', maxlen: 20 },
    { id: '2N0cVei0d9BUj8sjjBH75g==', name: 'IDLingua', datatype: 'vc', maxlen: 3, notn: true },
    { id: 'FhCCZ5IjdDSQmv/MPJ/a4A==', name: 'Username', datatype: 'vc', maxlen: 100, notn: true },
    { id: '0e9FxTbXrdrQTBJKBtLrVw==', name: 'Pwd', datatype: 'vc', maxlen: 100, notn: true },
    { id: 'AS+zT+sbqm+LJshtlsBOjw==', name: 'Ruolo', datatype: 'i', maxlen: 32, notn: true }, // vlRuolo
    { id: 'ErPqTe5Yo5mPbbwYTpHlZg==', name: 'DataRegistrazione', datatype: 'dt' },
    { id: '0M4dZQZCqDPEFKTTGGKjHA==', name: 'Email', datatype: 'vc', notn: true },
    { id: 'W2a8qDjmMO2eOCcqDMXXpw==', name: 'TipoLogin', datatype: 'i', maxlen: 1 }, // vlTipoLogin
    // Exact to a day. Logins that are older than this column count from its installation.
    { id: 'cIZ6c4Z/g6ZimNru/krFzA==', name: 'UltimoAccesso', datatype: 'dt', defval: 'now' },
    // How often the password was changed.
    { id: '9r/NYzDeM2fFrRByK0vXzw==', name: 'CambiPwd', datatype: 'i' },
  ],
} as const satisfies TableDefinition

/** The profile of a customer, under the key that the login holds in `IDCodice`. */
export const Cliente = {
  id: 'kbOA0ZMbgr/JviyTVA4POw==',
  name: 'Cliente',
  fields: [
    { id: 'fj08GqdJ3N2I6ZEA0weSwA==', name: 'Codice', datatype: 'id', maxlen: 36, pk: true, notn: true },
    { id: '+jnVyOmJ1RxnRV+6O5a4RQ==', name: 'Nome', datatype: 'vc', maxlen: 50, notn: true },
    { id: 'SM0a4tZ+roH0RUfQ/ztvvQ==', name: 'Cognome', datatype: 'vc', maxlen: 50, notn: true },
    { id: 'EKhZgj/p0W5kE8urb/7xYw==', name: 'Telefono', datatype: 'vc', maxlen: 20 },
    { id: 'HIBL0RdR8v+dZWt+VGmPTw==', name: 'Indirizzo', datatype: 'vc', maxlen: 100 },
    { id: 'X4ZWD81cRJnR+UCafBDQ/g==', name: 'Citta', datatype: 'vc', maxlen: 50 },
    { id: '4Ckar7uR4XuAqjnGiHN1iQ==', name: 'Cap', datatype: 'vc', maxlen: 5 },
    { id: '2cB9BR1GMquRkG6k+HNYSQ==', name: 'PV', datatype: 'vc', maxlen: 2 },
    { id: '/IpZwTynRl9fITcM80hLEA==', name: 'IndirizzoGeo', datatype: 'vc' },
    { id: 'tSy8z/gT5T9MyrXNCes3Og==', name: 'Genere', datatype: 'vc', maxlen: 1 },
    { id: '5SWAXoZ/7OoKB5Hks0kPWA==', name: 'Foto', datatype: 'vc' },
    { id: 'zLnuN1o1f40ryl39iekDvg==', name: 'NotificationToken', datatype: 'vc' },
    { id: '6JkQAsdjmfaNIad2MqS2/w==', name: 'StripeCustomerID', datatype: 'vc' },
    { id: 'N8YA3Goz2YIcZfrgZc2sGA==', name: 'StripeCardID', datatype: 'vc' },
    { id: 'f/0vWjc18ytK463xJy+sLA==', name: 'Latitudine', datatype: 'd', maxlen: 12, scale: 9 },
    { id: 'H7r0VpUM+kUkyRtnL7d5bQ==', name: 'Longitudine', datatype: 'd', maxlen: 12, scale: 9 },
    { id: '8VxS14u0LZieqit9uPibzg==', name: 'CodiceFiscale', datatype: 'vc' },
    { id: 'ISmaiMj/ApX1XNcykVT7FA==', name: 'Civico', datatype: 'vc' },
    { id: 'kdEX4vu9g/ChaYoqq+4iNQ==', name: 'DataNascita', datatype: 'da' },
  ],
} as const satisfies TableDefinition

/** The profile of a merchant, who works for one shop. */
export const Esercente = {
  id: 't2xSviv0GCU22l/beNw85A==',
  name: 'Esercente',
  fields: [
    { id: 'PtUrtTpM6mYEGLJqLrAP8w==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'bNQaxO2/MhEQFKw2IeivvA==', name: 'IDNegozio', datatype: 'id', notn: true },
    { id: '1v8xZrUDNBkJElfk0yz+Pw==', name: 'Nome', datatype: 'vc', maxlen: 50, notn: true },
    { id: 'V93YpU2oR1HQOg6AtgO7Hw==', name: 'Cognome', datatype: 'vc', maxlen: 50, notn: true },
    { id: 'Hjji+lop+xm25mXlSckbPQ==', name: 'Telefono', datatype: 'vc', maxlen: 20 },
    { id: 'r2KYD4tsrU6LRkiExr91Jg==', name: 'Indirizzo', datatype: 'vc' },
    { id: 'MvkHYvrFg/j9AJ1MSxmZZA==', name: 'Cap', datatype: 'vc', maxlen: 5 },
    { id: 'vNYWbRtDKhYEMni68GQ5qQ==', name: 'Citta', datatype: 'vc' },
    { id: 'OHLs1Plf9ruthggUL/Ar+g==', name: 'PV', datatype: 'vc', maxlen: 2 },
    { id: 'S770wjYcmSFJ4z+w4CiT0A==', name: 'CodiceFiscale', datatype: 'vc' },
  ],
} as const satisfies TableDefinition

/** The profile of an app's manager. */
export const GestoreApp = {
  id: 'TGRM8P3MPNwC52CfZmiHJQ==',
  name: 'GestoreApp',
  fields: [
    { id: '6MLVnuQN93w/K8VJZ4v8WA==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'bk8wE3F7kSQoDnqLpxvwOw==', name: 'Nome', datatype: 'vc', maxlen: 50 },
    { id: 'QPKvGXi6xyG8RRMvUmJfrw==', name: 'Cognome', datatype: 'vc', maxlen: 50 },
    { id: 'mnemiWXIL2NfSXWMEqzECA==', name: 'Telefono', datatype: 'vc', maxlen: 20 },
  ],
} as const satisfies TableDefinition

/** The profile of an agency's sub-agent. */
export const SubAgente = {
  id: '/UzgExqu0uIopb03h/QeCg==',
  name: 'SubAgente',
  fields: [
    { id: 'PjZD3ULY2t8mL8VEdiBnxg==', name: 'Codice', datatype: 'id', maxlen: 36, pk: true, notn: true },
    { id: 'eT/yWvgRyCFBN7xmvX8/VQ==', name: 'Cognome', datatype: 'vc' },
    { id: 'SzjJyVGFHUwNeCfJQkvECQ==', name: 'Nome', datatype: 'vc' },
    { id: 'ZW3/fYnD0equyIjb5j2AfQ==', name: 'Telefono', datatype: 'vc' },
    { id: 'gAtH9dSu+rCH8pyUghnKLQ==', name: 'IDAgenzia', datatype: 'id', maxlen: 36, notn: true },
  ],
} as const satisfies TableDefinition

/** A device that push messages reach, with the user logged in on it. */
export const Dispositivo = {
  id: 'YMdld5/r7fZAJLHQcR36YQ==',
  name: 'Dispositivo',
  fields: [
    { id: 'zfzaKzUh7ckCRhQvhDUalg==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'mQeSICMHx0FGtOoJjLF2XQ==', name: 'IDApp', datatype: 'vc', maxlen: 20, notn: true },
    { id: 'I8CwN17arvjxdWJdGnOKDA==', name: 'IDUtente', datatype: 'id' },
    { id: '+zJR0VrFw/N8EhSQQNG45Q==', name: 'DeviceID', datatype: 'vc' },
    { id: 'FhkFKeV0dEoUjjdzUF2ZJw==', name: 'TokenNotifiche', datatype: 'vc' },
    { id: 'u2dVk3b/2S9Z8TufAcwhKQ==', name: 'Nome', datatype: 'vc' },
    { id: 'I2Z6UfSwd/KDsfa5jjo+BQ==', name: 'OS', datatype: 'vc' },
    { id: 'w4KqzQiJlSqaDDEe9T8QSg==', name: 'OSVersione', datatype: 'vc' },
    { id: 'PbXceLT5yhys75yqWUBr3w==', name: 'Lingua', datatype: 'vc' },
    { id: 'mNP4LRBbGpaBZiartEzT8w==', name: 'DataUltimaAttivazione', datatype: 'dt' },
    { id: 'vncShZLCJctJyoqzKlvEZQ==', name: 'MACPrinter', datatype: 'vc' },
  ],
  fks: [
    {
      id: 'JdqVNjgucxf1kuZd131x+A==',
      name: 'Fk_Dispositivo_Utente',
      t: 'Utente',
      ur: 'n',
      dr: 'c',
      refs: { 'I8CwN17arvjxdWJdGnOKDA==': 'Codice' }, // IDUtente
    },
  ],
} as const satisfies TableDefinition
