// What the trace viewer lists: sessions, and the messages of one session. They are made of the trace files.

import { plainText } from '../../../common/texts'
import { isRecord } from '../../../common/values'
import { Collection } from '../../documents/collection'
import { documentClass } from '../../documents/documentClass'
import { defineSchema } from '../../documents/documentSchema'
import type { Session } from '../../session/session'
import { translatorOf } from '../../session/translation'
import { itemTypes } from '../../trace/items'
import type { TraceItem, TraceRequest } from '../../trace/items'
import { findSession, findSessions, readTrace } from '../../trace/reading'
import type { FoundSession } from '../../trace/reading'
import type { LostWork } from './lostWork'
import { sentenceOf } from './sentences'
import type { Visit } from './visits'

export class Sessione extends documentClass(
  defineSchema({
    name: 'NorbexLibrary.Sessione',
    memory: {
      sessionID: { type: 'vc' },
      buildVersion: { type: 'vc' },
      start: { type: 'dt' },
      end: { type: 'dt' },
      sessionName: { type: 'vc' },
      dttFile: { type: 'b' },
      /** Why something has failed. */
      problema: { type: 'vc' },
    },
  }),
) {}

export class MsgDebug extends documentClass(
  defineSchema({
    name: 'NorbexLibrary.MsgDebug',
    memory: {
      type: { type: 'vc' },
      /** All that is known, as HTML whose only markup is the line break. */
      messaggio: { type: 'vc' },
      dataora: { type: 'dt' },
      /** What happened, in a sentence. */
      frase: { type: 'vc' },
      /** Something has failed, or somebody was refused. */
      grave: { type: 'b' },
      /** It happened on the phone. */
      telefono: { type: 'b' },
    },
  }),
) {}

/** The sessions that did something between these moments, the latest first. */
export async function readDirLog(session: Session, from: Date, to: Date): Promise<FoundSession[]> {
  checkReader(session)
  return findSessions(session.fs, from, to)
}

/** Adds the problems of those who have lost their line, and never heard what has become of their work. */
export async function withLostWork(session: Session, visits: readonly Visit[]): Promise<readonly Visit[]> {
  checkReader(session)
  const { lostWork } = session.application
  if (!lostWork) return visits
  return Promise.all(
    visits.map(async (visit) => {
      if (visit.problem || !visit.sessions.some((one) => hasMissed(one, lostWork))) return visit
      const traces = await Promise.all(visit.sessions.map((one) => readTrace(session.fs, one)))
      const fate = lostWork.fateOf(itemsOf(traces.flat()))
      return { ...visit, problem: fate?.isProblem ? fate.sentence : '' }
    }),
  )
}

function hasMissed({ unheard = '' }: FoundSession, lostWork: LostWork): boolean {
  return unheard.split(',').some((operation) => lostWork.matters(operation))
}

const itemsOf = (requests: readonly TraceRequest[]): TraceItem[] => requests.flatMap(({ items }) => items)

export function visitsShown(session: Session, visits: readonly Visit[]): Collection<Sessione> {
  const shown = new Collection<Sessione>(session, Sessione)
  for (const { name: sessionName, problem: problema, start, end, sessions } of visits) {
    const { sessionID, buildVersion, dttFile } = sessions[0]!
    shown.add(new Sessione(session, { sessionID, buildVersion, start, end, sessionName, dttFile, problema }))
  }
  return shown
}

/** What these sessions have done, in the order of time. */
export async function messagesOf(
  session: Session,
  sessions: readonly FoundSession[],
): Promise<Collection<MsgDebug>> {
  checkReader(session)
  const traces = await Promise.all(sessions.map((one) => readTrace(session.fs, one)))
  const timeOf = ({ dataora }: MsgDebug): number => dataora?.getTime() ?? 0
  const messages = traces.flat().flatMap((request) => messagesIn(session, request))
  const say = translatorOf(session)
  for (const one of sessions)
    for (const [dataora, t] of connectionOf(one))
      messages.push(new MsgDebug(session, { dataora, frase: say({ t }) }))
  messages.sort((one, other) => timeOf(one) - timeOf(other))
  // What the cloud does by itself for the customer may have ended later.
  const latest = sessions.find(({ phone }) => phone)
  const fate = latest?.end && session.application.lostWork?.fateOf(itemsOf(traces.flat()))
  if (fate) messages.push(new MsgDebug(session, { dataora: latest.end, frase: fate.sentence, grave: true }))
  const shown = new Collection<MsgDebug>(session, MsgDebug)
  for (const message of messages) shown.add(message)
  return shown
}

/** Nothing when the trace is gone. `address`: as the cloud gives it for a session. */
export async function jsonLogExist(session: Session, address: string): Promise<FoundSession | undefined> {
  checkReader(session)
  return findSession(session.fs, address)
}

export async function getDBGCollMessages(
  session: Session,
  traced: FoundSession,
): Promise<Collection<MsgDebug>> {
  checkReader(session)
  const messages = new Collection<MsgDebug>(session, MsgDebug)
  for (const request of await readTrace(session.fs, traced))
    for (const message of messagesIn(session, request)) messages.add(message)
  return messages
}

function messagesIn(session: Session, { items, phone }: TraceRequest): MsgDebug[] {
  const say = translatorOf(session)
  return items.map(
    (item) =>
      new MsgDebug(session, {
        type: item.type,
        messaggio: messageOf(item),
        dataora: item.timeStamp ? new Date(item.timeStamp) : null,
        ...sentenceOf(item, say),
        telefono: phone === true,
      }),
  )
}

/** When the phone has come and gone. */
function connectionOf({ phone, start, end, isLost, updated }: FoundSession): [Date, string][] {
  const begun: [Date, string][] = phone ? [[start, 'Il telefono si collega']] : []
  if (isLost) return [...begun, [updated, 'Il processo del server si è interrotto']]
  return end && phone ? [...begun, [end, 'Il telefono non è più collegato']] : begun
}

declare module '../../session/session' {
  interface Session {
    /** The session was opened for whoever runs the server, and may read what others have done. */
    readsTrace?: boolean
  }
}

/** Anybody can open a screen by its name in a session of his own, so the files ask who reads them. */
export function checkReader(session: Session): void {
  if (!session.readsTrace) throw new Error('Only whoever runs the server may read the trace')
}

function messageOf(item: TraceItem): string {
  const [first, second] = item.params ?? []
  switch (item.type) {
    case itemTypes.log:
      return [item.msg].flat().map(escaped).join(', ')
    case itemTypes.query:
      return escaped(second?._v)
    case itemTypes.result: {
      const rows = typeof second?._v === 'string' ? (JSON.parse(second._v) as unknown[]) : []
      return `${escaped(first?._n)}: ${escaped(String(first?._v))}<br>${rows.map((row) => `${escaped(row)}<br>`).join('')}`
    }
    case itemTypes.exception:
      return `ERRORE:  --- ${escaped(item)}`
    default:
      return `TIPO: ${escaped(item.type)} --- ${escaped(item)}`
  }
}

function escaped(value: unknown): string {
  const text = isRecord(value) || Array.isArray(value) ? JSON.stringify(value) : plainText(value || 'null')
  return text
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;')
}
