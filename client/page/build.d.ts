// Constants that the build writes into the pages.

/** The scripts of the application side in the order of loading. Their paths are relative to the page's folder. */
declare const CLASSES_TO_LOAD: readonly string[]

/** Whether pages of this app show its first screen before it runs. Only tests build without this constant. */
declare const HAS_FIRST_LOOK: boolean | undefined

/** Further origins of pages that may show the app in a frame as its native shell. */
declare const SHELL_ORIGINS: readonly string[]
