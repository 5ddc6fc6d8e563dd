// What the app can open over its pages for a moment, and what comes back.

export interface PopupButton {
  text: string
  /** The popup's answer when this button is pressed. Without an id it is the button's position, from 0. */
  id?: number
  /** Class words in place of the usual ones. */
  cssClass?: string
  destructive?: boolean
}

export interface AlertButton extends PopupButton {
  focus?: boolean
}

export interface AlertInput {
  /** The kind of text field, or a choice. */
  type?: 'radio' | 'checkbox' | 'textarea' | 'text' | 'password' | 'number' | 'email' | 'tel' | 'url' | 'date'
  /** The name of the field's value in the answer. */
  id: string
  label?: string
  value?: string
  placeholder?: string
  rows?: number
  /** Class words of the element around the field. */
  class?: string
  focus?: boolean
  checked?: boolean
  /** An icon or a picture before the label of a choice. */
  icon?: string
  src?: string
}

export interface AlertOptions {
  /** Title, subtitle and message are markup. */
  title?: string
  subtitle?: string
  message?: string
  buttons?: readonly (AlertButton | string)[]
  inputs?: readonly AlertInput[]
  /** Styles or class words. */
  style?: string
  /** Where the box stands in the app, in pixels. */
  rect?: { top?: number; left?: number; width?: number; height?: number }
  maxWidth?: string
  /** The height of each group of inputs. */
  maxHeight?: string
  /** Shows a field above the choices in which the user can search them. */
  canFilter?: boolean
  filterText?: string
  /** Several choices can be made. In a list that can be searched, the space bar writes and Ctrl with it chooses. */
  multiple?: boolean
  /** The alert closes with the first choice, without a button. */
  clickToAccept?: boolean
  /**
   * The user hasn't asked for it. It stays away while he types, and a tap at the moment when it opens was meant for what it
   * covers.
   */
  unasked?: boolean
}

export interface ActionSheetButton extends PopupButton {
  icon?: string
  /** The button stands apart from the others. Whoever leaves the sheet without a choice has pressed it. */
  cancel?: boolean
}

export interface ActionSheetOptions {
  title?: string
  buttons?: readonly (ActionSheetButton | string)[]
}

export interface MenuItem {
  /** The menu's answer when this item is chosen. */
  id: unknown
  title: string
  /** The title is markup. */
  html?: boolean
  subtitle?: string
  icon?: string
  disabled?: boolean
  style?: string
}

export interface MenuOptions {
  items?: readonly MenuItem[]
  style?: string
  /** The menu's place in the app, or the element beside which it stands. */
  rect?: string | Partial<Record<'top' | 'right' | 'bottom' | 'left', string>>
  refObj?: string
  whisker?: boolean
  position?: 'top' | 'right' | 'bottom' | 'left'
  offset?: number
  /** Milliseconds that the menu takes to appear; false: it appears at once. */
  animation?: boolean | number
}

export interface ToastOptions {
  message?: string
  html?: boolean
  position?: 'bottom' | 'top' | 'middle'
  style?: string
  showCloseButton?: boolean
  closeButtonText?: string
  /** Milliseconds until the toast goes. One with a button stays until the button is pressed. */
  duration?: number
}

export interface LoadingOptions {
  /** Covers with different ids are shown and taken away independently. */
  id?: string
  message?: string
  style?: string
  showSpinner?: boolean
  showBackdrop?: boolean
  /** The page's own way back can still be pressed: its arrow, or a button with the class word `close-button`. */
  canGoBack?: boolean
  /** Milliseconds until the cover goes by itself. */
  duration?: number
  /** Takes the cover away. */
  dismiss?: boolean
}

/** A box of the Bootstrap set. */
export interface BoxOptions {
  /** Markup. */
  message?: string
  title?: string
  size?: 'large' | 'small'
  /** By their names, which are their answers: "ok", "cancel" or others. */
  buttons?: Readonly<Record<string, { label?: string; className?: string }>>
  /** False: only a button closes the box. */
  onEscape?: boolean
  backdrop?: boolean | 'static'
  /** False: there is no button beside the title. */
  closeButton?: boolean
  /** False: the box is there at once, without a movement. */
  animate?: boolean
  className?: string
}

/** The answer of an alert with inputs: each value under its input's id, and the chosen radio button as `value`. */
export interface AlertAnswer {
  button: number | null
  value?: string
  [input: string]: unknown
}

/** The options of each kind and what it answers. Whoever leaves it without an answer gives null or nothing. */
export interface Popups {
  alert: { options: AlertOptions; answer: number | null }
  actionsheet: { options: ActionSheetOptions; answer: number | undefined }
  menu: { options: MenuOptions; answer: unknown }
  toast: { options: ToastOptions; answer: undefined }
  loading: { options: LoadingOptions; answer: undefined }
  // These are shown once a screen has widgets of the Bootstrap set.
  confirm: { options: BoxOptions; answer: boolean | undefined }
  prompt: { options: BoxOptions; answer: string | undefined }
  dialog: { options: BoxOptions; answer: string | undefined }
}

export type PopupKind = keyof Popups

export type PopupOptions = { [K in PopupKind]: { type: K } & Popups[K]['options'] }[PopupKind]

export type PopupAnswer<O extends PopupOptions> = O extends { inputs: readonly AlertInput[] }
  ? AlertAnswer
  : Popups[O['type']]['answer']
