// What testers' tickets look like on their way: from the form and the developer's page to the cloud, and back.

/** What the form says and holds at first. A text is the caption, or the first value of a field. */
export interface FeedbackOptions {
  title?: FormPart
  author?: FormPart
  description?: FormPart
  screenshot?: FormPart
  notification?: FormPart
  email?: FormPart
  submit?: FormPart
  /** The button that closes the form, and the same button once the ticket has gone. */
  cancel?: FormPart
  close?: FormPart
  successMessage?: FormPart
  sendingMessage?: FormPart
  /** The element id of the page that the ticket is about. Without it, the one that is open. */
  viewId?: string
}

export type FormPart = string | { caption?: string; placeholder?: string; checked?: boolean; style?: Styles }
export type Styles = Readonly<Record<string, string>>

/** Sent by the session, each time with what has changed. */
export interface FeedbackSettings {
  enabled?: boolean
  serverUrl?: string
  /** A development environment runs the app. */
  ide?: boolean
  showInPreview?: boolean
}

/** What a ticket is about. Once it is stored, these are design ids. */
export interface TicketSource {
  viewId?: string | undefined
  viewName?: string
  markerObjId?: string
  markerObjName?: string
}

export interface FeedbackAnswer {
  op?: string
  /** The answer belongs to the form in the app, and not to the developer's page. */
  fromApp?: boolean
  res?: unknown
  /** A text is for the user. */
  err?: unknown
}

/** The answer to a new ticket. */
export interface FiledTicket {
  fid: string
  /** The place in the sender's list. */
  idx?: number
  /** Its number within the application. */
  code: number
}

/** Activities of tickets, by their numbers. */
export const activityTypes = { vote: 70, comment: 80 } as const

/** Uploads of a picture whose ticket follows. */
export const PICTURE_UPLOAD = 'feedback-screenshot'
