// The names by which screens open each other without importing each other, and the options of each: those of its `onLoad`.

import type { PushOptions as AnyPushOptions } from '../../../runtime'
import type * as firstScreens from '../firstScreens'
import type * as laterScreens from '../laterScreens'

type First = typeof firstScreens
type Later = typeof laterScreens

/** The compiler names this type to whoever opens a screen that neither list has. */
interface ListedScreens extends First, Later {}

export type ScreenName = keyof ListedScreens

export type PushOptions = AnyPushOptions<ScreenName>

type Load<Name extends ScreenName> = NonNullable<InstanceType<ListedScreens[Name]>['onLoad']>

/** What the screen wants to know. */
type Asked<Name extends ScreenName> = Load<Name> extends (options: infer Options) => void ? Options : never

/** The arguments for opening a screen. One without `onLoad` has no options. */
export type OptionsOf<Name extends ScreenName> = [Asked<Name>] extends [never]
  ? [options?: PushOptions]
  : object extends Asked<Name>
    ? [options?: Asked<Name> & PushOptions]
    : [options: Asked<Name> & PushOptions]
