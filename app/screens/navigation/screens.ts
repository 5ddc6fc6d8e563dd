// The names by which screens open each other without importing each other, and the options of each: those of its `onLoad`.

import type { ViewOptions } from '../../../common/screens'
import type * as firstScreens from '../firstScreens'
import type * as laterScreens from '../laterScreens'

type First = typeof firstScreens
type Later = typeof laterScreens

/** The compiler names this type to whoever opens a screen that neither list has. */
interface ListedScreens extends First, Later {}

export type ScreenName = keyof ListedScreens

/** The options of the display are for dialogs. One with `modal: false` is a small box, for example beside a button. */
export interface PushOptions extends Omit<ViewOptions, 'mode'> {
  /** Opens the screen in a dialog over the page. */
  popup?: boolean
  /**
   * The beginning of a part of the app: one that is open comes back as it was, and a finger from the edge opens the menu.
   * It is there at once, unless `animate` is true.
   */
  root?: boolean
  /** Closes screens below the new one: all, so many, or those above the lowest one with this name. */
  remove?: true | number | ScreenName
  animate?: boolean
  /** What the frame's own bar says while the screen is on top. */
  title?: string
  /** Id of the screen that hears of the closing, in place of the one that appears. */
  owner?: string
}

type Load<Name extends ScreenName> = NonNullable<InstanceType<ListedScreens[Name]>['onLoad']>

/** What the screen wants to know. */
type Asked<Name extends ScreenName> = Load<Name> extends (options: infer Options) => void ? Options : never

/** The arguments for opening a screen. One without `onLoad` has no options. */
export type OptionsOf<Name extends ScreenName> = [Asked<Name>] extends [never]
  ? [options?: PushOptions]
  : object extends Asked<Name>
    ? [options?: Asked<Name> & PushOptions]
    : [options: Asked<Name> & PushOptions]
