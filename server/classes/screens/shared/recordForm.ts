// Forms of one record. Each field has the name of a column: it shows what the column holds, and whatever the user types or
// chooses there goes into the record, which also tells the field what is wrong.

import { box, button, buttons, Collection, input, item, select, text } from '../../../runtime'
import type { Design, Document, DocumentClass, Session, View } from '../../../runtime'
import { vlMessage } from '../../valueLists/app'
import { indirizzoDi } from '../../ZOVIR/accounts/indirizzo'
import type { ConIndirizzo } from '../../ZOVIR/accounts/indirizzo'
import { Appl } from '../../ZOVIR/tenants/appl'
import type { Actions } from './actions'
import { formField } from './forms'
import { showMessage, whileWaiting } from './messages'

const SALVATAGGIO = { t: 'Salvataggio in corso...' }
export const VERIFICARE = {
  t: 'Verificare i dati inseriti.<br>I campi contrassegnati da (*) sono obbligatori.',
}

type FieldElement = Parameters<Collection['linkElementToColumn']>[1]
interface FormField {
  readonly item: { readonly field: FieldElement }
}

/** `form`: what has become of the design. The form's record is the `document` of what this returns. */
export function recordForm<D extends Document, Name extends string>(
  view: View,
  rowClass: DocumentClass<D>,
  form: Readonly<Record<NoInfer<Name>, FormField>>,
  design: Readonly<Record<Name, unknown>>,
): Collection<D> {
  const record = view.addPart(new Collection<D>(view))
  record.setRowClass(rowClass)
  record.onBind = () => {
    for (const name of Object.keys(design) as Name[]) record.linkElementToColumn(name, form[name].item.field)
  }
  return record
}

/** Nobody can change it here. */
export const fixedField = (label: string) => formField({ label, disabled: true })

interface Choice {
  /** Stored value. */
  readonly v: string
  /** Shown text. */
  readonly n: string
}

export const choiceField = (label: string, list: readonly Choice[] = []) =>
  box({
    className: 'form-field',
    children: {
      caption: text({ text: label, className: 'd-block font-14' }),
      item: item({
        type: 'default',
        className: 'input-stacked',
        children: {
          field: select({
            label,
            labelPosition: 'hidden',
            list,
            title: label,
            okText: 'Conferma',
            cancelText: 'Annulla',
          }),
        },
      }),
    },
  })

type ChoiceField = ReturnType<typeof choiceField> extends Design<infer Field> ? Field : never

export const genderField = () =>
  choiceField('Sesso', [
    { v: 'M', n: 'Maschio' },
    { v: 'F', n: 'Femmina' },
    { v: 'A', n: 'Altro' },
  ])

/** Those of the town's app. */
export async function offerLanguages(session: Session, { item: { field } }: ChoiceField): Promise<void> {
  const languages = await Appl.getCollLingua(session, session.appAttiva?.Codice ?? '')
  field.list = Array.from(languages, ({ Codice, Descrizione }) => ({ v: Codice ?? '', n: Descrizione ?? '' }))
}

/** Shows an address. A tap anywhere on it opens the map. */
export const addressField = () =>
  box({
    className: 'form-field address-field',
    children: {
      caption: text({ text: 'Indirizzo *', className: 'd-block font-14' }),
      item: item({
        type: 'default',
        className: 'input-stacked cursor-pointer',
        children: {
          field: input({ type: 'textarea', rows: 2, title: 'Indirizzo', disabled: true }),
          buttons: buttons({
            children: { btn: button({ icon: 'vyk-pin-mappa', title: 'Scegli sulla mappa', clear: true }) },
          }),
        },
      }),
    },
  })

export function openMap(session: Session, actions: Actions, record: ConIndirizzo): Promise<void> {
  return actions.open('GoogleMaps', { popup: true, objIndirizzo: indirizzoDi(session, record) })
}

/** Stores the record. Whatever keeps it from that, the user reads. `missing`: what its class doesn't ask for, but this form. */
export async function saveRecord(session: Session, record: Document, missing = ''): Promise<boolean> {
  const problem = await whileWaiting(session, SALVATAGGIO, async () => {
    if (!(await record.validate())) return VERIFICARE
    if (missing) return missing
    return (await record.save()) ? '' : vlMessage.ErroreInatteso
  })
  await showMessage(session, problem || vlMessage.SalvataggioEseguito)
  return !problem
}
