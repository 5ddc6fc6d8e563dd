// What the trace viewer lists: sessions, and the messages of one session. They are made of the trace files.

import { Collection, defineSchema, documentClass, lastSegment } from '../../../runtime'
import type { File, Session } from '../../../runtime'
import { plainText } from '../../../common/texts'
import { isRecord } from '../../../common/values'
import { vlTypeReq } from '../../valueLists/makerLibrary'
import { showMessage } from '../shared/messages'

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
    },
  }),
) {}

export class MsgDebug extends documentClass(
  defineSchema({
    name: 'NorbexLibrary.MsgDebug',
    memory: { type: { type: 'vc' }, messaggio: { type: 'vc' }, dataora: { type: 'dt' } },
  }),
) {}

/** Anybody can open a screen by its name in a session of his own, so these files ask who reads them. */
function pathOf(session: Session, name = ''): string {
  if (!session.readsTrace) throw new Error('Only whoever runs the server may read the trace')
  return `log/${name}`
}

/** The sessions of all index files. */
export async function readDirLog(session: Session): Promise<Collection<Sessione>> {
  // `pathOf` throws before the try, so a reader who is refused gets the error itself and not the
  // message below.
  const folder = session.fs.directory(pathOf(session), 'private')
  const sessions = new Collection<Sessione>(session, Sessione)
  try {
    // The first traced session makes the folder.
    if (!(await folder.exists())) return sessions
    for (const { path } of await folder.list()) {
      const name = lastSegment(path)
      if (name.includes('index'))
        for (const found of await getDBGCollSessions(session, name)) sessions.add(found)
    }
  } catch (error) {
    // Sessions of the index files read before the failure stay in the list, which is still
    // returned. A file that fails adds none, as it is parsed whole first.
    await showMessage(session, `Si è verificato un errore: ${String(error)}`)
  }
  return sessions
}

/**
 * An index holds JSON objects one after another with nothing between them. The text is cut at each
 * closing brace, and the brace is put back for parsing: `{"a":1}{"b":2}` gives `{"a":1`, `{"b":2`
 * and an empty rest, which `slice` drops. So an entry may contain no other closing brace. An empty
 * file gives no sessions.
 */
export async function getDBGCollSessions(session: Session, name: string): Promise<Sessione[]> {
  const text = await session.fs.file(pathOf(session, name), 'private').readAll()
  const entries = text.replaceAll('\0', '').split('}').slice(0, -1)
  return entries.map((entry) => {
    const { sessionID, buildVersion, start, end, sessionName, dttFile } = JSON.parse(`${entry}}`) as Sessione
    return new Sessione(session, { sessionID, buildVersion, start, end, sessionName, dttFile })
  })
}

/** The session's trace file, if it has one. */
export async function jsonLogExist(session: Session, sessionID: string): Promise<File | null> {
  const file = session.fs.file(pathOf(session, `dtt_${sessionID}.json`), 'private')
  return (await file.exists()) ? file : null
}

interface Item {
  type?: string
  timeStamp?: number
  msg?: unknown
  params?: { _n: string; _v: unknown }[]
}

export async function getDBGCollMessages(session: Session, file: File): Promise<Collection<MsgDebug>> {
  // Each request in the file is followed by a comma. Without the last one, and in brackets, the
  // text is a JSON array: `{…},{…},` becomes `[{…},{…}]`, and an empty file becomes `[]`.
  const text = (await file.readAll()).replace(/,$/, '')
  const messages = new Collection<MsgDebug>(session, MsgDebug)
  // `req` is JSON kept as a text within JSON, so it needs a second parse.
  for (const { req } of JSON.parse(`[${text}]`) as { req: string }[])
    for (const item of (JSON.parse(req) as { items: Item[] }).items)
      messages.add(
        new MsgDebug(session, {
          type: item.type,
          messaggio: messageOf(item),
          dataora: item.timeStamp ? new Date(item.timeStamp) : null,
        }),
      )
  return messages
}

/** HTML whose only markup is the line break. */
function messageOf(item: Item): string {
  const [first, second] = item.params ?? []
  switch (item.type) {
    case vlTypeReq.Log:
      // One value and a list of values are treated alike: both `a` and `['a']` give "a". `flat`
      // opens one level, so a list within the list is shown as JSON.
      return [item.msg].flat().map(escaped).join(', ')
    case vlTypeReq.Query:
      return escaped(second?._v)
    case vlTypeReq.RisultatoQr: {
      // The second parameter holds the rows as JSON text; when it isn't a text, only the heading
      // line appears.
      const rows = typeof second?._v === 'string' ? (JSON.parse(second._v) as unknown[]) : []
      return `${escaped(first?._n)}: ${escaped(first?._v)}<br>${rows.map((row) => `${escaped(row)}<br>`).join('')}`
    }
    case vlTypeReq.Error:
      return `ERRORE:  --- ${escaped(item)}`
    default:
      // An unknown type is shown with its whole item as JSON, so nothing of it is lost.
      return `TIPO: ${escaped(item.type)} --- ${escaped(item)}`
  }
}

function escaped(value: unknown): string {
  // Records and arrays become JSON. Any falsy value, 0 and false included, is replaced by the word
  // "null" first.
  const text = isRecord(value) || Array.isArray(value) ? JSON.stringify(value) : plainText(value || 'null')
  // The ampersand has to go first, or those of the other replacements would be escaped again and
  // `<` would end as `&amp;lt;`. Callers add their line breaks after this, so these stay markup.
  return text
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;')
}
