// Sends values that JSON can't express: documents, collections, data maps, dates and errors. Each has a mark of its
// kind.

import { isNull, isRecord } from '../../common/values'
import { DataMap } from '../dataMaps/dataMap'
import { Collection } from '../documents/collection'
import { Document } from '../documents/document'
import type { JsonOptions } from '../documents/json/documentJson'
import { File } from '../fs/file'
import type { Session } from '../session/session'
import { deserializeError, serializeError } from './errors'

export type SerializeOptions = JsonOptions

/** With the documents' states, so that they continue at the other end as they are here. */
export const DOCUMENT_FORM: SerializeOptions = { skipStatus: false, skipType: false, skipOriginals: false }

export interface TaggedValue {
  type?: 'coll' | 'doc' | 'dm' | 'dt' | 'err' | 'file'
  data: unknown
  /** For a collection that is a single data page: the values of its last row. */
  lastKeys?: unknown
}

export function serializeObject(
  value: unknown,
  options?: SerializeOptions,
): TaggedValue | unknown[] | undefined {
  if (value === undefined) return undefined
  if (value instanceof Collection || value instanceof Document) {
    const json: unknown = value.intoJSON({ ...DOCUMENT_FORM, ...options })
    return { type: value instanceof Document ? 'doc' : 'coll', data: forOtherEnd(value.app, json) }
  }
  if (value instanceof DataMap) {
    return { type: 'dm', data: value.intoJSON({ skipMetaInfo: false, rowAsArray: true, asString: false }) }
  }
  if (Array.isArray(value)) return value.map((item: unknown) => serializeObject(item) ?? null)
  if (value instanceof Date) return { type: 'dt', data: value.toISOString() }
  if (value instanceof Error) return { type: 'err', data: serializeError(value) }
  return { data: plain(value) }
}

/** A phone gets no secrets. */
function forOtherEnd(session: Session, json: unknown): unknown {
  return session.servesPhone ? session.sync!.cloudSide.withoutSecrets(session, json) : json
}

const FILE_INSIDE =
  'A file only travels as an argument of an operation. An answer has its address instead, by getPublicUrl()'

/**
 * Without this, a document inside a plain record would write itself, with its secrets, and a big number would keep the whole
 * answer from leaving.
 */
function plain(value: unknown): unknown {
  if (value instanceof Collection || value instanceof Document) {
    return forOtherEnd(value.app, value.intoJSON())
  }
  // It would come as a record of the folders here.
  if (value instanceof File) throw new Error(FILE_INSIDE)
  if (Array.isArray(value)) return value.map(plain)
  if (typeof value === 'bigint') return String(value)
  if (!isRecord(value) || 'toJSON' in value) return value
  return Object.fromEntries(Object.entries(value).map(([name, item]) => [name, plain(item)]))
}

export function deserializeObject(session: Session, sent: unknown): unknown {
  if (isNull(sent)) return sent
  if (Array.isArray(sent)) return sent.map((item: unknown) => deserializeObject(session, item))
  if (!isRecord(sent)) return sent
  const { type, data } = sent
  switch (type) {
    case 'coll': {
      const collection = Collection.fromJSON(session, notText(data))
      if (isRecord(sent.lastKeys))
        collection.pages.note(0, {
          brought: collection.length,
          taken: collection.length,
          lastKeys: sent.lastKeys,
        })
      return collection
    }
    case 'doc':
      return Document.fromJSON(session, notText(data))
    case 'dm': {
      const map = new DataMap(session)
      map.loadFromJSON(data)
      return map
    }
    case 'dt':
      return new Date(String(data))
    case 'err':
      return deserializeError(data)
    case 'file':
      return findSentFile(session, data)
    default:
      return 'data' in sent ? data : sent
  }
}

/** Nobody counts the documents in a text, or asks what they are. Collections can also come as { rows }. */
export function notText(json: unknown): unknown {
  const documents: unknown[] = isRecord(json) && Array.isArray(json.rows) ? json.rows : [json].flat()
  if (documents.some((one) => typeof one === 'string')) throw new Error('Documents must travel as records')
  return json
}

/** A phone can only name files that it has sent to its own session. */
function findSentFile({ fs }: Session, path: unknown): File {
  const file = [...fs.tempFiles].find((sent) => sent.path === path)
  if (!file) throw new Error('The file has not arrived')
  return file
}
