// The screen where customers and merchants sign in.

import {
  box,
  button,
  content,
  footer,
  inBackground,
  page,
  screenOf,
  text,
  translatorOf,
} from '../../../runtime'
import type { Session } from '../../../runtime'
import { sendPassword, signIn } from '../../session/identity'
import { vlRuolo } from '../../valueLists/app'
import { Utente } from '../../data/accounts/utente'
import type { LoginAnswer } from '../../data/accounts/utente'
import { Main } from '../navigation/main'
import { formField, pressWithEnter, passwordField, togglePassword } from '../shared/forms'
import { showMessage, showToast } from '../shared/messages'
import { whileSaving } from '../shared/waits'
import { Actions } from '../shared/actions'
import { keepTyped } from '../shared/recordForm'
import { topBar } from '../shared/topBar'

interface Options {
  /** The customer has come from the checkout, and returns there. */
  readonly fromCarrello?: boolean
  /** The role for which the screen is made, one of `vlRuolo`. */
  readonly ruolo?: number
}

/** The answer of the social network. */
interface FacebookStatus {
  /**
   * Only `connected` counts as signed in, and `authResponse` may be missing.
   */
  readonly status: string
  readonly authResponse?: { readonly accessToken: string }
}

const RISERVATA = { t: 'Area riservata' }
const PERMISSIONS = ['public_profile', 'email']
const MANCANO = { t: 'Inserire username e password' }
const IN_CORSO = { t: 'Login in corso' }
const ESEGUITO = { t: 'Login eseguito' }

/**
 * Both ways of signing in, by password and by Facebook, end in `enter`, which shows the cloud's
 * answer and decides where the user goes next. The ways differ only in the question they hand to
 * it.
 */
export class Login extends screenOf('Login', {
  page: page({
    children: {
      header: topBar('Login'),
      footer: footer({
        children: {
          cntRegistrati: box({
            className: 'd-flex flex-wrap justify-content-center align-items-center p-3',
            children: {
              text: text({ text: 'Non sei registrato?', className: 'm-0' }),
              btnRegistrati: button({ label: 'Registrati', clear: true, size: 'small' }),
            },
          }),
          cntFacebook: box({
            className: 'd-flex flex-wrap justify-content-center align-items-center px-3 pb-3',
            visible: false,
            children: {
              text: text({ text: 'Continua con', className: 'm-0' }),
              btnFacebook: button({ label: 'Facebook', clear: true, size: 'small' }),
            },
          }),
        },
      }),
      content: content({
        padding: 'padding',
        children: {
          Username: formField({ label: 'Username', icon: 'vyk-user', autocomplete: 'username' }),
          Password: passwordField('Password', 'current-password'),
          btnAccedi: button({
            label: 'Accedi',
            className: 'button-highlight mt-4',
            block: true,
            round: true,
          }),
          btnPwdDimenticata: button({
            label: 'Password dimenticata?',
            className: 'd-block mx-auto',
            clear: true,
            size: 'small',
          }),
        },
      }),
    },
  }),
}) {
  private fromCarrello = false
  /**
   * Goes to the cloud together with the password, so one screen serves customers and merchants.
   */
  private ruolo: number = vlRuolo.Cliente

  /**
   * Prepares the screen for the role. Without options it is the customers' screen, and the user
   * doesn't return to a checkout.
   */
  override onLoad({ fromCarrello = false, ruolo = vlRuolo.Cliente }: Options): void {
    this.fromCarrello = fromCarrello
    this.ruolo = ruolo
    const isMerchant = ruolo === vlRuolo.Esercente
    const { content: form, footer: foot, header: top } = this.page
    // Customers keep the title that the top bar was made with.
    if (isMerchant) top.navbar.title.innerText = translatorOf(this.app)(RISERVATA)
    foot.cntRegistrati.visible = !isMerchant
    const actions = new Actions(this.app)
    togglePassword(form.Password)
    foot.cntRegistrati.btnRegistrati.onClick = () =>
      actions.open('Registrazione', { fromCarrello: this.fromCarrello })
    form.btnPwdDimenticata.onClick = () => actions.open('RecuperaPassword', { popup: true })
    const facebookId = this.app.appAttiva?.FacebookID
    // The Facebook box is invisible from the start and stays so for merchants, and in an edition
    // without a Facebook ID.
    if (facebookId && !isMerchant) this.offerFacebook(facebookId, actions)
    form.btnAccedi.onClick = () => actions.run(() => this.signIn())
    // Enter in the password field counts as a press of the button, so it takes the same way
    // through `actions.run`.
    pressWithEnter(form.Password.item.field, form.btnAccedi)
    keepTyped(this, form.Username.item.field)
  }

  /** Loads the network's script ahead of the tap. Browsers only open its window during a tap. */
  private offerFacebook(appId: string, actions: Actions): void {
    const { cntFacebook } = this.page.footer
    // The handler is set before the box can appear, so the first tap already has an effect.
    cntFacebook.btnFacebook.onClick = () => actions.run(() => this.signInByFacebook())
    // Runs in the background, so the form can be used while the network's script loads. The box
    // appears only if `isThere` gives true.
    inBackground(this.app, async () => {
      cntFacebook.visible = await isThere(this.app, appId)
    })
  }

  /**
   * An empty field is refused here without asking the cloud. Values aren't trimmed, so a password
   * of one space counts as filled in and is sent.
   */
  private async signIn(): Promise<void> {
    const { Username, Password } = this.page.content
    // A field that was never touched may have no value. It becomes an empty text here, not the
    // word "undefined".
    const [username, password] = [Username, Password].map(({ item }) => String(item.field.value ?? ''))
    if (!username || !password) return showMessage(this.app, MANCANO)
    await this.enter(() => sendPassword(this.app, username, password, this.ruolo))
  }

  /** Does nothing when the user cancels at the network. */
  private async signInByFacebook(): Promise<void> {
    const token = await facebookToken(this.app)
    // Without a token the method ends silently. The user stays on the form and can try again or
    // type a password.
    if (token) await this.enter(() => Utente.accediFacebook(this.app, token))
  }

  /** Signs in. The cloud's answer greets new customers, and explains refusals. */
  private async enter(ask: () => Promise<LoginAnswer>): Promise<void> {
    // The question is passed on as a function, so it is asked only inside `signIn`, while the
    // waiting message is shown. Everything after this line relies on the answer being there.
    const { EsitoBool, Testo } = await whileSaving(this.app, IN_CORSO, () => signIn(this.app, ask))
    // The message is awaited, so the user has read it before the screen changes. A refusal with a
    // text shows it and stops at the next line, with the form still open. A success without a text
    // goes straight on.
    if (Testo) await showMessage(this.app, Testo)
    if (!EsitoBool) return
    Main.hideItems(this.app)
    // The user may have gone back while the cloud was answering. The steps below remove or leave
    // the top screens on the assumption that this one is still among them, so they would take away
    // the wrong ones. For a merchant they remove 1 screen, or 2 when he came from the checkout:
    // the login and the one under it.
    if (!this.isOpen) {
      showToast(this.app, ESEGUITO)
      return Main.showSignedIn(this.app)
    }
    // Merchants don't order. One who has come from the checkout leaves it, too.
    if (this.app.esercente) Main.push(this.app, 'MenuAccountEsercente', { remove: this.fromCarrello ? 2 : 1 })
    else if (this.fromCarrello) Main.pop(this.app)
    else Main.backToFirst(this.app)
  }
}

/** False when the network doesn't answer. */
async function isThere({ device, dttobj }: Session, appId: string): Promise<boolean> {
  // A failure ends as a warning and false. Signing in by password doesn't depend on it.
  try {
    await device.facebook.init(appId)
    return true
  } catch (error) {
    dttobj.addWarning('', `Nobody can sign in with Facebook now: ${String(error)}`)
    return false
  }
}

/** Nothing when the user hasn't signed in at the network. */
async function facebookToken({ device: { facebook }, dttobj }: Session): Promise<string | undefined> {
  // What `login` returns isn't used. The status is asked for afterwards and decides alone, so a
  // cancelled login gives no token. An error is logged as a warning and has the same result.
  try {
    await facebook.login(PERMISSIONS)
    const { status, authResponse } = (await facebook.getLoginStatus()) as FacebookStatus
    return status === 'connected' ? authResponse?.accessToken : undefined
  } catch (error) {
    dttobj.addWarning('', `Facebook has signed nobody in: ${String(error)}`)
    return undefined
  }
}
