// A guest becomes a customer. What he has in his cart stays his.

import { box, button, content, page, screenOf, text } from '../../../runtime'
import { generateUID36 } from '../../../../common/ids'
import { signedIn } from '../../session/identity'
import { Utente } from '../../ZOVIR/accounts/utente'
import { Main } from '../navigation/main'
import { Actions } from '../shared/actions'
import { formField, passwordField, togglePassword } from '../shared/forms'
import { showMessage, showToast, whileWaiting } from '../shared/messages'
import { topBar } from '../shared/topBar'

interface Options {
  /** From the checkout, to which the customer goes back. */
  readonly fromCarrello?: boolean
}

/**
 * The options' type is bound to the screen's name here. onLoad gets them as `unknown` all the same
 * and has to cast.
 */
declare module '../navigation/screens' {
  interface Screens {
    Registrazione: Options
  }
}

const IN_CORSO = { t: 'Registrazione in corso...' }
const DIVERSE = { t: 'Le password non coincidono' }
const SENZA_TELEFONO = { t: 'Inserire il numero di telefono' }
const FATTO = {
  t: 'Registrazione effettuata con successo!<br>Riceverai una mail di benvenuto con le tue credenziali.',
}
const ORA_ORDINA = { t: "Registrazione eseguita. Ora puoi procedere con l'ordine" }

/** Columns of the customer, in the order of the form. */
const FIELDS = {
  Username: formField({ label: 'Username *', autocomplete: 'username' }),
  Pwd: passwordField('Password *', 'new-password'),
  PwdConf: passwordField('Conferma Password *', 'new-password'),
  Email: formField({ label: 'Email *', type: 'email', autocomplete: 'email' }),
  Telefono: formField({ label: 'Telefono *', type: 'tel', autocomplete: 'tel' }),
  Nome: formField({ label: 'Nome *', autocomplete: 'given-name' }),
  Cognome: formField({ label: 'Cognome *', autocomplete: 'family-name' }),
  Indirizzo: formField({ label: 'Indirizzo *', autocomplete: 'address-line1' }),
  Civico: formField({ label: 'Civico *' }),
  Cap: formField({ label: 'CAP *', autocomplete: 'postal-code' }),
  Citta: formField({ label: 'Città *', autocomplete: 'address-level2' }),
  PV: formField({ label: 'Provincia *', autocomplete: 'address-level1' }),
}
/**
 * The keys of FIELDS serve as field names of the form, as properties sent to Utente.registra and
 * as keys of the errors that come back. A new field needs only an entry there to be read, sent and
 * given its error.
 */
type Column = keyof typeof FIELDS
/**
 * Object.keys is typed as string[], so the cast restores the names. The order is that in which
 * FIELDS declares them.
 */
const COLUMNS = Object.keys(FIELDS) as Column[]

export class Registrazione extends screenOf('Registrazione', {
  page: page({
    children: {
      header: topBar('Registrati'),
      content: content({
        padding: 'padding',
        children: {
          form: box({ children: FIELDS }),
          btnRegistrati: button({
            label: 'Registrati',
            className: 'button-highlight',
            block: true,
            round: true,
          }),
          cntPrivacy: box({
            className: 'text-center',
            children: {
              text: text({ type: 'span', text: 'Continuare implica abbiate letto i' }),
              lnkPrivacy: button({
                label: 'Termini e condizioni e Politica sulla Privacy',
                clear: true,
                size: 'small',
              }),
            },
          }),
          errors: text({ textColor: 'danger', className: 'd-block', visible: false }),
        },
      }),
    },
  }),
}) {
  /** Of the form, which the cloud may get more than once. */
  private readonly code = generateUID36()
  /**
   * Kept from onLoad until register has succeeded, where it decides which screen comes next.
   */
  private fromCarrello = false

  /**
   * A missing flag means false: who comes from anywhere but the checkout ends on the home screen.
   */
  override onLoad(options: unknown): void {
    this.fromCarrello = (options as Options).fromCarrello ?? false
    const { form, btnRegistrati, cntPrivacy } = this.page.content
    togglePassword(form.Pwd)
    togglePassword(form.PwdConf)
    const actions = new Actions(this.app)
    cntPrivacy.lnkPrivacy.onClick = () => actions.open('PrivacyCondizioni')
    btnRegistrati.onClick = () => actions.run(() => this.register())
  }

  /**
   * Two checks are made here, before anything is sent. What else may be wrong comes back from
   * Utente.registra as errors by column. Each early return leaves the screen open with its values,
   * so the customer can correct them and press again.
   */
  private async register(): Promise<void> {
    const form = this.read()
    // Both values have been through read, so they are compared without spaces at their ends.
    if (form.Pwd !== form.PwdConf) return showMessage(this.app, DIVERSE)
    if (!form.Telefono) return showMessage(this.app, SENZA_TELEFONO)
    const { EsitoBool, Testo, errori } = await whileWaiting(this.app, IN_CORSO, async () => {
      // The whole form goes along, PwdConf included, with three values that have no field.
      // IndirizzoGeo joins the address into one line: Via Roma, 12, 20100, Milano and MI give "Via
      // Roma 12, 20100, Milano (MI)".
      const answer = await Utente.registra(this.app, {
        ...form,
        Codice: this.code,
        IDLingua: this.app.utente?.IDLinguaApp,
        IndirizzoGeo: `${form.Indirizzo} ${form.Civico}, ${form.Cap}, ${form.Citta} (${form.PV})`,
      })
      // Signing in happens while the waiting message is still up, and is awaited, so that the
      // steps below already find the new user in the session. An answer without a login skips it.
      if (answer.login) await signedIn(this.app, answer.login)
      return answer
    })
    // Called after success too and before the result is looked at, so that messages of an earlier
    // attempt go away in either case.
    this.showErrors(errori)
    if (!EsitoBool) return showMessage(this.app, Testo)
    Main.hideItems(this.app)
    // Without the checkout the customer lands on Home and gets a message to read. From the
    // checkout he returns to the cart that he left, and a toast is enough, since he goes on with
    // his order.
    if (!this.fromCarrello) {
      Main.push(this.app, 'Home', { remove: true })
      return showMessage(this.app, FATTO)
    }
    Main.pop(this.app, 'Carrello')
    showToast(this.app, ORA_ORDINA)
  }

  /**
   * Each column gets a string, never null: an untouched field gives '', and " Rossi " gives
   * "Rossi". That is why register can test Telefono for emptiness alone, and a phone number of
   * mere spaces counts as missing.
   */
  private read(): Record<Column, string> {
    const { form } = this.page.content
    const entries = COLUMNS.map((name) => [name, String(form[name].item.field.value ?? '').trim()])
    // The cast holds because the entries are made from COLUMNS, so no column can be absent.
    return Object.fromEntries(entries) as Record<Column, string>
  }

  /**
   * Goes through the columns, not the errors: a field without an error is set to '', which removes
   * its old text. An error under a name that is no column is shown nowhere.
   */
  private showErrors(errors: Readonly<Record<string, string>>): void {
    const { form } = this.page.content
    for (const name of COLUMNS) form[name].item.field.errorText = errors[name] ?? ''
  }
}
