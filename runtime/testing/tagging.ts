// Tells a test what elements hold now, and compares it with what they held when the test was recorded. Only the development page
// can ask: see `setTestAuto`.

import { plainText } from '../../common/texts'
import { isRecord, parseJson } from '../../common/values'
import { isInternal } from '../view/internalProperties'
import { RemElem } from '../view/remElem'
import type { Session } from '../view/session'

/** An element that is checked. `elId`: "popup" for what the user is being asked. */
interface Tag {
  elId: string
  elName?: string
  elNotFound?: boolean
  properties?: { name: string; value?: unknown }[]
}

interface ChangedProperty {
  propName: string
  oldValue: unknown
  newValue: unknown
}

interface TagResult {
  elId: string
  elNotFound?: boolean
  error?: true
  elName?: string
  props?: ChangedProperty[]
}

const POPUP = 'popup'
const HIDDEN = '********'
/** These say which element it is, and not what it shows. */
const IDENTITY: ReadonlySet<string> = new Set(['id', 'pid', 'oid'])
const NOTHING = 'undefined'

/** Sends everything that the element holds. */
export function getTestProperties(session: Session, content: unknown): void {
  const elId = isRecord(content) ? plainText(content.elId ?? '') : ''
  const data = { elId, props: propertiesOf(session, elId) }
  const cnt = { type: 'testAutoMsg', content: { id: 'getTestProperties', data } }
  session.sendCommands([{ id: 'sendMessageToTestAuto', cnt }])
}

/** Fills in the present values of the chosen properties. The renderer gives them back for the recording. */
export function setTaggingData(session: Session, content: unknown): void {
  if (!Array.isArray(content)) return
  const tags = content.filter(isTag)
  for (const { elId, properties = [] } of tags) {
    const held = session.eleMap.has(elId) ? propertiesOf(session, elId) : undefined
    if (held) for (const property of properties) property.value = held[property.name]
  }
  session.sendCommands([{ id: 'setTaggingData', cnt: tags }])
}

export function calculateTagResults(session: Session, content: unknown): void {
  const tags = Array.isArray(content) ? content.filter(isTag) : []
  session.sendCommands([{ id: 'getTaggingDataResults', cnt: tags.map((tag) => compare(session, tag)) }])
}

function compare(session: Session, tag: Tag): TagResult {
  const { elId, properties = [] } = tag
  const isThere = elId === POPUP || session.eleMap.has(elId)
  const result: TagResult = { elId }
  if (!isThere || tag.elNotFound) result.elNotFound = true
  const held = isThere ? propertiesOf(session, elId) : {}
  const changed = properties.flatMap(({ name, value }) => {
    const [before, now] = [comparable(value), comparable(held[name])]
    if (before === now && !result.elNotFound) return []
    return [{ propName: name, oldValue: before || NOTHING, newValue: now || NOTHING }]
  })
  if (changed.length === 0) return result
  return { ...result, error: true, elName: elId === POPUP ? POPUP : (tag.elName ?? ''), props: changed }
}

function propertiesOf(session: Session, elId: string): Record<string, unknown> {
  if (elId === POPUP) return { content: session.questions.openContent }
  const element = session.eleMap.get(elId)
  if (!(element instanceof RemElem)) return {}
  const held: Record<string, unknown> = {}
  for (const [name, value] of Object.entries(element))
    if (!IDENTITY.has(name) && !isInternal(name) && typeof value !== 'function' && isPlain(value))
      // The element notices changes of its records, and such ones can't leave the page.
      held[name] = isRecord(value) || Array.isArray(value) ? parseJson(JSON.stringify(value)) : value
  if (held.type === 'password' || plainText(held.autocomplete ?? '').includes('password')) held.value = HIDDEN
  return held
}

/** Children and other objects refer to each other in circles. */
function isPlain(value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return true
  const prototype: unknown = Object.getPrototypeOf(value)
  return prototype === Object.prototype || Array.isArray(value)
}

function comparable(value: unknown): unknown {
  return typeof value === 'object' && value !== null ? JSON.stringify(value) : value
}

function isTag(value: unknown): value is Tag {
  return isRecord(value) && typeof value.elId === 'string' && Array.isArray(value.properties ?? [])
}
