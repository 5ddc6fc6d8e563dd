// Fields whose value is chosen.

import {
  content,
  header,
  icon,
  item,
  label,
  list,
  note,
  page,
  screenOf,
  select,
  title,
  toolbar,
} from '../../runtime'
import type { Design } from '../../runtime'

/**
 * The v is what a select's value refers to and n is the caption: 'F' stands for Femmina. The '-'
 * is an ordinary choice with a long caption, not the absence of one.
 */
const SESSI = [
  { v: 'M', n: 'Maschio' },
  { v: 'F', n: 'Femmina' },
  { v: '-', n: 'Preferisco non dirlo, e comunque non vi riguarda affatto' },
]
/**
 * Each v is the name's position in the array, so the selects below depend on the order: '0,2'
 * means Mozzarella and Prosciutto. Inserting a name at the front would shift what they preselect.
 */
const AGGIUNTE = ['Mozzarella', 'Funghi', 'Prosciutto', 'Olive'].map((n, v) => ({ v, n }))

/**
 * Wraps a lone field in a list item, for selects that carry their own label or title.
 */
const row = (field: Design) => item({ children: { field } })
/**
 * Spread first in each select, so an option written after it would win over the shared one.
 */
const captions = { okText: 'Conferma', cancelText: 'Annulla', placeholder: 'Scegli' } as const

/**
 * One select per row, differing in label placement, preselected value or state. The row named
 * beside keeps its label as a separate child of the item, whereas own hands it to the select. The
 * rows empty, floating and wrong set no value, which leaves the placeholder 'Scegli' relevant to
 * them. The multiple selects take their value as one comma-separated string: in chips, '0,1,2'
 * covers the first three extras and leaves out Olive.
 */
export class Choices extends screenOf('Choices', {
  page: page({
    children: {
      header: header({ children: { bar: toolbar({ children: { title: title({ text: 'Scelte' }) } }) } }),
      content: content({
        children: {
          list: list({
            children: {
              beside: item({
                children: {
                  label: label({ text: 'Sesso' }),
                  field: select({ ...captions, list: SESSI, value: 'F' }),
                },
              }),
              own: row(select({ ...captions, label: 'Sesso', list: SESSI, value: 'M', clear: true })),
              empty: row(select({ ...captions, label: 'Sesso', list: SESSI })),
              stacked: row(
                select({
                  ...captions,
                  label: 'Sesso (stacked)',
                  labelPosition: 'stacked',
                  list: SESSI,
                  value: '-',
                }),
              ),
              floating: row(
                select({ ...captions, label: 'Sesso (floating)', labelPosition: 'floating', list: SESSI }),
              ),
              wrong: row(
                select({
                  ...captions,
                  label: 'Sesso',
                  labelPosition: 'stacked',
                  list: SESSI,
                  errorText: 'Scegli qualcosa',
                }),
              ),
              off: row(select({ ...captions, label: 'Bloccato', list: SESSI, value: 'F', disabled: true })),
              several: row(
                select({ ...captions, title: 'Aggiunte', list: AGGIUNTE, multiple: true, value: '0,2' }),
              ),
              chips: row(
                select({
                  ...captions,
                  title: 'Aggiunte',
                  list: AGGIUNTE,
                  multiple: true,
                  useChips: true,
                  value: '0,1,2',
                }),
              ),
              boxed: item({
                className: 'input-stacked',
                children: {
                  before: note({ children: { icon: icon({ icon: 'vyk-user' }) } }),
                  field: select({ ...captions, title: 'Sesso', list: SESSI, value: 'F' }),
                },
              }),
            },
          }),
        },
      }),
    },
  }),
}) {}
