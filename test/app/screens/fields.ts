// All kinds of fields, and below them the values that the application side has.

import { box, screenOf } from '../../../runtime'
import type { ElementOf } from '../../../runtime'
import { CloudServices } from '../data/services'
import { field } from './field'

const shops = [
  { n: 'Il più vicino', v: 0 },
  { n: 'Forno Rossi', v: 1 },
  { n: 'Ortofrutta Verdi', v: 2 },
]

export class Fields extends screenOf('Fields', {
  card: box({
    tag: 'section',
    className: 'card wide',
    children: {
      heading: box({ tag: 'h1', text: 'La consegna' }),
      form: box({
        // Within a form, only one radio field of a group can be chosen.
        tag: 'form',
        className: 'fields',
        children: {
          customer: field('Nome', { type: 'text', maxLength: 40, autocomplete: 'off' }),
          secret: field('Parola segreta', { type: 'password', maxLength: 12, autocomplete: 'off' }),
          apples: field('Mele (kg)', { type: 'number', min: 0, step: '0.25' }),
          guests: field('Ospiti', { type: 'number', min: 0, max: 20, value: 4 }),
          day: field('Giorno', { type: 'date' }),
          moment: field('Ora precisa', { type: 'datetime-local' }),
          shop: field('Negozio', { type: 'select', value: 0, list: shops }),
          tip: field('Mancia', { type: 'range', min: 0, max: 10, value: 2 }),
          upstairs: field('Consegna al piano', { type: 'checkbox' }),
          cash: field('In contanti', { type: 'radio', radioGroup: 'payment', checked: true }),
          card: field('Con carta', { type: 'radio', radioGroup: 'payment' }),
          photo: field('Foto del portone', { type: 'file', accept: 'image/*' }),
          notes: field('Note', { type: 'textarea', style: { height: 'auto' } }),
          code: field('Codice', { type: 'static', value: 'BOT-0001' }),
        },
      }),
      summary: box({ tag: 'h2', text: 'Quello che sa la bottega' }),
      known: box({
        tag: 'dl',
        className: 'known',
        children: {
          entry: box({ children: { term: box({ tag: 'dt' }), text: box({ tag: 'dd' }) } }),
        },
      }),
    },
  }),
}) {
  override onBuild(): void {
    const { form, known } = this.card
    // The entry in the design is only a template. Each field gets its own copy.
    known.removeChild(known.entry)
    const fields = [
      form.customer,
      form.secret,
      form.apples,
      form.guests,
      form.day,
      form.moment,
      form.shop,
      form.tip,
      form.upstairs,
      form.cash,
      form.card,
      form.notes,
    ]
    const entries = fields.map(({ caption, input }) => {
      const entry = known.entry.clone()
      entry.term.innerText = caption.innerText
      entry.text.innerText = knownText(input)
      known.appendChild(entry)
      return { input, text: entry.text }
    })
    // One change can cause others: choosing a radio field clears the rest of its group.
    const update = (): void => {
      for (const { input, text } of entries) text.innerText = knownText(input)
    }
    for (const { input } of fields) input.onChange = update
    // Each key press is reported, so that others in the session can read along.
    form.customer.input.onInput = update
    form.photo.input.onUpload = async ([photo]) => {
      if (!photo) return
      const bytes = await CloudServices.weigh(this.app, photo)
      form.photo.caption.innerText = `Arrivata: ${photo.originalName}, ${bytes} byte`
    }
  }
}

function knownText({ type, value, checked }: ElementOf<typeof field>['input']): string {
  if (type === 'checkbox' || type === 'radio') return checked ? 'sì' : 'no'
  if (type === 'password') return `${String(value ?? '').length} caratteri`
  return value === null || value === undefined || value === '' ? '—' : String(value)
}
