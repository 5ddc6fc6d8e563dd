// The login of one person in one tenant's app. The profile of its role holds the person's data.
//
// Whatever concerns passwords happens on the cloud: a phone sends what was typed, and keeps the login key that it gets.

import { plainText } from '../../../../common/texts'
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

/** What a phone says of itself, so that push messages reach it. */
export interface DatiDispositivo {
  readonly DeviceID: string
  readonly TokenNotifiche: string
  readonly Nome?: string | undefined
  readonly OS?: string | undefined
  readonly OSVersione?: string | undefined
  readonly Lingua?: string | undefined
}

/** A card as the card service shows it. */
export interface CartaSalvata {
  readonly id: string
  /** The one that was chosen last. */
  readonly inUso: boolean
  readonly card: {
    readonly brand: string
    readonly last4: string
    readonly exp_month: number
    readonly exp_year: number
  }
}

/** What the customer has kept, or why the card service can't tell. */
export interface CarteSalvate extends Esito {
  readonly carte: readonly CartaSalvata[]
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
    /** `token`: of the social network's login on the phone. A new customer's answer has a greeting as its text. */
    accediFacebook: onCloud<[token: string], LoginAnswer>(),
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
    /** Whether it is the password of the hidden options for testers. */
    apreOpzioni: onCloud<[password: string], boolean>(),
    /** From now on the visitor's push messages reach this phone. */
    setDispositivoRemota: onCloud<[dispositivo: DatiDispositivo], boolean>(),
    /** The customer's cards at the card service. */
    carteSalvate: onCloud<[], CarteSalvate>(),
    /** Keeps a card that was entered, or chooses one that is kept: `StripeCardID` of the profile is then that one. */
    setCartaCredito: onCloud<[paymentMethodId: string], Esito>(),
    eliminaCarta: onCloud<[paymentMethodId: string], Esito>(),
    /** Forgets all cards but that one. */
    deleteOtherCreditCards: onCloud<[cardId: string], Esito>(),
  },
}) {
  /** On the phone. `senderID`: of the tenant at the push service; only Android asks for it. */
  async setToken(senderID: string | null): Promise<boolean> {
    const { device } = this.app
    const token = await device.notification.register(device.operatingSystem === 'android' ? senderID : null)
    return Utente.setDispositivoRemota(this.app, {
      DeviceID: device.uuid ?? '',
      TokenNotifiche: plainText(token),
      Nome: device.name,
      OS: device.operatingSystem,
      OSVersione: device.operatingSystemVersion,
      Lingua: device.language,
    })
  }
}
