// Constants that the build writes into the pages.

/** The scripts of the application side in the order of loading. Their paths are relative to the page's folder. */
declare const CLASSES_TO_LOAD: readonly string[]

/** Further origins of pages that may show the app in a frame as its native shell. */
declare const SHELL_ORIGINS: readonly string[]
