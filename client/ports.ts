// What the renderer's core needs of other parts: the application side, the device object, and parts that only some
// pages have, namely the call and the view editor.

import type { CallSignal } from '../common/calls'
import type { ClientCommand, ClientEvent, DeviceProperties } from '../common/protocol'
import type { ClientObject } from './commands/clientObject'
import type { PropertySet } from './element/description'
import type { Element } from './element/element'
import type { View } from './view'

/** The way to the application side: the in-page proxy or the socket. */
export interface ApplicationChannel {
  /** The lists arrive in the order in which they were sent. The renderer never changes a list after sending it. */
  send(sender: object, events: ClientEvent[]): void
  /**
   * Passes on files that the user has chosen. `query`: what they are and for whom. Only exists when the application
   * side runs in this page; otherwise files are posted. Rejects with a text for the user.
   */
  sendFiles?(query: Readonly<Record<string, string>>, files: readonly File[]): Promise<string>
  /** Ends the application side that runs in this page. */
  stopApplication?(): void
}

interface ShellHearer {
  readonly id: string
  handleRegisteredEvent(message: { id: string; content?: unknown }): void
}

/** The device object, as far as the core needs it. It is registered as "device-ui". */
export interface ClientDevice extends ClientObject {
  readonly isMobile: boolean
  readonly type: 'desktop' | 'smartphone' | 'tablet'
  readonly browserName: string
  readonly operatingSystem: string
  readonly operatingSystemVersion: string
  /** True in the native shell, false with the browser's emulator of it. */
  readonly insideShell: boolean
  /** True for the first app of the launcher. The gesture for leaving an app doesn't end it. */
  readonly rootApp?: boolean
  /** The kind of device that the preview simulates. */
  readonly viewportParams?: { readonly devicetype?: string }
  /** The height of the phone's keyboard in pixels, as the shell has last reported it. */
  readonly keyboardHeight?: number | undefined
  /** Called when the phone's keyboard opens or closes. A widget set that makes room for it replaces this. */
  onChangeKeyboardVisibility?: (isOpen: boolean) => void
  getProp(): DeviceProperties
  /** Measures again and reports the properties to the session. */
  updateProp(): void
  /** Sets the theme's classes on the app's root node. */
  updateAppuiClasses(): void
  /** Runs a "device-ui" command, passes any other device call to the shell. */
  processRequest(command: ClientCommand): void
  /** The element gets these messages of the shell, too. */
  registerElement?(element: ShellHearer, ids: readonly string[]): void
  unregisterElement?(element: ShellHearer): void
  /** Sends a message to the shell, if the shell's origin is allowed. */
  postToShell(message: unknown): void
}

/** The frame of a popup view. After it has closed, it clears the `dialog` of its view and closes the view. */
export interface DialogElement extends Element {
  /** Places the dialog, once its content is there. */
  positionElement(): void
}

/** The call between people who share a session. Without it they only share the screen. */
export interface SharedCall {
  open(sending: { sendVideo: boolean; sendAudio: boolean }, style: unknown): void
  call(peerId: string): void
  /** Connects again after the page has changed. */
  restore(role: 'owner' | 'guest' | undefined): void
  end(): void
  /** Puts the call's popup into this node. */
  moveTo(node: HTMLElement): void
  /** What another renderer of the session says to one of the calls on this page. */
  hear(signal: CallSignal): void
}

/** The editor of a running screen. It only exists during development, and changes how the edited elements behave. */
export interface ViewEditor {
  isEditing(): boolean
  isPlanning(): boolean
  /** Opens the panel in which people set the options of the widget. */
  openWidgetEditor(id: string): boolean
  onOpenView(view: View): void
  /** May remove properties that an edited element must get in another way. */
  beforeUpdate(element: Element, props: PropertySet): void
  afterUpdate(element: Element, props: PropertySet): void
  onInsertChild(parent: Element): void
  onClose(element: Element): void
}
