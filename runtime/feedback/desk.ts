// Passes on what testers and the developer's page ask for. Renderers know elements by ids that hold for one session, and
// tickets by their design ids, so the ids are translated here, on both ways.

import { PICTURE_UPLOAD } from '../../common/feedback'
import type { FeedbackAnswer, TicketSource } from '../../common/feedback'
import { asRecord, isRecord, parseJson } from '../../common/values'
import { toError } from '../errors/exceptions'
import type { File } from '../fs/file'
import type { UrlResponse } from '../fs/http/types'
import type { FeedbackDesk } from '../session/feedback'
import type { Session } from '../session/session'
import { Ticket } from './ticket'
import type { Reply, TicketCommand } from './ticket'

export const OFF = 'Il servizio di feedback non è abilitato'

/** The developer's page shows it in place of the tickets. */
const NOT_LISTED = 'Only whoever runs the server that keeps these tickets can read and change them:'

/** Milliseconds for a server elsewhere. */
const TIME_LIMIT = 60_000

/** The second one asks for the tickets of all screens. */
const LISTS: readonly unknown[] = ['gettickets', 'list']

export const askForTickets: FeedbackDesk = async (session, content, picture) => {
  const command = asRecord(content)
  const { op, fromApp } = command
  const sender = { ...(typeof op === 'string' && { op }), ...(fromApp === true && { fromApp }) }
  if (!session.feedback.enabled) return { ...sender, err: OFF }
  try {
    const reply = await ask(session, prepare(session, command), picture)
    return { ...sender, ...(LISTS.includes(op) ? withElements(session, reply) : reply) }
  } catch (thrown) {
    const error = toError(thrown)
    session.dttobj.addWarning('', `A ticket was not taken: ${error.message}`, content)
    // The form has its own words for a failure.
    return { ...sender, err: { err: error.message } }
  }
}

async function ask(session: Session, command: TicketCommand, picture?: File): Promise<Reply> {
  if (session.feedback.serverUrl) return forward(session, command, picture)
  if (session.runsLocally() && !session.asksCloud) return { err: 'server url missing' }
  return Ticket.answer(session, command, picture ?? null)
}

/** Another server keeps the tickets. */
async function forward(session: Session, command: TicketCommand, picture?: File): Promise<Reply> {
  const { fs, feedback, application } = session
  const addressOf = (msgType: string): string => `${feedback.serverUrl}?mode=rest&msgType=${msgType}`
  const sent = { ...command, appinfo: application.info, offline: true }
  if (picture) {
    const [kept] = readBody(
      await fs.url(addressOf(PICTURE_UPLOAD)).upload(picture, { timeOut: TIME_LIMIT }),
    ) as {
      _publicUrl?: string
    }[]
    Object.assign(sent, { screenshot: kept?._publicUrl })
  }
  const { res, err } = readBody(
    await fs.url(addressOf('feedback')).post({
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(sent),
      timeOut: TIME_LIMIT,
    }),
  ) as Record<string, unknown>
  if (typeof err !== 'string') return { res }
  // To apps elsewhere, servers like this one only answer that they have taken a ticket.
  const isTold = err !== OFF || command.op === 'addticket'
  return { err: isTold ? err : `${NOT_LISTED} ${new URL(feedback.serverUrl).origin}` }
}

function readBody({ error, status, body }: UrlResponse): unknown {
  if (error) throw error
  const content = typeof body === 'string' ? parseJson(body) : undefined
  if (!content) throw new Error(`The feedback server has answered ${status}`)
  return content
}

function prepare(session: Session, command: TicketCommand): TicketCommand {
  const { application, device } = session
  const { buildVersion, buildName } = application.info
  const prepared: Record<string, unknown> = {
    ...command,
    buildid: buildVersion,
    buildname: buildName,
    buildformat: application.isOffline() ? 'MOB' : device.isInsideShell() ? 'ONL' : 'SRV',
  }
  const view = designOf(session, command.viewId)
  if (view) prepared.viewFilter = view.pid
  if (command.op === 'addticket') prepared.sourceObj = readSource(session, command.sourceObj)
  return prepared
}

function readSource(session: Session, sent: unknown): string {
  const known = typeof sent === 'string' ? parseJson(sent) : undefined
  const source: TicketSource = isRecord(known) ? { ...known } : {}
  const view = designOf(session, source.viewId)
  const marked = designOf(session, source.markerObjId)
  if (view) Object.assign(source, { viewId: view.pid, viewName: view.name || view.constructor.name })
  if (marked) source.markerObjId = marked.pid
  return JSON.stringify(source)
}

function designOf({ eleMap }: Session, id: unknown): { pid?: string; name?: string } | undefined {
  return typeof id === 'string' ? eleMap.get(id) : undefined
}

/** The marked elements, as far as they are on the screen now. */
function withElements(session: Session, reply: Reply): FeedbackAnswer {
  const tickets = typeof reply.res === 'string' ? parseJson(reply.res) : undefined
  if (!Array.isArray(tickets)) return reply
  for (const { sourceobject: source } of tickets as { sourceobject?: TicketSource }[])
    if (source?.markerObjId)
      source.markerObjId = session.getElementsByPid(source.markerObjId)[0]?.id ?? source.markerObjId
  return { res: JSON.stringify(tickets) }
}
