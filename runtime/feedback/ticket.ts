// What a tester tells the app's makers. The cloud keeps all tickets, so this class only asks it.

import { documentClass } from '../documents/documentClass'
import { defineSchema } from '../documents/documentSchema'
import { onCloud } from '../documents/cloudPart'
import type { File } from '../fs/file'

/** `err`: why it wasn't done, in words for the user. */
export interface Reply {
  readonly res?: unknown
  readonly err?: string
}

export type TicketCommand = Readonly<Record<string, unknown>>

export class Ticket extends documentClass(defineSchema({ name: 'Feedback.Ticket', remoteMethods: {} }), {
  /** `picture`: of the screen, for a new ticket. */
  answer: onCloud<[command: TicketCommand, picture: File | null], Reply>(),
}) {}
