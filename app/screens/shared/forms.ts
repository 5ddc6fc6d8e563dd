// Fields with their captions, as the app's forms have them.

import { box, button, buttons, icon, input, item, label as itemLabel, text, toggle } from '../../../runtime'
import type { Designs, ElementOf, IonInput, RemElem } from '../../../runtime'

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

/** The frame of a field: its caption, and an item with the field and whatever stands beside it. */
export const captioned = <const Children extends Designs>(
  caption: string,
  children: Children,
  { className = 'form-field', hint }: { readonly className?: string; readonly hint?: string } = {},
) =>
  box({
    className,
    children: {
      caption: text({ text: caption, className: 'd-block font-14' }),
      item: item({ type: 'default', className: 'input-stacked', children }),
      ...(hint ? { hint: text({ text: hint, className: 'd-block quiet font-13 mt-1' }) } : {}),
    },
  })

export const formField = ({ label, icon: iconName, type = 'text', width, ...more }: FieldProperties) =>
  captioned(
    label,
    {
      ...(iconName ? { icon: icon({ icon: iconName }) } : {}),
      field: input({ type, title: label, ...(type === 'textarea' ? { rows: TEXT_ROWS } : {}), ...more }),
    },
    { className: width && `form-field ${width}` },
  )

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
  captioned(
    label,
    {
      icon: icon({ icon: 'vyk-chiave' }),
      field: input({ type: 'password', title: label, autocomplete }),
      buttons: buttons({
        children: { btnShowPwd: button({ icon: 'vyk-occhio-chiuso', title: 'Mostra la password' }) },
      }),
    },
    { hint },
  )

type PasswordField = ElementOf<typeof passwordField>

export function togglePassword({
  item: {
    field,
    buttons: { btnShowPwd },
  },
}: PasswordField): void {
  const tell = (isShown: boolean): void => btnShowPwd.setAttribute('aria-pressed', String(isShown))
  tell(false)
  btnShowPwd.onClick = () => {
    const isHidden = field.type === 'password'
    tell(isHidden)
    field.type = isHidden ? 'text' : 'password'
    btnShowPwd.icon = isHidden ? 'vyk-occhio-aperto' : 'vyk-occhio-chiuso'
  }
}

/** Enter in a form's last field presses its button. */
export function pressWithEnter(field: IonInput, formButton: RemElem): void {
  field.onKey = () => formButton.click()
  // By now the field has reported what was typed.
  field.enableKeyEvent({ keys: 'Enter', type: 'down', inputs: true })
}
