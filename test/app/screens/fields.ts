// One field of every kind, and below them what the application knows of each.

import type { ScreenDesign } from '../../../server/view/screen'
import { screen } from '../../../server/view/screen'
import type { Input } from '../../../server/view/widgets'
import { field } from './field'

const shops = [
  { n: 'Il più vicino', v: 0 },
  { n: 'Forno Rossi', v: 1 },
  { n: 'Ortofrutta Verdi', v: 2 },
]

const design = {
  name: 'Fields',
  elements: [
    {
      name: 'card',
      class: 'Container',
      tag: 'section',
      className: 'card wide',
      children: [
        { name: 'heading', class: 'Container', tag: 'h1', '&innerText': { t: 'La consegna' } },
        {
          name: 'form',
          class: 'Container',
          // Radio fields exclude each other within one form.
          tag: 'form',
          className: 'fields',
          children: [
            field('customer', 'Nome', { type: 'text', maxLength: 40, autocomplete: 'off' }),
            field('secret', 'Parola segreta', { type: 'password', maxLength: 12, autocomplete: 'off' }),
            field('apples', 'Mele (kg)', { type: 'number', min: 0, step: '0.25' }),
            field('guests', 'Ospiti', { type: 'number', min: 0, max: 20, value: 4 }),
            field('day', 'Giorno', { type: 'date' }),
            field('moment', 'Ora precisa', { type: 'datetime-local' }),
            field('shop', 'Negozio', { type: 'select', value: 0, list: shops }),
            field('tip', 'Mancia', { type: 'range', min: 0, max: 10, value: 2 }),
            field('upstairs', 'Consegna al piano', { type: 'checkbox' }),
            field('cash', 'In contanti', { type: 'radio', radioGroup: 'payment', checked: true }),
            field('card', 'Con carta', { type: 'radio', radioGroup: 'payment' }),
            field('photo', 'Foto del portone', { type: 'file', accept: 'image/*' }),
            field('notes', 'Note', { type: 'textarea', style: { height: 'auto' } }),
            field('code', 'Codice', { type: 'static', value: 'BOT-0001' }),
          ],
        },
        { name: 'summary', class: 'Container', tag: 'h2', '&innerText': { t: 'Quello che sa la bottega' } },
        {
          name: 'known',
          class: 'Container',
          tag: 'dl',
          className: 'known',
          children: [
            {
              name: 'entry',
              class: 'Container',
              children: [
                { name: 'term', class: 'Container', tag: 'dt' },
                { name: 'text', class: 'Container', tag: 'dd' },
              ],
            },
          ],
        },
      ],
    },
  ],
} as const satisfies ScreenDesign

export class Fields extends screen(design) {
  override onBuild(): void {
    const { form, known } = this.card
    // The entry of the design is the pattern; each field gets a copy of its own.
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
    // One change can change others: a radio field that is chosen clears the rest of its group.
    const update = (): void => {
      for (const { input, text } of entries) text.innerText = knownText(input)
    }
    for (const { input } of fields) input.onChange = update
    // Each key press counts, so that whoever shares the session can read along.
    form.customer.input.onInput = update
    form.photo.visible = !this.app.runsLocally()
    form.photo.input.onUpload = ([photo]) => {
      form.photo.caption.innerText = `Arrivata: ${photo?.originalName}`
    }
  }
}

function knownText({ type, value, checked }: Input): string {
  if (type === 'checkbox' || type === 'radio') return checked ? 'sì' : 'no'
  if (type === 'password') return `${String(value ?? '').length} caratteri`
  return value === null || value === undefined || value === '' ? '—' : String(value)
}
