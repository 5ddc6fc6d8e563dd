// The screens for a forgotten password and for a new one.

import { generateUID36 } from '../../../common/ids'
import { htmlEscape } from '../../../common/texts'
import { box, button, content, footer, page, screenOf, text, translatorOf } from '../../../runtime'
import type { Session } from '../../../runtime'
import { renewLogin, sendPassword } from '../../session/identity'
import { untilDone } from '../../session/untilDone'
import { Utente } from '../../data/accounts/utente'
import type { LoginAnswer } from '../../data/accounts/utente'
import { Main } from '../navigation/main'
import { Actions } from '../shared/actions'
import { formField, pressWithEnter, passwordField, togglePassword } from '../shared/forms'
import { showMessage } from '../shared/messages'
import { whileSaving } from '../shared/waits'
import { closeBar, topBar } from '../shared/topBar'

const INVIO = { t: 'Invio email in corso...' }
const INVIATA = { t: "È stata inviata una mail con le credenziali di accesso all'indirizzo: " }
const SALVATAGGIO = { t: 'Salvataggio in corso...' }
const AGGIORNATA = { t: 'Password aggiornata' }

const actionButton = (label: string) =>
  footer({
    children: {
      container: box({
        className: 'p-3',
        children: { btn: button({ label, className: 'button-highlight', block: true, round: true }) },
      }),
    },
  })

/** A box over the login screen. */
export class RecuperaPassword extends screenOf('RecuperaPassword', {
  page: page({
    children: {
      header: closeBar('Recupero password'),
      footer: actionButton('Invia email'),
      content: content({
        padding: 'padding',
        children: {
          txtRecuperaPassword: text({
            type: 'p',
            text: "Inserisci l'indirizzo completo (ad es. nome.cognome@example.com)",
          }),
          fldEmail: formField({ label: 'Email', type: 'email', autocomplete: 'email' }),
        },
      }),
    },
  }),
}) {
  /**
   * The handlers are set on load. Presses of the button go through one Actions, which runs
   * `recover`, and the email field is tied to the same button through pressWithEnter, so both ways
   * lead to the same method.
   */
  override onLoad(): void {
    const { header: top, footer: foot } = this.page
    const actions = new Actions(this.app)
    top.navbar.buttons.btnClose.onClick = () => Main.pop(this.app)
    foot.container.btn.onClick = () => actions.run(() => this.recover())
    pressWithEnter(this.page.content.fldEmail.item.field, foot.container.btn)
  }

  private async recover(): Promise<void> {
    const { app } = this
    const email = String(this.page.content.fldEmail.item.field.value ?? '')
      .trim()
      .toLowerCase()
    // Made once, outside the callback. However often untilDone calls that callback, the same id
    // goes with the address, so the calls can be recognised as one request.
    const request = generateUID36()
    const { EsitoBool, Testo } = await whileSaving(app, INVIO, () =>
      untilDone(app, () => Utente.recuperaPassword(app, email, request)),
    )
    // The box stays open, so that he can try again.
    if (!EsitoBool) return showMessage(app, Testo)
    // The message is markup, with the address in bold, so the typed text has to be escaped before
    // it goes in. A "<" in the address would otherwise be read as the start of a tag.
    await showMessage(app, `${translatorOf(app)(INVIATA)}<b>${htmlEscape(email)}</b>`)
    // The user may have closed the box while the message stood there. Leaving a screen that is no
    // longer open is avoided.
    if (this.isOpen) Main.leave(app, 'RecuperaPassword')
  }
}

/** The fields in the order of the form. */
const PASSWORDS = {
  fldOldPwd: passwordField('Vecchia password *', 'current-password'),
  fldNewPwd: passwordField('Nuova password *', 'new-password'),
  fldConfPwd: passwordField('Conferma password *', 'new-password'),
}

/**
 * Takes the old password, the new one and its confirmation, and hands them to changePassword,
 * which also replaces the login that the session uses. The comparison of the new password with its
 * confirmation isn't made here: all three are passed on.
 */
export class CambiaPassword extends screenOf('CambiaPassword', {
  page: page({
    children: {
      header: topBar('Cambio password'),
      footer: actionButton('Cambia password'),
      content: content({ padding: 'padding', children: PASSWORDS }),
    },
  }),
}) {
  override onLoad(): void {
    const { content: form, footer: foot } = this.page
    for (const field of [form.fldOldPwd, form.fldNewPwd, form.fldConfPwd]) togglePassword(field)
    const actions = new Actions(this.app)
    foot.container.btn.onClick = () => actions.run(() => this.change())
    // Just the last field is tied to the button, since the form is complete only there.
    pressWithEnter(form.fldConfPwd.item.field, foot.container.btn)
  }

  private async change(): Promise<void> {
    const { fldOldPwd, fldNewPwd, fldConfPwd } = this.page.content
    // These are the field objects and not their texts, so that the same list serves to read the
    // values now and to empty the fields later.
    const fields = [fldOldPwd, fldNewPwd, fldConfPwd].map(({ item }) => item.field)
    // The texts are passed on as typed, without trimming. A field that was never filled gives an
    // empty string.
    const [oldPwd = '', newPwd = '', confPwd = ''] = fields.map(({ value }) => String(value ?? ''))
    const { EsitoBool, Testo } = await whileSaving(this.app, SALVATAGGIO, () =>
      changePassword(this.app, oldPwd, newPwd, confPwd),
    )
    if (EsitoBool) for (const field of fields) field.value = ''
    await showMessage(this.app, Testo)
    if (this.isOpen) Main.leave(this.app, 'CambiaPassword')
  }
}

/** The user stays signed in. */
function changePassword(
  session: Session,
  ...passwords: [oldPwd: string, newPwd: string, confPwd: string]
): Promise<LoginAnswer> {
  // A refusal that arrives as an answer passes through unchanged. Only a rejected call goes to
  // findChanged, with the new password, which is the second of the three.
  return renewLogin(session, () =>
    Utente.updatePassword(session, ...passwords).catch((error: unknown) =>
      findChanged(session, passwords[1], error),
    ),
  )
}

/** The answer got lost, and the old login may no longer work. If the new password does, it was changed. */
async function findChanged(session: Session, password: string, error: unknown): Promise<LoginAnswer> {
  // Needs a signed-in user: without `utente` this line throws, and the error that was passed in is
  // lost.
  const { Username, Ruolo } = session.utente!
  const answer = await sendPassword(session, Username ?? '', password, Ruolo ?? 0)
  // Without a login in the answer the new password doesn't work, so nothing shows that the change
  // took place, and the caller gets the first error back.
  if (!answer.login) throw error
  // The answer belongs to a sign-in, so its text would say nothing about the password. Only the
  // text is replaced; the login in it goes on to renewLogin.
  return { ...answer, Testo: translatorOf(session)(AGGIORNATA) }
}
