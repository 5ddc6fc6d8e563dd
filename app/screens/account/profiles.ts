// The profiles of customers and merchants. They can read and change them here.

import { box, button, content, page, screenOf } from '../../../runtime'
import type { View } from '../../../runtime'
import { isBlank } from '../../library/texts'
import { loadTexts, speak } from '../../session/language'
import { untilDone } from '../../session/untilDone'
import { Cliente } from '../../data/accounts/cliente'
import { Esercente } from '../../data/accounts/esercente'
import type { Profile } from '../../data/accounts/profile'
import { Utente } from '../../data/accounts/utente'
import { Main } from '../navigation/main'
import { Actions } from '../shared/actions'
import { formField } from '../shared/forms'
import { ATTENDI } from '../shared/messages'
import * as record from '../shared/recordForm'
import { topBar } from '../shared/topBar'
import { whileSaving } from '../shared/waits'

/**
 * Both forms spread these two fields into their own, so a change here shows for customers and
 * merchants alike.
 */
const NAMES = {
  Nome: formField({ label: 'Nome *', autocomplete: 'given-name', width: 'half' }),
  Cognome: formField({ label: 'Cognome *', autocomplete: 'family-name', width: 'half' }),
}
const telephone = (label: string) => formField({ label, type: 'tel', autocomplete: 'tel' })

const saveButton = () =>
  button({ label: 'Salva', className: 'button-highlight mt-4', block: true, round: true })

/**
 * The keys are names of columns of Cliente and the order is that of the form. The same table
 * builds the page and is given to RecordForm, so the two can't drift apart.
 */
const CUSTOMER = {
  Username: record.fixedField('Username *'),
  Email: record.fixedField('Email *'),
  Telefono: telephone('Telefono *'),
  ...NAMES,
  Genere: record.genderField(),
  IDLingua: record.choiceField('Lingua *'),
  IndirizzoGeo: record.addressField(),
}

/**
 * The form works on `app.cliente` itself, which the rest of the app uses as well. onBuild ties the
 * fields to the class, onLoad to the customer, and an address chosen on the map comes back through
 * onBack. Because unsaved edits are already in the shared record, leaving has to undo them.
 */
export class MieiDatiCli extends screenOf('MieiDatiCli', {
  page: page({
    children: {
      header: topBar('I miei dati'),
      content: content({
        padding: 'padding',
        children: { form: box({ className: 'form-grid', children: CUSTOMER }), bntSalva: saveButton() },
      }),
    },
  }),
}) {
  /**
   * Set in onBuild and not in a constructor, hence the "!". onLoad and onBack rely on it.
   */
  private fields!: record.RecordForm<Cliente, keyof typeof CUSTOMER>

  override onBuild(): void {
    this.fields = new record.RecordForm(this, Cliente, this.page.content.form, CUSTOMER)
  }

  override async onLoad(): Promise<void> {
    const { app } = this
    const { content: middle, header: top } = this.page
    // The app must have a customer before this screen opens.
    const cliente = app.cliente!
    const actions = new Actions(app)
    this.fields.edit(cliente)
    middle.form.IndirizzoGeo.item.onClick = () => record.openMap(app, actions, cliente)
    middle.bntSalva.onClick = () =>
      actions.run(async () => {
        // A phone number of spaces counts as missing: " " gives the text of SENZA_TELEFONO, "333"
        // gives an empty string. `save` takes that text along, so that the record's own check and
        // this one are dealt with together.
        const missing = isBlank(cliente.Telefono ?? '') ? record.SENZA_TELEFONO.t : ''
        // The phone field is named only if the number is missing. After another failure RecordForm
        // gets no name and has to find the field by itself.
        if (!(await save(this, cliente, missing))) this.fields.correct(missing ? 'Telefono' : undefined)
      })
    // Changes that weren't saved are dropped. Otherwise the checkout would use them.
    top.navbar.onBackButton = () => {
      // While a save is running the values are left alone. Restoring them now would put the old
      // ones back into a record whose new ones are being stored.
      if (!record.isOnItsWay(cliente)) cliente.restoreOriginal()
      Main.pop(app)
    }
    // The handlers above are set before this wait, so the form can be used while the languages are
    // still loading.
    await new Actions(app).fill(middle, () => record.offerLanguages(app, middle.form.IDLingua))
  }

  override onBack(_sender: View, info: unknown): void {
    this.fields.takeAddress(this.app.cliente!, info)
  }
}

/**
 * Unlike the customer's form this one has the phone number without an asterisk, and neither gender
 * nor address.
 */
const MERCHANT = {
  Username: record.fixedField('Username *'),
  Email: record.fixedField('Email *'),
  NomeNegozio: record.fixedField('Negozio *'),
  ...NAMES,
  Telefono: telephone('Telefono'),
  IDLingua: record.choiceField('Lingua *'),
}

/**
 * Since no phone number is required here, `save` gets no further message and `correct` no field.
 * No map is opened either, so there is no onBack.
 */
export class MieiDatiEse extends screenOf('MieiDatiEse', {
  page: page({
    children: {
      header: topBar('I miei dati'),
      content: content({
        padding: 'padding',
        children: { form: box({ className: 'form-grid', children: MERCHANT }), bntSalva: saveButton() },
      }),
    },
  }),
}) {
  private fields!: record.RecordForm<Esercente, keyof typeof MERCHANT>

  override onBuild(): void {
    this.fields = new record.RecordForm(this, Esercente, this.page.content.form, MERCHANT)
  }

  override async onLoad(): Promise<void> {
    const { app } = this
    const { form, bntSalva } = this.page.content
    const esercente = app.esercente!
    const actions = new Actions(app)
    this.fields.edit(esercente)
    bntSalva.onClick = () =>
      actions.run(async () => {
        if (!(await save(this, esercente))) this.fields.correct()
      })
    await new Actions(app).fill(this.page.content, () => record.offerLanguages(app, form.IDLingua))
  }
}

/** `missing`: a further message, about something that this form requires. */
async function save(form: MieiDatiCli | MieiDatiEse, profile: Profile, missing = ''): Promise<boolean> {
  const { app: session } = form
  // After a refusal or a failure nothing below happens: the language stays, the form stays open,
  // and the caller leads the user to the field.
  if (!(await record.saveRecord(session, profile, missing))) return false
  const { IDLingua } = profile
  // The language is changed only if one is chosen and it differs from that of the signed-in user.
  // With "ENG" in the profile and "ITA" in the app the steps below run; with "ITA" in both they
  // don't.
  if (IDLingua && IDLingua !== session.utente?.IDLinguaApp) {
    const language = await whileSaving(session, ATTENDI, () =>
      untilDone(session, () => Utente.usaLingua(session, IDLingua)),
    )
    // The screen to which he returns shows his choices in this language at once.
    await loadTexts(session, language)
    // Comes after loadTexts has ended, so the texts are there when the open screens change over.
    speak(session, language)
  }
  // He may have gone back meanwhile, and write in the same form again.
  if (form.isOpen) Main.leave(session, session.esercente ? 'MieiDatiEse' : 'MieiDatiCli')
  // Also true if the form was closed meanwhile: the result tells whether the profile was saved,
  // not whether the screen was left.
  return true
}
