// The app of a town with its texts and languages, and tables that all others use.

import type { TableDefinition } from '../../runtime'

/** An app of a town or a brand: its identity, its keys at outside services and its modules (`Mdl…`). */
export const App = {
  id: 'NUj1PKhp55A3+3KnYHTv9w==',
  name: 'App',
  fields: [
    { id: 'FhwG/cRtnNTq1225Y4r13w==', name: 'Codice', datatype: 'vc', maxlen: 20, pk: true, notn: true },
    { id: 'bBKE3ARFzf/f0cOxYFt7xA==', name: 'IDLauncher', datatype: 'vc', maxlen: 50 },
    { id: 'mx6ew7pmBpzKGwykSpu53A==', name: 'Nome', datatype: 'vc', maxlen: 100, notn: true },
    { id: 'aDmaeEQC05DMKFVq8QNTbw==', name: 'Email', datatype: 'vc', maxlen: 100 },
    { id: 'rTgbKZnyyrkxjYoEJbMoAA==', name: 'Cap', datatype: 'vc', maxlen: 5 },
    { id: 'jlCmwSlzvjgNLI2uEKnC/w==', name: 'Indirizzo', datatype: 'vc' },
    { id: '+rhuoORCWxKcU7jVN2x/hQ==', name: 'Citta', datatype: 'vc' },
    { id: 'QMJT1SD4QJu7dva+SxLVqw==', name: 'PV', datatype: 'vc', maxlen: 2 },
    { id: 'C6u1XrkWXCaHOSrsiq/gnQ==', name: 'Telefono', datatype: 'vc' },
    { id: 'ULrZfWvsgplzMTqyuxUgpQ==', name: 'Colore', datatype: 'vc', maxlen: 10 },
    { id: '7JWJO7r3+uPC7i8ykCnkqQ==', name: 'Logo', datatype: 'vc', maxlen: 100 },
    { id: 'RFl+G8cqB3QBEQs6y4tgMQ==', name: 'Logo2', datatype: 'vc' },
    { id: 'iBca25cJbcKyzygWu8Lrmg==', name: 'StripeSecretKey', datatype: 'vc' },
    { id: 'vGyossDxFOdGDP2lS8swzQ==', name: 'PublishableKey', datatype: 'vc' },
    { id: 'W17ageyBVKvQDOhUu3U0hg==', name: 'StripeSecretKeyTest', datatype: 'vc' },
    { id: 'F6gLSXN+RwOiso/YtiJbRw==', name: 'PublishableKeyTest', datatype: 'vc' },
    { id: 'xy8acEPnqoi+fNJQ6k0fWA==', name: 'IDLinguaDefault', datatype: 'vc', maxlen: 3, notn: true },
    { id: 'h8S+pBVaXDyux8p9DYDgKg==', name: 'EmailCC', datatype: 'vc', maxlen: 100 },
    { id: 'iaazPClizIvDldhMq4EmkQ==', name: 'Raggio', datatype: 'i', maxlen: 32 },
    { id: '9En0u2Wmt9syVdDTBhVLsQ==', name: 'LinkPlayStore', datatype: 'vc' },
    { id: 'Ns3w0biU+mf7S0/qj4HqvQ==', name: 'LinkAppleStore', datatype: 'vc' },
    { id: 'HQQAG3mYkLc6LxpB1ru9hA==', name: 'NumeroWhatsapp', datatype: 'vc' },
    { id: 'CI0MnCmmouMA3ZulTpC2ig==', name: 'Latitudine', datatype: 'd', maxlen: 12, scale: 9 },
    { id: '9Eih81SDBo8CfgwWodoLUw==', name: 'Longitudine', datatype: 'd', maxlen: 12, scale: 9 },
    { id: 'Y1aOsgd/ECD91ZLTwyoleQ==', name: 'IndirizzoGeo', datatype: 'vc' },
    { id: '4NwcjwEW0uarYN2yM0cuAw==', name: 'FacebookID', datatype: 'vc', maxlen: 50 },
    { id: '4lQNnGIiNSAbHtbdVS1sKg==', name: 'SenderID', datatype: 'vc' },
    { id: 'eC67N75KyoXs6BTZscS1MQ==', name: 'ChiaveGoogle', datatype: 'vc' },
    { id: 'Mgc5vnYvXKySqIUDDod9Eg==', name: 'FidelitySoglia', datatype: 'i', maxlen: 32 },
    { id: 'CzIWU1gmQYwANlUot6E+IA==', name: 'FidelityAttiva', datatype: 'b' },
    { id: 'YDqMX9TLzSXholTCJRUTvg==', name: 'Commissione', datatype: 'b' },
    { id: 'Gwv7WN9mCIBN/AtJlX49HA==', name: 'PercDelivery', datatype: 'd', maxlen: 5, scale: 2 },
    { id: 'ZMpfSfQWcHE8mFgcKXP4Cw==', name: 'PercCommissione', datatype: 'd', maxlen: 5, scale: 2 },
    { id: 'SqqcSU+ykG4GgXDWVdgRKw==', name: 'PercPrenotazione', datatype: 'd', maxlen: 5, scale: 2 },
    { id: 'L5F92Uf7iwVclwRP+KqFyw==', name: 'PercTakeAway', datatype: 'd', maxlen: 5, scale: 2 },
    { id: 'W7UHKTJoDyDxqj3LUeyQPg==', name: 'MdlTookan', datatype: 'b' },
    { id: '1IDY/OgG5GeYQhdUUerm1w==', name: 'MdlNotifiche', datatype: 'b' },
    { id: 'jSdDmJXeLCgiGmbV5UEX1g==', name: 'MdlOfferte', datatype: 'b' },
    { id: 'VTjuUkNLuPYyRmLQUAojkw==', name: 'MdlFidelity', datatype: 'b' },
    { id: 'gkrqBcoMiSPBK87EH3cvUQ==', name: 'MdlCoupon', datatype: 'b' },
    { id: 'lCpoA+wMT5UTBvT5ED79fw==', name: 'MdlStripeConnect', datatype: 'b' },
    { id: 'YSUiTmkAbd7kWCXKIyTgcw==', name: 'MdlSms', datatype: 'b' },
    { id: 'bEy9LJw0qEPJLiIoKbM3zA==', name: 'MdlNews', datatype: 'b' },
    { id: 'tUnsXoEQy3wLJVe5WfssKw==', name: 'MdlBanner', datatype: 'b' },
    { id: 'fpY9DWAmnShgCbeFZRO5bA==', name: 'MdlMeteo', datatype: 'b' },
    { id: 'FTzZY1Nz2U9nlamfRdzi8A==', name: 'MdlWhatsapp', datatype: 'b' },
    { id: 'UWsOP2hBHsyKWa3jkh4V5g==', name: 'MdlAgenzia', datatype: 'b' },
    { id: 'Uy2NyAWceW6s8qfoZw2KlQ==', name: 'MdlChiusura', datatype: 'b' },
    { id: '+0dXg12bRnusZbB6lpmvHg==', name: 'MdlPrenotazione', datatype: 'b' },
    { id: 'gGe/BccbemQlPlFFrioOtQ==', name: 'MdlOrarioPreordina', datatype: 'b' },
    { id: 'fhPrl9yhAuS9hjVNu0vZ/A==', name: 'MdlRimuoviPunti', datatype: 'b' },
    { id: 'wDpefEBcMSmxTABVoX2hnw==', name: 'TookanAttivo', datatype: 'b' },
    { id: 'jCK/9dcA7y+FPQdBJKpc3Q==', name: 'ApiTookan', datatype: 'vc' },
    { id: 'TZP0PKCGOHA1ilt4XVM7tw==', name: 'TookanTemplate', datatype: 'vc' },
    { id: 'A62bmjhUMGHz75cdM9NVSw==', name: 'TknAttivo', datatype: 'b' },
    { id: '+zBzXG0JgKQ/QgfGpSm/Qw==', name: 'TknTeamID', datatype: 'i', maxlen: 32 },
    { id: 'jemoZfiH5mWG0gIVlmz/SQ==', name: 'TknAutoAssignment', datatype: 'b' },
    { id: 'Z2aBFAO6Uz9kHSnC3gdyXg==', name: 'TknFleetID', datatype: 'vc' },
    { id: 'dus/XdWkE2vbWH9wFzDN5w==', name: 'TknGeofence', datatype: 'b' },
    { id: 'sfvr3IJLUMlzkeB8qdBBLA==', name: 'TknTags', datatype: 'vc' },
    { id: 'vBlhiHCAIGy5MLZ+0eWLVw==', name: 'TknRideType', datatype: 'b' },
    { id: '5X+2/DvwDavttxt/iMGdMg==', name: 'TknTrackingLink', datatype: 'b' },
    { id: 'Dflr00v195+88eiBSQ9fPw==', name: 'TwlAttivo', datatype: 'b' },
    { id: '4oCmCpcMjxnNIiFqWv0rxg==', name: 'TwlApi', datatype: 'vc' },
    { id: 'EWUPQE90fcYqPg344Kxx3w==', name: 'TwlToken', datatype: 'vc' },
    { id: 'nUea3A0RH8IeEqhSRpyysw==', name: 'TwlTelefonoTest', datatype: 'vc' },
    { id: 'hSVb+JZEwInSzBLiPbS4HQ==', name: 'TwlTelefono', datatype: 'vc' },
    { id: 'qIewQzUJIUJK/xyMSFA/IA==', name: 'MonoNegozio', datatype: 'b' },
    { id: 'jsd91OWTKKuAZA3GYdHcCg==', name: 'TopicApple', datatype: 'vc' },
  ],
} as const satisfies TableDefinition

/** The texts of an app in one language. */
export const AppTesto = {
  id: 'NwRHVv77oLJQ82SVoSVqRg==',
  name: 'AppTesto',
  fields: [
    { id: 'kXYF79HgXLZXzjzXhe/QZg==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'gK+ypRtpS28jeV6RmeSmCQ==', name: 'IDApp', datatype: 'vc', maxlen: 20, notn: true },
    { id: 'vW7Ro3awoA4hoJ615la6Ng==', name: 'IDLingua', datatype: 'vc', maxlen: 3, notn: true },
    { id: 'Gqi/eGwTCw0abM0sAZ7eVQ==', name: 'Condividi', datatype: 'vc' },
    { id: 'TNhfojBVpsm8VqACr86Tmg==', name: 'ImgCondividi', datatype: 'vc' },
    { id: 'TDBZjgd7P6brVZEnfy5iKg==', name: 'MailOrdineInizio', datatype: 'vc' },
    { id: 'WQzplJmzEeB53RpDYeSzUw==', name: 'MailOrderFine', datatype: 'vc' },
    { id: 'r1LpPYOOpApOX4jY00Xnog==', name: 'Privacy', datatype: 'vc' },
    { id: 'TeeU5uypP/B5RxfhruX2FQ==', name: 'LinkPrivacy', datatype: 'vc' },
    { id: 'UAn+AIoYIMm5EwxfYxJNnQ==', name: 'Recesso', datatype: 'vc' },
    { id: '4QcAjtrgqpNXGPCrK71DCg==', name: 'LinkRecesso', datatype: 'vc' },
    { id: 'MGkUWpHWb4RqDg+wSWTv/A==', name: 'Titolo1', datatype: 'vc' },
    { id: 'iJvf9TTAOatfQsVoqOwogQ==', name: 'Titolo2', datatype: 'vc' },
    { id: 'I8WJr0zJUONYrVZ1II29Bw==', name: 'Titolo3', datatype: 'vc' },
    { id: 'HQXzwRWUmX+ZxF+6Kn124A==', name: 'Paragrafo1', datatype: 'vc' },
    { id: 'UyTdbiz/ObENpp3kR1YDAA==', name: 'Paragrafo2', datatype: 'vc' },
    { id: 'XnB8jRSrq/kZ7ASKeK/fIA==', name: 'Paragrafo3', datatype: 'vc' },
    { id: 'beOcInBiR7x9pJfs8Bglug==', name: 'CondizioniVendita', datatype: 'vc' },
    { id: 'lb/Bc2V5UtofU24TkP6Kdg==', name: 'LinkCondizioni', datatype: 'vc' },
  ],
  fks: [
    {
      id: 'XP6o0jfCx4tNHtrYlllTmg==',
      name: 'Fk_AppTesto_App',
      t: 'App',
      ur: 'n',
      dr: 'c',
      refs: { 'gK+ypRtpS28jeV6RmeSmCQ==': 'Codice' }, // IDApp
    },
  ],
} as const satisfies TableDefinition

/** A language enabled for an app. */
export const AppLingua = {
  id: 'rJRF5SdzhsDb4m8R73cy3w==',
  name: 'AppLingua',
  fields: [
    { id: 'bcR7w7JJ6n6iY9hQfrB/dw==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'nBF5/tIntZb1oJLCgNeS9A==', name: 'IDApp', datatype: 'vc', maxlen: 20, notn: true },
    { id: '8nzVDy2HMQUqTCWcczRReg==', name: 'IDLingua', datatype: 'vc', maxlen: 3, notn: true },
    { id: 'o1ewiZ2oarBy7GsF+IcjPw==', name: 'Attivo', datatype: 'b', notn: true },
  ],
  fks: [
    {
      id: '/k+d6eAS8NMR0PqLWH0r5g==',
      name: 'Fk_AppLingua_App',
      t: 'App',
      ur: 'n',
      dr: 'c',
      refs: { 'nBF5/tIntZb1oJLCgNeS9A==': 'Codice' }, // IDApp
    },
  ],
} as const satisfies TableDefinition

/** A language. */
export const Lingua = {
  id: 'RTiBlaZSF2wjbKxPN4VQOQ==',
  name: 'Lingua',
  fields: [
    { id: 'N8ukvuihETVJGwvDonD71A==', name: 'Codice', datatype: 'vc', maxlen: 3, pk: true, notn: true },
    { id: 'lVJOHpT/z2Zt1txelvL8HA==', name: 'Descrizione', datatype: 'vc', maxlen: 100, notn: true },
    { id: 'ADKeZR2gf4mq2BkYnAVHRQ==', name: 'Immagine', datatype: 'vc' },
  ],
} as const satisfies TableDefinition

/** An agency, for which shops and sub-agents work. */
export const Agenzia = {
  id: 'T713QEvZgDn+YclMBGScLw==',
  name: 'Agenzia',
  fields: [
    { id: 'VpvDI04vhwwBD49giYlz8A==', name: 'Codice', datatype: 'id', maxlen: 36, pk: true, notn: true },
    { id: 'lFnq0tpxAL5MDhF2QXblqA==', name: 'IDApp', datatype: 'vc', maxlen: 20, notn: true },
    { id: 'ocnwm8O8aUlqQcDe8EdD3g==', name: 'Nome', datatype: 'vc' },
  ],
} as const satisfies TableDefinition

/** Settings of all apps, in the row with key 1. */
export const Config = {
  id: 'gxQCW7jF4q3pxHW6+9EmKw==',
  name: 'Config',
  fields: [
    { id: 'izeiHBzEsCltBcOTQaxg/w==', name: 'Codice', datatype: 'i', maxlen: 32, pk: true, notn: true },
    { id: 'EAXTceqOx/FonQYzUMxlAg==', name: 'TknAPI', datatype: 'vc' },
    { id: '9gXRo6i2H7LF6+7Tz3S8jg==', name: 'TknAPITest', datatype: 'vc' },
  ],
} as const satisfies TableDefinition

/** An icon of shop and product categories. */
export const Icona = {
  id: 'lOnzREnEPvyGxFxK78490A==',
  name: 'Icona',
  fields: [
    { id: 'kfb4AwDJsQYD+gSG/9e/MQ==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'tKPFs4BUPenyBAFTdLBXaQ==', name: 'Filename', datatype: 'vc', maxlen: 100, notn: true },
    { id: 'Im7lt+rJLiv1ALX1xbRQQg==', name: 'Descrizione', datatype: 'vc' },
  ],
} as const satisfies TableDefinition

/** An entry that the app wrote to its log. */
export const LogTable = {
  id: 'I2+4Tf4Ag/ulHy5Es3L1dw==',
  name: 'LogTable',
  fields: [
    { id: 'l0vEc6EPR6hYLmFpo5M5QA==', name: 'Codice', datatype: 'id', pk: true, notn: true },
    { id: 'd8UXJNZC4gFK5nqawu8WzA==', name: 'DataCreazione', datatype: 'dt', notn: true },
    { id: 'GMuUrReCM+PK2OtUs6dSHA==', name: 'Descrizione', datatype: 'vc' },
    { id: 'SmknVubssOmNt/+806up8Q==', name: 'Tipo', datatype: 'i', maxlen: 32 }, // vlTipoLog
    { id: '+C/Q6KsT7pTMxlDggX8ypQ==', name: 'Oggetto', datatype: 'vc' },
  ],
} as const satisfies TableDefinition
