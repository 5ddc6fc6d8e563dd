/*
 * Shows text inputs, a search bar and an autocomplete on one page, laid out in a list so that
 * label positions and states can be compared. Two small helpers shape the rows: row wraps a bare
 * field, and boxed puts an icon in front of it. Nothing is wired to events, so what appears comes
 * from the options alone.
 */
import {
  autoComplete,
  content,
  header,
  icon,
  input,
  item,
  label,
  list,
  note,
  page,
  screenOf,
  searchbar,
  title,
  toolbar,
} from '../../runtime'
import type { Design } from '../../runtime'

/**
 * For fields that bring their own label; the item adds nothing but the list row around them.
 */
const row = (field: Design) => item({ children: { field } })

/** A field as the app's own screens show it. */
const boxed = (image: string, field: Design) =>
  item({
    className: 'input-stacked',
    children: { before: note({ children: { icon: icon({ icon: image }) } }), field },
  })

/**
 * The email error is given outright as errorText, not worked out from the value here, so
 * correcting the address would not remove it from the options. Only the second field asks for
 * autoFocus, as a page can focus one element at a time. The autocomplete's value refers to v, so
 * 'm' means Mele; d and src are optional extras on its entries. The two boxed fields still pass a
 * label although its position is hidden, which keeps a name on the field while the icon takes its
 * visible place.
 */
export class Fields extends screenOf('Fields', {
  page: page({
    children: {
      header: header({ children: { bar: toolbar({ children: { title: title({ text: 'Campi' }) } }) } }),
      content: content({
        children: {
          search: searchbar({ placeholder: 'Cerca prodotti' }),
          list: list({
            children: {
              first: row(input({ label: 'Nome (floating)', labelPosition: 'floating' })),
              second: row(
                input({
                  label: 'Cognome (floating)',
                  labelPosition: 'floating',
                  value: 'Rossi',
                  clear: true,
                  autoFocus: true,
                }),
              ),
              email: row(
                input({
                  label: 'Email (stacked)',
                  labelPosition: 'stacked',
                  type: 'email',
                  value: 'anna@example',
                  errorText: 'Scrivi un indirizzo completo',
                }),
              ),
              phone: row(
                input({
                  label: 'Telefono',
                  labelPosition: 'fixed',
                  type: 'tel',
                  placeholder: '333 1234567',
                }),
              ),
              plain: row(input({ label: 'Etichetta', value: 'senza posizione' })),
              off: row(input({ label: 'Username', value: 'anna.rossi', disabled: true })),
              notes: row(
                input({
                  label: 'Note',
                  labelPosition: 'stacked',
                  type: 'textarea',
                  rows: 2,
                  value: 'Suonare al secondo piano',
                }),
              ),
              fruit: row(
                autoComplete({
                  label: 'Frutta',
                  labelPosition: 'stacked',
                  openOnFocus: true,
                  clear: true,
                  value: 'm',
                  list: [
                    { v: 'm', n: 'Mele' },
                    { v: 'p', n: 'Pere', d: 'di stagione' },
                    { v: 'u', n: 'Uva', src: 'ion:wine' },
                  ],
                }),
              ),
              divider: item({
                type: 'divider',
                children: { label: label({ text: 'Come nelle schermate' }) },
              }),
              user: boxed(
                'vyk-user',
                input({ label: 'Username', labelPosition: 'hidden', value: 'anna.rossi' }),
              ),
              password: boxed(
                'vyk-chiave',
                input({ label: 'Password', labelPosition: 'hidden', type: 'password', value: 'segreta' }),
              ),
            },
          }),
        },
      }),
    },
  }),
}) {}
