// Asks for tickets through the app in the frame, as its testers do. The cloud answers whoever develops the app.

import type { FiledTicket, TicketSource } from '../../../common/feedback'
import { parseJson } from '../../../common/values'
import type { Preview } from '../preview'

/** A ticket as the cloud lists it. */
export interface ListedTicket {
  id: string
  code: number
  authorname: string
  description: string
  buildname: string
  creationdate: string
  /** Its ids are those of elements that the app shows now, where it does. */
  sourceobject: TicketSource
  screenshot: string | null
  /** The address of what had happened in the tester's session. */
  trace: string
  activities: Activity[]
  votes: number
}

/** A vote is taken back by its exact text, so the order of its fields must stay. */
export interface Activity {
  AuthorID: string
  AuthorName: string
  AuthorEmail?: string
  ActivityDate: string
  Message?: string
  ActivityType: number
}

interface Question {
  readonly op: string
  answer(res: unknown): void
  refuse(error: Error): void
}

const PATIENCE = 20_000

export class TicketService {
  /** The last question. The app answers one after the other. */
  private turn: Promise<unknown> = Promise.resolve()
  private asked: Question | undefined

  constructor(
    private readonly preview: Preview,
    /** Somebody has filed a ticket with the app's own form. */
    onFiled: () => void,
  ) {
    preview.on('feedbackResponse', ({ op, res, err, fromApp }) => {
      if (fromApp) {
        if (err === undefined) onFiled()
      } else if (op === this.asked?.op) {
        if (err === undefined) this.asked?.answer(res)
        else this.asked?.refuse(new Error(typeof err === 'string' ? err : JSON.stringify(err)))
      }
    })
  }

  async list(offset: number, viewId?: string): Promise<ListedTicket[]> {
    const res = await this.ask({ op: 'gettickets', offset, ...(viewId && { filter: 'view', viewId }) })
    return parseJson(String(res)) as ListedTicket[]
  }

  file(ticket: Readonly<Record<string, unknown>>): Promise<FiledTicket> {
    return this.ask({ op: 'addticket', ...ticket }) as Promise<FiledTicket>
  }

  update(id: string, type: 'addvote' | 'removevote' | 'addcomment', activity: Activity): Promise<unknown> {
    return this.ask({ op: 'updateticket', type, id, act: JSON.stringify(activity) })
  }

  /** With its picture. */
  remove(id: string): Promise<unknown> {
    return this.ask({ op: 'removeticket', id })
  }

  private ask(content: { op: string; [name: string]: unknown }): Promise<unknown> {
    const answered = async (): Promise<unknown> => {
      const { client } = this.preview.frame
      if (!client) throw new Error('The app is loading')
      let timer: ReturnType<typeof setTimeout> | undefined
      try {
        return await new Promise((answer, refuse) => {
          this.asked = { op: content.op, answer, refuse }
          timer = setTimeout(() => refuse(new Error('The app doesn’t answer')), PATIENCE)
          client.mainFrame.sendEvents([{ id: 'feedbackCommand', content }])
        })
      } finally {
        clearTimeout(timer)
        this.asked = undefined
      }
    }
    const turn = this.turn.then(answered, answered)
    this.turn = turn
    return turn
  }
}
