// The app's screens by their names, each with what it is opened with. Every screen adds itself, so that screens can open
// each other without loading each other.

/** `declare module '../navigation/screens' { interface Screens { Negozio: { obj: Negozio } } }` */
// oxlint-disable-next-line typescript/no-empty-object-type
export interface Screens {}

export type ScreenName = keyof Screens

export interface PushOptions {
  /** Stands in a dialog over the page. */
  popup?: boolean
  /** Screens below that go: all, or so many. */
  remove?: true | number
  animate?: boolean
}

/** What has to be said when the screen is opened; nothing for one that takes nothing. */
export type OptionsOf<Name extends ScreenName> = keyof Screens[Name] extends never
  ? [options?: PushOptions]
  : object extends Screens[Name]
    ? [options?: Screens[Name] & PushOptions]
    : [options: Screens[Name] & PushOptions]
