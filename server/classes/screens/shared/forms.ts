// Fields with their captions, as the app's forms have them.

import { box, button, buttons, icon, input, item, label as itemLabel, text, toggle } from '../../../runtime'
import type { Design } from '../../../runtime'

/**
 * formField takes label, icon, type and width out for itself. Whatever else is declared here goes
 * to the input unchanged, so a new property must be one that the input knows.
 */
interface FieldProperties {
  readonly label: string
  readonly icon?: string
  readonly autocomplete?: string
  readonly type?: 'text' | 'email' | 'tel' | 'textarea'
  readonly maxLength?: number
  readonly disabled?: boolean
  /** The width within a row of a "form-grid". */
  readonly width?: 'half' | 'quarter' | 'most'
}

const TEXT_ROWS = 5

/**
 * The label serves twice, as the caption and as the input's title. Without an icon name the item
 * has no icon child at all. The width becomes a second class: 'half' gives "form-field half".
 */
export const formField = ({ label, icon: iconName, type = 'text', width, ...more }: FieldProperties) =>
  box({
    className: width ? `form-field ${width}` : 'form-field',
    children: {
      caption: text({ text: label, className: 'd-block font-14' }),
      item: item({
        type: 'default',
        className: 'input-stacked',
        children: {
          ...(iconName ? { icon: icon({ icon: iconName }) } : {}),
          field: input({ type, title: label, ...(type === 'textarea' ? { rows: TEXT_ROWS } : {}), ...more }),
        },
      }),
    },
  })

/** A switch with its name. */
export const switchRow = (label: string, iconName?: string) =>
  item({
    detail: 'none',
    wrapText: true,
    children: {
      ...(iconName ? { icon: icon({ icon: iconName }) } : {}),
      label: itemLabel({ text: label }),
      field: toggle({ title: label }),
    },
  })

/** A field for a password. Its button shows the typed text. */
export const passwordField = (
  label: string,
  autocomplete: 'current-password' | 'new-password',
  hint?: string,
) =>
  box({
    className: 'form-field',
    children: {
      caption: text({ text: label, className: 'd-block font-14' }),
      item: item({
        type: 'default',
        className: 'input-stacked',
        children: {
          icon: icon({ icon: 'vyk-chiave' }),
          field: input({ type: 'password', title: label, autocomplete }),
          buttons: buttons({
            children: { btnShowPwd: button({ icon: 'vyk-occhio-chiuso', title: 'Mostra la password' }) },
          }),
        },
      }),
      ...(hint ? { hint: text({ text: hint, className: 'd-block quiet font-13 mt-1' }) } : {}),
    },
  })

/**
 * Derived from the design, so that renaming a child in passwordField stops togglePassword from
 * compiling.
 */
type PasswordField = ReturnType<typeof passwordField> extends Design<infer Field> ? Field : never

/**
 * passwordField gives its button no handler, so a screen must call this for the button to work.
 */
export function togglePassword({
  item: {
    field,
    buttons: { btnShowPwd },
  },
}: PasswordField): void {
  btnShowPwd.onClick = () => {
    // The input's type is the only state, read once before it changes: 'password' becomes 'text'
    // with the open eye, and the next tap reverses both.
    const isHidden = field.type === 'password'
    field.type = isHidden ? 'text' : 'password'
    btnShowPwd.icon = isHidden ? 'vyk-occhio-aperto' : 'vyk-occhio-chiuso'
  }
}
