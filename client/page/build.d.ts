// What the build writes into the pages.

/** Scripts of the application side in load order, relative to the page's folder. */
declare const CLASSES_TO_LOAD: readonly string[]

/** Origins, beside its own, of the pages that may hold the app in a frame as its native shell. */
declare const SHELL_ORIGINS: readonly string[]
