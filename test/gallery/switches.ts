/*
 * Shows checkboxes, toggles, radios, ranges and a segment in several states, such as checked,
 * disabled, coloured and indeterminate. The whole screen is one nested tree of widget definitions
 * that goes to `screenOf`, and the class adds no handlers and no state of its own. Two small
 * helpers build the labelled rows, and the few rows that need neither are written out in the tree.
 */
import {
  checkbox,
  content,
  header,
  item,
  label,
  list,
  page,
  radio,
  range,
  screenOf,
  segment,
  segmentButton,
  title,
  toggle,
  toolbar,
} from '../../runtime'
import type { Design } from '../../runtime'

/**
 * Both helpers fill the same two keys and differ only in their order, which JavaScript keeps.
 * Sorting the keys would make them equal.
 */
const before = (field: Design, text: string) => item({ children: { field, label: label({ text }) } })
/**
 * The arguments stand in the order of the children, here the text first.
 */
const behind = (text: string, field: Design) => item({ children: { label: label({ text }), field } })

/**
 * Fields with a `label` of their own sit alone in their item, so their text isn't given twice. The
 * segment starts with 'today', which has to match the `value` of one of its buttons. A range with
 * `dualKnobs` takes a pair instead of a number: 10 and 30 both lie between 0 and 50 and on a step
 * of 5. In the radio group only 'cash' starts checked.
 */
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
          segment: segment({
            value: 'today',
            children: {
              today: segmentButton({ label: 'Oggi', value: 'today' }),
              later: segmentButton({ label: 'Domani', value: 'later', icon: 'calendar' }),
              never: segmentButton({ label: 'Mai', value: 'never', disabled: true }),
            },
          }),
          ranges: list({
            children: {
              one: item({
                children: {
                  label: label({ text: 'Luce' }),
                  field: range({ value: 40, leftIcon: 'remove', rightIcon: 'add' }),
                },
              }),
              two: item({
                children: {
                  field: range({
                    dualKnobs: true,
                    snap: true,
                    min: 0,
                    max: 50,
                    step: 5,
                    value: { lower: 10, upper: 30 },
                    leftLabel: '0 €',
                    rightLabel: '50 €',
                  }),
                },
              }),
              off: item({ children: { field: range({ value: 40, disabled: true }) } }),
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
