// The screen where a guest becomes a customer. He keeps his cart.

import { box, button, content, page, screenOf, text, translatorOf } from '../../../runtime'
import type { Session, View } from '../../../runtime'
import { generateUID36 } from '../../../common/ids'
import type { TranslatableText } from '../../../common/texts'
import { isCorrectPwd } from '../../library/checks'
import { isBlank } from '../../library/texts'
import { signIn } from '../../session/identity'
import { vlTipoLogin } from '../../valueLists/app'
import { requireColumns } from '../../data/base/required'
import { Cliente } from '../../data/accounts/cliente'
import { ADDRESS_COLUMNS, addressOf, takeAddress } from '../../data/accounts/indirizzo'
import { VERIFICARE } from '../../data/accounts/profile'
import { Utente } from '../../data/accounts/utente'
import { Main } from '../navigation/main'
import { Actions } from '../shared/actions'
import { formField, passwordField, togglePassword } from '../shared/forms'
import { showMessage, showToast } from '../shared/messages'
import { whileSaving } from '../shared/waits'
import {
  addressField,
  choiceField,
  genderField,
  offerLanguages,
  openMap,
  RecordForm,
  SENZA_TELEFONO,
} from '../shared/recordForm'
import { topBar } from '../shared/topBar'

interface Options {
  /** The guest has come from the checkout, and returns there. */
  readonly fromCarrello?: boolean
}

const IN_CORSO = { t: 'Registrazione in corso...' }
const DIVERSE = { t: 'Le password non coincidono' }
/**
 * Only the wording for the field. The check is made by isCorrectPwd, so a change of the rule has
 * to be made in both places.
 */
const REGOLA =
  'La password deve esser lunga almeno 8 caratteri e deve contenere almeno 1 MAIUSCOLA, 1 minuscola, 1 numero e 1 carattere speciale tra : ! @ # $ % ^& * () - _ + < >'
const ORA_ORDINA = { t: "Registrazione eseguita. Ora puoi procedere con l'ordine" }

/** Columns of the customer in the order of the form. */
const FIELDS = {
  Username: formField({ label: 'Username *', autocomplete: 'username' }),
  Pwd: passwordField('Password *', 'new-password', REGOLA),
  PwdConf: passwordField('Conferma Password *', 'new-password'),
  Email: formField({ label: 'Email *', type: 'email', autocomplete: 'email' }),
  Telefono: formField({ label: 'Telefono *', type: 'tel', autocomplete: 'tel' }),
  Nome: formField({ label: 'Nome *', autocomplete: 'given-name', width: 'half' }),
  Cognome: formField({ label: 'Cognome *', autocomplete: 'family-name', width: 'half' }),
  Genere: genderField(),
  IDLingua: choiceField('Lingua *'),
  IndirizzoGeo: addressField(),
}

/**
 * onLoad makes a new customer, and the fields write into it while the guest types. A press of the
 * button goes through `register`, which first asks refusalOf and then sends the columns that
 * formOf collects. Success also signs the guest in, and he returns to the first screen or to his
 * cart, depending on where he came from.
 */
export class Registrazione extends screenOf('Registrazione', {
  page: page({
    children: {
      header: topBar('Registrati'),
      content: content({
        padding: 'padding',
        children: {
          form: box({ className: 'form-grid', children: FIELDS }),
          btnRegistrati: button({
            label: 'Registrati',
            className: 'button-highlight mt-4',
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
        },
      }),
    },
  }),
}) {
  private fromCarrello = false
  /**
   * The same record that the handlers of onLoad hold. It is kept here because onBack, which
   * receives the address from the map, has no other way to it.
   */
  private cliente!: Cliente
  private fields!: RecordForm<Cliente, keyof typeof FIELDS>

  override onBuild(): void {
    this.fields = new RecordForm(this, Cliente, this.page.content.form, FIELDS)
  }

  override async onLoad({ fromCarrello = false }: Options): Promise<void> {
    const { app } = this
    const { form, btnRegistrati, cntPrivacy } = this.page.content
    const actions = new Actions(app)
    this.fromCarrello = fromCarrello
    const cliente = newCustomer(app)
    this.cliente = cliente
    this.fields.edit(cliente)
    togglePassword(form.Pwd)
    togglePassword(form.PwdConf)
    form.IndirizzoGeo.item.onClick = () => openMap(app, actions, cliente)
    cntPrivacy.lnkPrivacy.onClick = () => actions.open('PrivacyCondizioni')
    btnRegistrati.onClick = () => actions.run(() => this.register(cliente))
    // Comes last, so that the form and its buttons already work while the languages are loading.
    await new Actions(app).fill(this.page.content, () => offerLanguages(app, form.IDLingua))
  }

  override onBack(_sender: View, info: unknown): void {
    this.fields.takeAddress(this.cliente, info)
  }

  private async register(cliente: Cliente): Promise<void> {
    const { app } = this
    const refusal = await refusalOf(cliente)
    if (refusal) {
      // Awaited before the field is corrected, so the guest is led there once he has dismissed the
      // message.
      await showMessage(app, refusal.text)
      return this.fields.correct(refusal.field)
    }
    // Registering runs inside signIn, so one successful answer creates the customer and signs him
    // in. formOf is called within the callback and reads the record at that moment.
    const { EsitoBool, Testo, errori } = await whileSaving(app, IN_CORSO, () =>
      signIn(app, () => Utente.registra(app, formOf(cliente))),
    )
    // The keys are names of columns, so an error for Username lands at that field. They are set
    // before the result is looked at, because `correct` gets no field below and depends on the
    // errors that stand in the record.
    for (const [name, text] of Object.entries(errori)) cliente.setError(text, name)
    if (!EsitoBool) {
      await showMessage(app, Testo)
      return this.fields.correct()
    }
    Main.hideItems(app)
    // The guest may have left the form while the answer was on its way. He is signed in all the
    // same, and the app has to show it where he is now.
    if (!this.isOpen) Main.showSignedIn(app)
    if (!this.fromCarrello) {
      // Only from the form itself is he taken back to the first screen. If he has moved on, he
      // stays where he is and just gets the message.
      if (this.isOpen) Main.backToFirst(app)
      return showMessage(app, Testo)
    }
    Main.leave(app, 'Registrazione', 'Carrello')
    showToast(app, ORA_ORDINA)
  }
}

/** A new customer with the address that he has chosen for the shops around him or in the checkout. His key stays the same, however often the form is sent. */
function newCustomer(session: Session): Cliente {
  // Two possible sources for a first address: the one chosen for shops nearby and the one in the
  // order data.
  const { appAttiva, utente, doDatiOrdine, objIndirizzoPindaro } = session
  const cliente = new Cliente(session, {
    Codice: generateUID36(),
    IDApp: appAttiva?.Codice,
    IDLingua: utente?.IDLinguaApp,
    TipoLogin: vlTipoLogin.Standard,
  })
  cliente.inserted = true
  // The nearby address counts only if the app has MdlAgenzia, and then it comes first. In all
  // other cases, also if it is missing, the address of the order is taken if there is one. With
  // neither, the field starts empty.
  if (appAttiva?.MdlAgenzia && objIndirizzoPindaro) takeAddress(cliente, objIndirizzoPindaro)
  else if (doDatiOrdine?.IndirizzoGeo) takeAddress(cliente, addressOf(session, doDatiOrdine))
  return cliente
}

interface Refusal {
  readonly text: TranslatableText | string
  /** Where the problem is. Other errors stand at their fields. */
  readonly field?: keyof typeof FIELDS
}

/** The errors that the phone can find without the cloud. */
async function refusalOf(cliente: Cliente): Promise<Refusal | undefined> {
  // Trimmed in the record itself, so the text that is checked is also the text that is sent: "
  // Pomodoro1! " becomes "Pomodoro1!". A password that was never typed becomes null.
  for (const name of ['Pwd', 'PwdConf'] as const) cliente[name] = cliente[name]?.trim() ?? null
  if (!(await cliente.validate())) {
    // He sees everything that is missing, and needn't come back for it.
    requireColumns(cliente, ['PwdConf', 'Telefono'])
    // No field is named, since the errors already stand at their fields. The rules below are
    // reached only by a record that passed validate.
    return { text: VERIFICARE }
  }
  // The translator is passed along because the answer contains a finished text, which is shown as
  // it is.
  const rule = isCorrectPwd(cliente.Pwd ?? '', undefined, translatorOf(cliente.app))
  if (!rule.EsitoBool) return { text: rule.Testo, field: 'Pwd' }
  // Compared after the rule, so a password that is too weak is reported before one that doesn't
  // match.
  if (cliente.Pwd !== cliente.PwdConf) return { text: DIVERSE, field: 'PwdConf' }
  // Checked last, and for blanks too: " " is refused. A form with differing passwords and no phone
  // number first hears about the passwords.
  return isBlank(cliente.Telefono ?? '') ? { text: SENZA_TELEFONO, field: 'Telefono' } : undefined
}

function formOf(cliente: Cliente): Record<string, unknown> {
  // Codice has no field in the form and is added by hand, as are the columns that make up the
  // address behind IndirizzoGeo. A field added to FIELDS is sent without further change here. A
  // name that occurs twice does no harm, since the same value is set again.
  const names = ['Codice', ...Object.keys(FIELDS), ...ADDRESS_COLUMNS]
  return Object.fromEntries(names.map((name) => [name, cliente.getColumn(name)]))
}
