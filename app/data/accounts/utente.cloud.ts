// What the cloud does with logins.

import { cloudPart, inBackground, translatorOf } from '../../../runtime'
import type { Session } from '../../../runtime'
import { forNetwork, giveBack, inTurnOfVisitor, mayUse } from '../../../runtime/cloud'
import { dbVyk } from '../../tables/dbVyk'
import { isCorrectPwd } from '../../library/checks'
import { refusal, TROPPI_TENTATIVI } from '../../library/esitoFx'
import type { Esito } from '../../library/esitoFx'
import { limited } from '../../library/limits.cloud'
import { readNewKey, readNumber, readText } from '../../library/sent'
import { offeredLanguage, setLanguage, signOut } from '../../session/identity.cloud'
import { vlTipoLogin } from '../../valueLists/app'
import { translateCart } from '../orders/cart/carrello.cloud'
import { getSaldoPunti } from '../orders/puntoOrdine.cloud'
import { accedi, findUser, knowsPassword, personaOf, signIn } from './accedi.cloud'
import { accediFacebook } from './accediFacebook.cloud'
import { sendForgottenPassword } from './accountMails.cloud'
import { carteSalvate, deleteOtherCreditCards, eliminaCarta, setCartaCredito } from './cards.cloud'
import { leaveDevices, setDispositivoRemota } from './devices.cloud'
import { Dispositivo } from './dispositivo'
import { isStorable, PASSWORD_TROPPO_LUNGA, storePassword } from './password.cloud'
import { normalized } from './profile'
import { registra } from './registra.cloud'
import { Utente } from './utente'
import type { LoginAnswer } from './utente'

export const utente = cloudPart(Utente, {
  load: { Codice: 'user' },
  // Runs around each save of a login. Before the save it still changes columns that are written
  // with the row; after it, it does what presupposes that the new password is stored.
  async onSave(user, phase) {
    if (user.deleted) return
    // The sign-in looks for names in this form.
    if (phase === 'beforeSave' && user.inserted) user.Username = normalized(user.Username)
    // A new login has no earlier password, and a save that leaves Pwd alone has no original value
    // for it. Neither counts as a change.
    if (user.inserted || !user.originalValues?.has('Pwd')) return
    // Null counts as 0, so the first change stores 1. The count goes into the same save as the
    // password.
    if (phase === 'beforeSave') user.CambiPwd = (user.CambiPwd ?? 0) + 1
    if (phase === 'afterSave') await leaveDevices(user)
  },
  call: {
    accedi: {
      by: 'everybody',
      run: (session, username, password, ruolo, phoneKey) =>
        accedi(session, readText(username), readText(password), readNumber(ruolo), readText(phoneKey)),
    },
    accediFacebook: { by: 'everybody', run: (session, token) => accediFacebook(session, readText(token)) },
    registra: { by: 'everybody', run: registra },
    recuperaPassword: {
      by: 'everybody',
      run: (session, email, richiesta) =>
        recuperaPassword(session, normalized(readText(email)) ?? '', readNewKey(richiesta)),
    },
    updatePassword: {
      by: 'user',
      // The cast promises three texts, but the phone decides how many it sends. A missing one is
      // undefined here, and the first check in updatePassword refuses it.
      run: (session, ...passwords) => updatePassword(session, ...(passwords.map(readText) as Passwords)),
    },
    persona: {
      by: 'everybody',
      // A guest gets null before session.utente is touched, so the assertion holds only behind
      // this check.
      run: (session) => (session.visitor.user ? personaOf(session, session.utente!) : null),
    },
    esci: { by: 'everybody', run: (session, deviceId, guest) => esci(session, readText(deviceId), guest) },
    usaLingua: { by: 'everybody', run: (session, idLingua) => usaLingua(session, readText(idLingua)) },
    getSaldoPunti: { by: 'user', run: (session) => getSaldoPunti(session) },
    apreOpzioni: { by: 'everybody', run: (session, password) => apreOpzioni(session, readText(password)) },
    setDispositivoRemota: { by: 'everybody', run: setDispositivoRemota },
    carteSalvate: { by: 'customer', run: carteSalvate },
    setCartaCredito: { by: 'customer', run: (session, id) => setCartaCredito(session, readText(id)) },
    eliminaCarta: { by: 'customer', run: (session, id) => eliminaCarta(session, readText(id)) },
    deleteOtherCreditCards: {
      by: 'customer',
      run: (session, cardId) => deleteOtherCreditCards(session, readText(cardId)),
    },
  },
})

type Passwords = [oldPwd: string, newPwd: string, confPwd: string]

/**
 * Mails to one person, whoever asks for them, and from one network to all. Once they are used up, he gets one in each hour. The
 * last one opens his account until then.
 */
const MAILS = { toPerson: 20, fromNetwork: 2000, window: { minutes: 20 * 60 } }

/**
 * The wording leaves open whether the address has an account, because the same answer goes to
 * known and unknown ones.
 */
const ARRIVA_COMUNQUE =
  "Troppi tentativi. Se l'indirizzo è registrato, la mail con la password temporanea arriva comunque."

/** Anybody may ask for this mail. The number of mails to one person is limited, so that nobody can fill his mailbox. */
async function recuperaPassword(session: Session, email: string, request?: string): Promise<Esito> {
  // The refusals come before the counting, so an unknown address or a Facebook login uses up no
  // mail.
  const send = async (): Promise<Esito> => {
    if (!email) return refusal("Inserire l'email")
    const user = await findUser(session, { Email: email })
    if (!user) return refusal('Email non esistente')
    if (user.TipoLogin === vlTipoLogin.Facebook) return refusal('Devi effettuare il login con Facebook')
    // The window is 20 * 60 = 1200 minutes. With 20 mails to one person that comes to one mail in
    // 60 minutes on average.
    const limits = [
      { id: `mails to ${user.Codice}`, most: MAILS.toPerson },
      ...forNetwork(session, 'mails', MAILS.fromNetwork),
    ]
    // A mail is counted before it is sent, and it stays counted here when the sending fails.
    if (!(await mayUse(session, dbVyk(session), limits, MAILS.window))) return refusal(TROPPI_TENTATIVI)
    return (await sendForgottenPassword(session, user))
      ? { EsitoBool: true, Testo: '' }
      : refusal('Non è stato possibile inviare la mail')
  }
  // Sends at most one mail for a request id. Without an id each call sends anew.
  const sendOnce = async (): Promise<Esito> => {
    if (!request) return send()
    const database = dbVyk(session)
    const requests = [{ id: `mail asked for by ${request}`, most: 1 }]
    // The check and the sending share one exclusive section per id. Otherwise two copies of a
    // request could both pass the check before either has sent.
    return database.exclusively(requests[0]!.id, async () => {
      // The mail has left, and only the answer got lost.
      if (!(await mayUse(session, database, requests))) return { EsitoBool: true, Testo: '' }
      // Stays false on a refusal and also when send throws. In both cases the id is given back, so
      // the same request can be tried again.
      let isSent = false
      try {
        const answer = await send()
        isSent = answer.EsitoBool
        return answer
      } finally {
        if (!isSent) await giveBack(session, database, requests)
      }
    })
  }
  // Somebody who goes on trying can't keep the owner from his mail. He isn't told, either, who has an account.
  const instead = (): Esito => {
    // This calls send and not sendOnce, so the request id plays no part, but the limits per person
    // and network still hold. Its result is dropped.
    inBackground(session, send)
    return refusal(ARRIVA_COMUNQUE)
  }
  // Tries are counted under the address as it was typed, before anybody looks whether it has an
  // account.
  return limited(session, `mail ${email}`, sendOnce, { countAll: true, instead })
}

/** The temporary password from the mail is accepted as the old one. */
async function updatePassword(
  session: Session,
  oldPwd: string,
  newPwd: string,
  confPwd: string,
): Promise<LoginAnswer> {
  // The login comes from the session and not from the arguments, so a visitor can change just his
  // own password.
  const { user: code } = session.visitor
  const user = await Utente.loadByKey(session, { Codice: code })
  if (!user) return refusal('Non è stato possibile aggiornare la password')
  // The old password is checked before the new one is looked at. Whoever doesn't know it learns
  // nothing about the rules for the new one, and nothing is stored until all checks have passed.
  const change = async (): Promise<LoginAnswer> => {
    if (!oldPwd || !newPwd || !confPwd) return refusal('È necessario inserire tutti i valori')
    if (!(await knowsPassword(session, user, oldPwd))) return refusal('La vecchia password non corrisponde')
    if (newPwd !== confPwd) return refusal('Le due password non coincidono')
    const rule = isCorrectPwd(newPwd, undefined, translatorOf(session))
    if (!rule.EsitoBool) return rule
    if (!isStorable(newPwd)) return refusal(translatorOf(session)(PASSWORD_TROPPO_LUNGA))
    user.Pwd = await storePassword(newPwd, session.application.cloudServices.cipherKey)
    if (!(await user.save())) return refusal('Non è stato possibile aggiornare la password')
    // This has to follow the save: the save raises CambiPwd and lets the devices go, and the phone
    // then gets login data that fits the new password.
    return { EsitoBool: true, Testo: 'Password aggiornata', login: await signIn(session, user) }
  }
  // The old password could be guessed here too, so tries are counted under the username, as in
  // signInAgain of the registration.
  return limited(session, user.Username ?? '', change, { isKnown: true })
}

/** The visitor is nobody's user any more when another phone has changed the password. */
async function esci(session: Session, DeviceID: string, guest: unknown): Promise<void> {
  const { user: IDUtente } = session.visitor
  const sought = { DeviceID, IDApp: session.appAttiva?.Codice, IDUtente }
  // Without a user nothing is loaded, so a guest can't remove somebody's device by sending its id.
  // For a user, the device, the app and the login all have to match.
  for (const device of IDUtente ? await Dispositivo.loadCollection(session, sought) : []) {
    device.deleted = true
    await device.save()
  }
  // Comes last, because the devices are sought with the user whom the session still has. It runs
  // for guests as well.
  await signOut(session, guest)
}

/**
 * The session changes its language for everybody. The profile and the cart follow only for a
 * signed-in visitor who gets exactly the language that he wanted.
 */
async function usaLingua(session: Session, wanted: string): Promise<string> {
  const language = await offeredLanguage(session, wanted)
  setLanguage(session, language)
  const { user: code } = session.visitor
  // If 'ENG' is wanted but another language comes back, the visitor reads that one, while the
  // choice in his profile stays as it was.
  if (code === undefined || language !== wanted) return language
  // The login is loaded inside the turn, so that it is read after the visitor's earlier work in
  // turn and not changed from an old copy.
  await inTurnOfVisitor(session, async () => {
    const user = await Utente.loadByKey(session, { Codice: code })
    if (!user) return
    user.IDLingua = language
    if (!(await user.save())) throw new Error(user.getDocErrors())
    // The cart follows once the new language is stored. A failed save throws first and leaves the
    // cart alone.
    await translateCart(session)
  })
  return language
}

async function apreOpzioni(session: Session, password: string): Promise<boolean> {
  const { devOptionsPassword } = session.application.cloudServices
  // An empty input is refused whatever the setting holds. The refusal has no text, since the
  // caller passes on just the yes or no.
  const { EsitoBool } = await limited(session, 'options', async () =>
    password && password === devOptionsPassword ? { EsitoBool: true, Testo: '' } : refusal(''),
  )
  return EsitoBool
}
