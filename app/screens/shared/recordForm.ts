// Forms for one record. Each field has the name of a column. It shows the column's value and its error, and changes the
// value when the user edits it.

import { plainText } from '../../../common/texts'
import type { TranslatableText } from '../../../common/texts'
import { isRecord } from '../../../common/values'
import { button, buttons, Collection, input, select, widgetClasses } from '../../../runtime'
import type {
  AnyElement,
  Document,
  DocumentClass,
  ElementOf,
  IonInput,
  Session,
  View,
} from '../../../runtime'
import { forgetState, keepState, keptState } from '../../session/keptState'
import { untilDone } from '../../session/untilDone'
import { vlMessage } from '../../valueLists/app'
import { ADDRESS_COLUMNS, addressOf, takeAddress } from '../../data/accounts/indirizzo'
import type { WithAddress, ChosenAddress } from '../../data/accounts/indirizzo'
import { VERIFICARE } from '../../data/accounts/profile'
import { Appl } from '../../data/tenants/appl'
import type { Actions } from './actions'
import { captioned, formField } from './forms'
import { SENZA_RETE, showMessage } from './messages'
import { whileSaving } from './waits'

const SALVATAGGIO = { t: 'Salvataggio in corso...' }
export const SENZA_TELEFONO = { t: 'Inserire il numero di telefono' }

interface FormField {
  /** Any widget that shows a value. */
  readonly item: { readonly field: AnyElement }
}

/** `form`: what has become of the design. */
export class RecordForm<D extends Document, Name extends string> {
  private readonly records: Collection<D>
  private readonly names: readonly Name[]
  /** Columns that outlast the page with what was typed. Passwords don't. */
  private readonly kept: readonly string[]

  constructor(
    private readonly view: View,
    rowClass: DocumentClass<D>,
    private readonly form: Readonly<Record<NoInfer<Name>, FormField>>,
    design: Readonly<Record<Name, unknown>>,
  ) {
    const names = Object.keys(design) as Name[]
    this.names = names
    const records = view.addPart(new Collection<D>(view))
    records.setRowClass(rowClass)
    records.onBind = () => {
      for (const name of names) records.linkElementToColumn(name, form[name].item.field)
    }
    records.onValueChange = () => this.keep()
    this.records = records
    const kept: string[] = [...ADDRESS_COLUMNS]
    for (const name of names) {
      const { field } = form[name].item
      if (field instanceof widgetClasses.IonInput) {
        if (field.type === 'password') continue
        // Somebody listens, so it reports each letter, and not only what its user has finished.
        field.onInput = () => undefined
      }
      kept.push(name)
    }
    this.kept = kept
    view.onClose = () => forgetState(view.app, 'vykTyped')
  }

  /** Shows the record, with what was typed into the form before the page was loaded again. */
  edit(record: D): void {
    const typed = keptState(this.view.app, 'vykTyped')
    if (isRecord(typed) && typed.form === this.view.className && isRecord(typed.values))
      for (const name of this.kept)
        if (typed.values[name] !== undefined) record.setValue(name, typed.values[name])
    this.records.document = record
  }

  /** Leads the user to what he must correct: the first field with an error, or else this one. */
  correct(name?: Name): void {
    const wrong = this.names.find((each) => this.records.document?.getError(each)) ?? name
    if (wrong) this.form[wrong].item.field.focus()
  }

  /** The address that the user has found on the map, if that is where he comes from. */
  takeAddress(record: WithAddress, info: unknown): void {
    const { objIndirizzo } = info as Partial<ChosenAddress>
    if (!objIndirizzo) return
    takeAddress(record, objIndirizzo)
    // Nobody types here, so nothing else would take back that it is missing.
    this.records.document?.setError('', 'IndirizzoGeo')
    this.keep()
  }

  private keep(): void {
    const { document: record } = this.records
    if (!record) return
    const changed = this.kept.filter((name) => record.inserted || record.originalValues?.has(name))
    const values = Object.fromEntries(changed.map((name) => [name, record.getColumn(name)]))
    keepState(this.view.app, 'vykTyped', { form: this.view.className, values })
  }
}

/** For a screen with a single such field: it outlasts the page with what was typed. */
export function keepTyped(view: View, field: IonInput): void {
  const { app, className: form } = view
  const typed = keptState(app, 'vykTyped')
  if (isRecord(typed) && typed.form === form) field.value = plainText(typed.text ?? '')
  field.onInput = () => {
    keepState(app, 'vykTyped', { form, text: field.value })
  }
  view.onClose = () => forgetState(app, 'vykTyped')
}

/** A field that the user can't change here. */
export const fixedField = (label: string) => formField({ label, disabled: true })

interface Choice {
  /** Stored value. */
  readonly v: string
  /** Shown text. */
  readonly n: string
}

export const choiceField = (label: string, list: readonly Choice[] = []) =>
  captioned(label, {
    field: select({
      label,
      labelPosition: 'hidden',
      list,
      okText: 'Conferma',
      cancelText: 'Annulla',
    }),
  })

type ChoiceField = ElementOf<typeof choiceField>

export const genderField = () =>
  choiceField('Sesso', [
    { v: 'M', n: 'Maschio' },
    { v: 'F', n: 'Femmina' },
    { v: 'A', n: 'Altro' },
  ])

/** Lets the user choose from the languages of the town's app. */
export async function offerLanguages(session: Session, { item: { field } }: ChoiceField): Promise<void> {
  const languages = await Appl.getCollLingua(session, session.appAttiva?.Codice ?? '')
  field.list = Array.from(languages, ({ Codice, Descrizione }) => ({ v: Codice ?? '', n: Descrizione ?? '' }))
}

/** Shows an address. A tap on it opens the map. */
export const addressField = () =>
  captioned(
    'Indirizzo *',
    {
      field: input({ type: 'textarea', rows: 2, title: 'Indirizzo', disabled: true }),
      buttons: buttons({
        children: { btn: button({ icon: 'vyk-pin-mappa', title: 'Scegli sulla mappa', clear: true }) },
      }),
    },
    { className: 'form-field address-field' },
  )

export function openMap(session: Session, actions: Actions, record: WithAddress): Promise<void> {
  return actions.open('GoogleMaps', { popup: true, objIndirizzo: addressOf(session, record) })
}

/** The saves that still run. Their users may have gone back meanwhile, and have opened the form again. */
const running = new WeakMap<Document, Promise<Problem>>()
type Problem = TranslatableText | string

/** Whether the record is still on its way to the cloud. */
export const isOnItsWay = (record: Document): boolean => running.has(record)

/**
 * Saves the record. When that isn't possible, the user reads why. `missing`: a message about something that only this
 * form requires.
 */
export async function saveRecord(session: Session, record: Document, missing = ''): Promise<boolean> {
  const problem = await whileSaving(session, SALVATAGGIO, () => {
    const save = session.userTurns.run(() => store(session, record, missing))
    running.set(record, save)
    return save.finally(() => running.get(record) === save && running.delete(record))
  })
  await showMessage(session, problem || vlMessage.SalvataggioEseguito)
  return !problem
}

/** Gives what has gone wrong. */
async function store(session: Session, record: Document, missing: string): Promise<Problem> {
  if (!(await record.validate())) return VERIFICARE
  if (missing) return missing
  try {
    await untilDone(session, async () => {
      if (!(await record.save())) throw record.saveError()
    })
    return ''
  } catch {
    return session.sync?.isConnected() ? vlMessage.ErroreInatteso : SENZA_RETE
  }
}
