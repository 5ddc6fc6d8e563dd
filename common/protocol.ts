// What the application side and the renderer say to each other: ordered lists of commands one way, ordered lists
// of events the other. Both halves implement exactly this.

/** One instruction from the session to the renderer. */
export interface ClientCommand {
  /**
   * Absent: the renderer's main frame. Otherwise an element or view id, "device-ui" (the renderer's device object),
   * "device-" and a plugin's name (the native shell), "app-academy" or "preview" (pages that host the app).
   */
  obj?: string
  /** Name of the operation to run, shortened on the server carrier. */
  id: string
  /** The argument; {`params`} for positional ones. */
  cnt?: unknown
  /** The argument of an element command given in place of `cnt`. */
  content?: unknown
  /** Callback id of a device call. */
  cbId?: string
  /** Text of an "app-academy" message. */
  txt?: string
  /** Kind of a "preview" message. */
  type?: 'exception' | 'warning'
}

/** One notification from the renderer to the session. */
export interface ClientEvent {
  /** Absent for an event of the session; otherwise an element id, a view id or "device-" and a plugin's name. */
  obj?: string
  id: string
  content?: unknown
  /** Only on "onStart" from the phone's page. */
  cookies?: CookieMap
  /** After handling the event the session sends the same record to all its renderers. */
  bc?: boolean
  /** False: no trace warning when the session refuses the event. */
  warn?: boolean
  /** Routing of records that come from the native shell. */
  source?: string
  destination?: string
}

export type CookieMap = Record<string, unknown>

/** Content of "onStart" and the `properties` of "onSetDeviceProperties". */
export interface DeviceProperties {
  userAgent: string
  /** Browser name in lower case with its major version, as style conditions use it. */
  ua: string
  screenWidth: number
  screenHeight: number
  clientWidth: number
  clientHeight: number
  language: string
  platform: string
  deviceType: string
  _isMobile: boolean
  _isInsideShell: boolean
  deviceOrientation: string | undefined
  browserVersion: string
  browserName: string
  operatingSystem: string
  operatingSystemVersion: string
  timeZone: string
  /** Only where a hosting page gives them to the renderer; a native shell reports its own. */
  launcherID?: string
  launcherName?: string
  launcherVersion?: string
  /** "it_IT"; absent when the browser tells no language. */
  locale: string | undefined
  monthNames: string[]
  dayNames: string[]
  /** Its name. */
  firstDayOfWeek: string | undefined
  version: string
  /** Known for Android phones. */
  model: string | undefined
  timezone: string
  isDayLightSavingTime: boolean
  numberPattern: unknown
  currencyPattern: unknown
  isPWA: boolean
  /** The page already shows how the first screen will look. */
  showsFirstLook: boolean
  /** What the application has given the page for that screen. Missing in a page that may be an old one. */
  firstRows?: string
  /** Only under the browser emulator of the native shell. */
  uuid?: string
}

/** Content of "chgProp": the user changed a property of an element. */
export interface PropertyChange {
  name: string
  value: unknown
  /** The renderer that sent it, which drops the echo of its own edit. */
  clid?: string
  /** Counts the edits of a field that its user may still be typing in. */
  edit?: number
  /** The app has set the value itself, and may have set another one since. */
  isEcho?: boolean
  /** How often the form had gone on to another record when its user changed it. */
  dataTurn?: number
}

/** Tells a renderer which of its edits the app has replaced by another value. */
export interface ReplacedEdit {
  clid: string
  edit: number
  /** Its user may still be typing, and sees the app's value when he leaves the field. */
  isUnfinished?: boolean
}

/** Answer to a command that waits for a result ("popupBoxReturn", "cb"). */
export interface CallbackAnswer {
  res?: unknown
  err?: unknown
  cbId?: string
}

/** What the in-page proxy or the hosting process hands to the application side for one message or request. */
export interface ClientMessage {
  sid: string
  /** The client that sent it; absent in the phone's page. */
  cid?: string
  content: ClientEvent[]
  cookies?: CookieMap
  request?: HostRequest
  /** Name of a session without an interface, which the hosting process starts. */
  serverSession?: string
  /** An "onStart" for a running session only refreshes this renderer and doesn't make it a guest. */
  master?: boolean
}

/** An HTTP request that the hosting process passes on. */
export interface HostRequest {
  query?: Record<string, string>
  files?: UploadedFile[]
  body?: unknown
  /** What a program asks of the web API. Other requests have a `query`. */
  asked?: AskedAddress
  remoteAddress?: string
  cookies?: CookieMap
}

export interface AskedAddress {
  method: string
  /** Path and query as they were sent. */
  url: string
  /** By names in small letters. */
  headers: Readonly<Record<string, string>>
  /** The server's address as the program knows it. */
  origin: string
}

export interface UploadedFile {
  path: string
  type: string
  publicUrl?: string
  originalName?: string
}

/** Short command ids, used on the server carrier only. */
export const transCmdMap: ReadonlyMap<string, string> = new Map([
  ['updateElement', 'ue'],
  ['removeChild', 'rc'],
  ['insertBefore', 'ib'],
  ['loadStyle', 'ls'],
  ['closeView', 'cv'],
  ['openView', 'ov'],
])

/** Short property names: in element descriptions always, in "updateElement" on the server carrier only. */
export const transPropMap: ReadonlyMap<string, string> = new Map([
  ['value', 'v'],
  ['style', 's'],
  ['visible', 'd'],
  ['name', 'n'],
  ['className', 'cn'],
  ['class', 'c'],
  ['rownum', 'rn'],
  ['innerText', 't'],
  ['innerHTML', 'h'],
])

export const transStyleMap: ReadonlyMap<string, string> = new Map([
  ['background', 'b'],
  ['backgroundColor', 'bc'],
  ['color', 'c'],
  ['fontStyle', 'fs'],
])

/** The same table read from the short name to the long one. */
export function inverse(table: ReadonlyMap<string, string>): ReadonlyMap<string, string> {
  return new Map([...table].map(([long, short]) => [short, long]))
}
