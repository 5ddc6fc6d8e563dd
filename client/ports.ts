// What the renderer's core asks of its neighbours: the application side, the device object, and the parts that a
// page may or may not bring along (the call, the view editor).

import type { ClientCommand, ClientEvent, DeviceProperties } from '../common/protocol'
import type { ClientObject } from './clientObject'
import type { PropertySet } from './description'
import type { Element } from './element/element'
import type { View } from './view'

/** The way to the application side: the in-page proxy or the socket. */
export interface ApplicationChannel {
  /** Event lists arrive in the order sent. The renderer never changes a list after it has sent it. */
  send(sender: object, events: ClientEvent[]): void
  /**
   * Hands over files that the user has chosen. `query` says what they are and for whom. Only where the application side
   * runs in this page; elsewhere they are posted. Rejects with the words for the user.
   */
  sendFiles?(query: Readonly<Record<string, string>>, files: readonly File[]): Promise<string>
  /** Ends the application side that runs in this page. */
  stopApplication?(): void
}

/** The device object, as far as the core needs it. It is registered as "device-ui". */
export interface ClientDevice extends ClientObject {
  readonly isMobile: boolean
  readonly browserName: string
  readonly operatingSystem: string
  readonly operatingSystemVersion: string
  /** True in the native shell, false with the browser's emulator of it. */
  readonly insideShell: boolean
  /** The app that the launcher starts first; it is not ended by the exit gesture. */
  readonly rootApp?: boolean
  /** What the preview shows the page as. */
  readonly viewportParams?: { readonly devicetype?: string }
  /** Of the phone's keyboard, as last told by the shell; in pixels. */
  readonly keyboardHeight?: number | undefined
  /** Runs when the phone's keyboard opens or closes. A set of widgets that makes room for it puts its own here. */
  onChangeKeyboardVisibility?: (isOpen: boolean) => void
  getProp(): DeviceProperties
  /** Measures again and reports the properties to the session. */
  updateProp(): void
  /** Sets the theme's classes on the app's root node. */
  updateAppuiClasses(): void
  /** Runs a "device-ui" command, passes any other device call to the shell. */
  processRequest(command: ClientCommand): void
  /** Posts a message to the shell, and only to an origin that is allowed to be one. */
  postToShell(message: unknown): void
}

/** The root of a popup view. When it has closed it clears its view's `dialog` and closes the view. */
export interface DialogElement extends Element {
  /** Places the dialog, once its content is there. */
  positionElement(): void
}

/** The call between the people who share a session. Without one they share the screen alone. */
export interface SharedCall {
  open(sending: { sendVideo: boolean; sendAudio: boolean }, style: unknown): void
  call(peerId: string): void
  /** Connects again after the page has changed. */
  restore(role: 'owner' | 'guest' | undefined): void
  end(): void
  /** Puts the call's popup into this node. */
  moveTo(node: HTMLElement): void
}

/**
 * The development-time view editor, which changes how elements behave while they are edited. The running app has
 * none.
 */
export interface ViewEditor {
  isEditing(): boolean
  isPlanning(): boolean
  onOpenView(view: View): void
  /** May take properties out of the set that an edited element needs another way. */
  beforeUpdate(element: Element, props: PropertySet): void
  afterUpdate(element: Element, props: PropertySet): void
  onInsertChild(parent: Element): void
  onClose(element: Element): void
}
