import {
  checkbox,
  content,
  header,
  item,
  label,
  list,
  page,
  radio,
  screenOf,
  title,
  toggle,
  toolbar,
} from '../../server/runtime'
import type { Design } from '../../server/runtime'

const before = (field: Design, text: string) => item({ children: { field, label: label({ text }) } })
const behind = (text: string, field: Design) => item({ children: { label: label({ text }), field } })

export class Switches extends screenOf('Switches', {
  page: page({
    children: {
      header: header({
        children: { bar: toolbar({ children: { title: title({ text: 'Interruttori' }) } }) },
      }),
      content: content({
        children: {
          list: list({
            children: {
              remember: behind('Ricordami', toggle({ checked: true })),
              gift: behind('Regalo', toggle()),
              dark: behind('Modalità scura', toggle({ checked: true, color: 'danger' })),
              blocked: behind('Bloccato', toggle({ checked: true, disabled: true })),
              ownToggle: item({ children: { field: toggle({ label: 'Testo proprio', checked: true }) } }),
              terms: before(checkbox({ checked: true }), 'Accetto le condizioni'),
              invoice: before(checkbox(), 'Voglio la fattura'),
              unknown: before(checkbox({ indeterminate: true }), 'Alcuni sì e altri no'),
              right: behind('Casella a destra', checkbox({ checked: true, color: 'secondary' })),
              off: before(checkbox({ checked: true, disabled: true }), 'Bloccata'),
              ownCheckbox: item({ children: { field: checkbox({ label: 'Testo proprio', checked: true }) } }),
            },
          }),
          group: list({
            radioGroup: true,
            children: {
              cash: behind('Contanti', radio({ value: 'cash', checked: true })),
              card: behind('Carta', radio({ value: 'card' })),
              left: before(radio({ value: 'left', disabled: true }), 'Bonifico'),
            },
          }),
        },
      }),
    },
  }),
}) {}
