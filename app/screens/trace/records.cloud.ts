// What the trace viewer lists: sessions, and the messages of one session. They are made of the trace files.

import { Collection, defineSchema, documentClass } from '../../../runtime'
import type { Session } from '../../../runtime'
import { findSession, findSessions, readTrace } from '../../../runtime/cloud'
import type { FoundSession, TraceItem, TraceRequest } from '../../../runtime/cloud'
import { plainText } from '../../../common/texts'
import { isRecord } from '../../../common/values'
import { vlTypeReq } from '../../valueLists/makerLibrary'
import { fateOfOrder, isUnsure, problemOfOrder } from './orderFate'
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

/** Adds the problems of those who have sent an order, lost their line, and never heard of it. */
export function withLostOrders(session: Session, visits: readonly Visit[]): Promise<Visit[]> {
  checkReader(session)
  return Promise.all(
    visits.map(async (visit) => {
      if (visit.problem || !visit.sessions.some(({ unheard }) => isUnsure(unheard))) return visit
      const traces = await Promise.all(visit.sessions.map((one) => readTrace(session.fs, one)))
      return { ...visit, problem: problemOfOrder(traces.flat().flatMap(({ items }) => items)) }
    }),
  )
}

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
  for (const one of sessions)
    for (const [dataora, frase] of connectionOf(one)) messages.push(new MsgDebug(session, { dataora, frase }))
  messages.sort((one, other) => timeOf(one) - timeOf(other))
  // What the cloud does by itself for the customer may have ended later.
  const latest = sessions.find(({ phone }) => phone)
  if (latest?.end) {
    const items = traces.flat().flatMap((request) => request.items)
    const frase = fateOfOrder(items)
    if (frase) messages.push(new MsgDebug(session, { dataora: latest.end, frase, grave: true }))
  }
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
  return items.map(
    (item) =>
      new MsgDebug(session, {
        type: item.type,
        messaggio: messageOf(item),
        dataora: item.timeStamp ? new Date(item.timeStamp) : null,
        ...sentenceOf(item),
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

/** Anybody can open a screen by its name in a session of his own, so the files ask who reads them. */
export function checkReader(session: Session): void {
  if (!session.readsTrace) throw new Error('Only whoever runs the server may read the trace')
}

function messageOf(item: TraceItem): string {
  const [first, second] = item.params ?? []
  switch (item.type) {
    case vlTypeReq.Log:
      return [item.msg].flat().map(escaped).join(', ')
    case vlTypeReq.Query:
      return escaped(second?._v)
    case vlTypeReq.RisultatoQr: {
      const rows = typeof second?._v === 'string' ? (JSON.parse(second._v) as unknown[]) : []
      return `${escaped(first?._n)}: ${escaped(String(first?._v))}<br>${rows.map((row) => `${escaped(row)}<br>`).join('')}`
    }
    case vlTypeReq.Error:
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
