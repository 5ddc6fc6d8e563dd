// The login of one person in one tenant's app. The profile of its role holds the person's data.
//
// Whatever concerns passwords happens on the cloud: a phone sends what was typed, and keeps the login key that it gets.

import { onCloud } from '../../../runtime'
import * as tables from '../../DBVyk/accountTables'
import type { Esito } from '../../library/esitoFx'
import { vlTipoLogin } from '../../valueLists/app'
import { dataClass } from '../dataClass'

/** With what somebody has signed in, for the next start. */
export interface SignedIn {
  readonly username: string
  readonly loginKey: string
}

/** `login`: only when it has succeeded. */
export interface LoginAnswer extends Esito {
  readonly login?: SignedIn
}

/** `errori`: what is wrong, by field. */
export interface RegistrationAnswer extends LoginAnswer {
  readonly errori: Readonly<Record<string, string>>
}

export class Utente extends dataClass(tables.Utente, {
  defaults: { DataRegistrazione: 'now', TipoLogin: vlTipoLogin.Standard },
  memory: {
    /** In which the session reads translated texts. */
    IDLinguaApp: { type: 'vc' },
    /** `Codice` of the session's tenant. */
    IDAppAttiva: { type: 'vc' },
  },
  relations: [
    { name: 'Fk_Utente_AppTable', class: 'ZOVIR.Appl', keys: { IDApp: 'Codice' } },
    { name: 'Fk_Utente_Lingua', class: 'ZOVIR.Lingua', keys: { IDLingua: 'Codice' } },
  ],
  cloud: {
    /** `ruolo`: whom the screen is for. */
    accedi: onCloud<[username: string, password: string, ruolo: number], LoginAnswer>(),
    /** `cliente`: the form of a new customer, by field. The same form again gets the same answer. */
    registra: onCloud<[cliente: Readonly<Record<string, unknown>>], RegistrationAnswer>(),
    recuperaPassword: onCloud<[email: string], Esito>(),
    updatePassword: onCloud<[oldPwd: string, newPwd: string, confPwd: string], LoginAnswer>(),
    /** `deviceId`: no longer gets the user's messages. */
    esci: onCloud<[deviceId: string], void>(),
    /** Texts come in that language from now on, if the tenant's app has it. Gives the one that counts. */
    usaLingua: onCloud<[idLingua: string], string>(),
    /** The balance of the user's points. */
    getSaldoPunti: onCloud<[], number>(),
  },
}) {}
