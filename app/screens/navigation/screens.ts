// The app's screens by name, with the options that each is opened with. Every screen adds itself here. So screens can
// open each other without importing each other.

/** `declare module './screens' { interface Screens { Negozio: { obj: Negozio } } }` */
// oxlint-disable-next-line typescript/no-empty-object-type
export interface Screens {}

export type ScreenName = keyof Screens

export interface PushOptions {
  /** Opens the screen in a dialog over the page. */
  popup?: boolean
  /** Closes screens below the new one: all, or so many. */
  remove?: true | number
  animate?: boolean
}

/** The arguments for opening a screen: its options, or nothing if it has none. */
export type OptionsOf<Name extends ScreenName> = keyof Screens[Name] extends never
  ? [options?: PushOptions]
  : object extends Screens[Name]
    ? [options?: Screens[Name] & PushOptions]
    : [options: Screens[Name] & PushOptions]
