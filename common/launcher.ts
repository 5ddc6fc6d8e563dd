// What a launcher is told by the build that made it, and the records of the apps that it installs.

/** One app as a launcher knows it. Such records come with the launcher, and from the documents that it fetches. */
export interface AppConfig {
  /** Of letters, digits, "_" and "-". It also names the app's folders and cookies. */
  name: string
  title?: string
  version?: string
  /** The line above the title, usually the publisher. */
  header?: string
  /** Of an online app its address, otherwise that of its package. "root:" before it: the launcher came with the app. */
  url?: string
  /** Where newer records of this app are found. */
  updateURL?: string
  /** The folder of the installed code, below that of the launcher's data. Absent for the app that came with it. */
  dir?: string
  /** The launcher starts this app in place of its own pages. */
  root?: boolean
  online?: boolean
  installed?: boolean
  installing?: boolean
  /** It stands in the list of apps. */
  visible?: boolean
  order?: number
  icon?: string
  /** Milliseconds after which an online app that says nothing is loaded again on an iPhone. */
  kick?: number
  /** It came by a link. */
  beta?: boolean
  removable?: boolean
  /** In the ISO form. An earlier version than the installed one isn't installed. */
  buildDate?: string
  /** Only phones of this group of users get the record. */
  userSegment?: string
  /** Systems on which messages of the launcher's own window count as the app's: "ios", "android". */
  inplace?: boolean | string
  /** A development server has sent it. */
  ide?: boolean
  mode?: 'online' | 'offline'
  id?: string
  /** SHA-256 of the package, in hexadecimal digits. */
  digest?: string
  /** The publisher's signature of all the other fields. */
  signature?: string
}

export interface LauncherTheme {
  HideKeyboardFormAccessoryBar?: boolean
  StatusBarBackgroundColor?: string | null
  accentColor?: string | null
  activeColor?: string | null
}

export interface LauncherConfiguration {
  launcherID: string
  launcherName: string
  launcherVersion: string
  /** Offers to connect to a development server. */
  developerMode: boolean
  debugMode: boolean
  /** Completes the bare name of a development server. */
  developmentDomain?: string
  eacLogin: boolean
  eacSignup: boolean
  eacLogout: boolean
  /** Id of the button that stands out on the launcher's first page. */
  primaryButton: string | null
  appFilter: boolean
  loginAfterSignup: boolean
  logoutOffline: boolean
  eacSignupCmd: string | null
  eacLoginCmd: string | null
  eacRecoverCmd: string | null
  eacTermsCmd: string | null
  eacInstallCmd: string | null
  theme: LauncherTheme
  /** The device plugins that apps can use. No other one is loaded. */
  plugins: Readonly<Record<string, object>>
  strings: Readonly<Record<string, string>>
  /** Newer records of its apps. */
  launcherUpdateURL?: string
  /** The parameters of its apps. */
  launcherParamsURL?: string
  rootApp?: AppConfig
  /** Where the copy of the first app lies that came with the launcher, relative to the launcher's page. */
  rootFolder?: string
  /** Public keys (SPKI, in base64) of those whose apps it installs. All apps share its storage, so it trusts few. */
  publishers: readonly string[]
  /** Installs versions that have been built before the present one, too. */
  allowsOlder?: boolean
  /** Those of the apps, as long as none have been fetched. */
  parameters?: Readonly<Record<string, string>>
}

/** What a publisher signs of a record: all its fields in the order of their names. */
export function signedText({ signature: _signature, ...fields }: AppConfig): string {
  return JSON.stringify(Object.entries(fields).toSorted(([a], [b]) => (a < b ? -1 : 1)))
}
