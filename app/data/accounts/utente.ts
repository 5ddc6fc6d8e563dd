// The login of a person in one tenant's app. The profile for its role has the person's data. The cloud does everything
// that concerns passwords: a phone sends what was typed, and stores the login key that it gets.

import { plainText } from '../../../common/texts'
import { onCloud, readOnCloud } from '../../../runtime'
import * as tables from '../../tables/accountTables'
import type { Esito } from '../../library/esitoFx'
import { vlTipoLogin } from '../../valueLists/app'
import { dataClass } from '../base/dataClass'
import type { Cliente } from './cliente'
import type { Esercente } from './esercente'

/** Who uses a phone: his login, with the language that he reads now, and the profile for his role. */
export type Persona = readonly [utente: Utente, profilo: Cliente | Esercente | null]

/** What the phone needs to sign in again at its next start. */
export interface SignedIn {
  readonly username: string
  readonly loginKey: string
  /** Tells the cloud at a later sign-in that this account has used the phone before. It opens nothing. */
  readonly phoneKey: string
  /** His `Persona` as `serializeObject` writes it, so that the phone needn't ask who he is. */
  readonly persona: unknown
}

/** `login`: missing when the sign-in has failed. */
export interface LoginAnswer extends Esito {
  readonly login?: SignedIn
}

/** `errori`: for each wrong field, what is wrong. */
export interface RegistrationAnswer extends LoginAnswer {
  readonly errori: Readonly<Record<string, string>>
}

/** What a phone says of itself to get push messages. */
export interface DeviceData {
  readonly DeviceID: string
  readonly TokenNotifiche: string
  readonly Nome?: string | undefined
  readonly OS?: string | undefined
  readonly OSVersione?: string | undefined
  readonly Lingua?: string | undefined
}

/** A card as the card service shows it. */
export interface SavedCard {
  readonly id: string
  /** The card that was chosen last. */
  readonly inUso: boolean
  readonly card: {
    readonly brand: string
    readonly last4: string
    readonly exp_month: number
    readonly exp_year: number
  }
}

/** The customer's cards. When the card service doesn't answer, the reason. */
export interface SavedCards extends Esito {
  readonly carte: readonly SavedCard[]
}

export class Utente extends dataClass(tables.Utente, {
  defaults: { DataRegistrazione: 'now', TipoLogin: vlTipoLogin.Standard },
  memory: {
    /** The language in which the session reads translated texts. */
    IDLinguaApp: { type: 'vc' },
    /** The key of the session's tenant. */
    IDAppAttiva: { type: 'vc' },
  },
  collections: {
    collOrdini: { of: 'ZOVIR.Ordine', keys: { IDUtente: 'Codice' }, orderBy: 'Numero desc' },
  },
  cloud: {
    /** `ruolo`: the role for which the screen is made. `phoneKey`: that of the phone's last sign-in. */
    accedi: onCloud<[username: string, password: string, ruolo: number, phoneKey?: string], LoginAnswer>(),
    /** `token`: the phone's login at the social network. The answer to a new customer greets him. */
    accediFacebook: onCloud<[token: string], LoginAnswer>(),
    /** `cliente`: the filled-in form. The same form again gets the same answer. */
    registra: onCloud<[cliente: Readonly<Record<string, unknown>>], RegistrationAnswer>(),
    /** `richiesta`: an id that stays the same when the answer got lost. Each request sends one mail. */
    recuperaPassword: onCloud<[email: string, richiesta?: string], Esito>(),
    updatePassword: onCloud<[oldPwd: string, newPwd: string, confPwd: string], LoginAnswer>(),
    /** Who the visitor is, when his phone starts. Null for a guest, also when the login that the phone had kept has ended. */
    persona: readOnCloud<[], Persona | null>(),
    /** `deviceId`: this phone no longer gets the user's messages. `guest`: the id of its next guest. */
    esci: onCloud<[deviceId: string, guest: string], void>(),
    /**
     * Changes the language of texts, if the tenant's app has that language. Gives the language that is used from now
     * on.
     */
    usaLingua: onCloud<[idLingua: string], string>(),
    /** The balance of the user's points. */
    getSaldoPunti: readOnCloud<[], number>(),
    /** Whether the password opens the hidden options for testers. */
    apreOpzioni: onCloud<[password: string], boolean>(),
    /** The visitor's push messages go to this phone from now on. */
    setDispositivoRemota: onCloud<[dispositivo: DeviceData], boolean>(),
    /** The customer's cards at the card service. */
    carteSalvate: readOnCloud<[], SavedCards>(),
    /** Stores a new card or chooses a stored one. `StripeCardID` of the profile then names it. */
    setCartaCredito: onCloud<[paymentMethodId: string], Esito>(),
    eliminaCarta: onCloud<[paymentMethodId: string], Esito>(),
    /** Deletes all of the customer's cards except this one. */
    deleteOtherCreditCards: onCloud<[cardId: string], Esito>(),
  },
}) {
  override onInserting(): void {
    if (this.inserted) this.TipoLogin ||= vlTipoLogin.Standard
  }

  override afterLoad(alreadyLoaded: boolean): void {
    if (!alreadyLoaded) this.assignValue('IDLinguaApp', this.IDLingua)
  }

  /** Runs on the phone. `senderID`: the tenant's id at the push service, which only Android needs. */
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
