// What the app can open over its pages for a moment, and what comes back.

export interface PopupButton {
  text: string
  /** What the answer is. The position, from 0, without one. */
  id?: number
  /** Class words in place of the usual ones. */
  cssClass?: string
  destructive?: boolean
}

export interface AlertButton extends PopupButton {
  focus?: boolean
}

export interface AlertInput {
  /** The kind of a field, or a choice. */
  type?: 'radio' | 'checkbox' | 'textarea' | 'text' | 'password' | 'number' | 'email' | 'tel' | 'url' | 'date'
  /** Names it in the answer. */
  id: string
  label?: string
  value?: string
  placeholder?: string
  rows?: number
  /** Class words of what holds the field. */
  class?: string
  focus?: boolean
  checked?: boolean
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
  /** Of each group of inputs. */
  maxHeight?: string
  /** A field above the choices shortens their list. */
  canFilter?: boolean
  filterText?: string
  /** In a list that can be filtered, the space bar writes; with Ctrl it chooses. */
  multiple?: boolean
  /** Choosing answers already. */
  clickToAccept?: boolean
}

export interface ActionSheetButton extends PopupButton {
  icon?: string
  /** Stands apart, and is what leaving the sheet means. */
  cancel?: boolean
}

export interface ActionSheetOptions {
  title?: string
  buttons?: readonly (ActionSheetButton | string)[]
}

export interface MenuItem {
  /** What the answer is. */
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
  /** Where it stands, or the element beside which it does. */
  rect?: string | Partial<Record<'top' | 'right' | 'bottom' | 'left', string>>
  refObj?: string
  whisker?: boolean
  position?: 'top' | 'right' | 'bottom' | 'left'
  offset?: number
  /** False or the time it takes to come, in milliseconds. */
  animation?: boolean | number
}

export interface ToastOptions {
  message?: string
  html?: boolean
  position?: 'bottom' | 'top' | 'middle'
  style?: string
  showCloseButton?: boolean
  closeButtonText?: string
  /** In milliseconds; a toast with a button waits for it. */
  duration?: number
}

export interface LoadingOptions {
  /** Covers with different ids come and go by themselves. */
  id?: string
  message?: string
  style?: string
  showSpinner?: boolean
  showBackdrop?: boolean
  /** Milliseconds until it goes by itself. */
  duration?: number
  /** Takes it away. */
  dismiss?: boolean
}

/** The answer of an alert with inputs: their values by their ids, the chosen one of several as `value`. */
export interface AlertAnswer {
  button: number | null
  value?: string
  [input: string]: unknown
}

/** Options and answer of each kind. Leaving without an answer gives null or nothing. */
export interface Popups {
  alert: { options: AlertOptions; answer: number | null }
  actionsheet: { options: ActionSheetOptions; answer: number | undefined }
  menu: { options: MenuOptions; answer: unknown }
  toast: { options: ToastOptions; answer: undefined }
  loading: { options: LoadingOptions; answer: undefined }
}

export type PopupKind = keyof Popups

export type PopupOptions = { [K in PopupKind]: { type: K } & Popups[K]['options'] }[PopupKind]

export type PopupAnswer<O extends PopupOptions> = O extends { inputs: readonly AlertInput[] }
  ? AlertAnswer
  : Popups[O['type']]['answer']
