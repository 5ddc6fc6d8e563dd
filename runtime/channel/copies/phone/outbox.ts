// What the phone's users have changed, until the cloud has it. An entry stays when the cloud has refused it, or when others
// had changed the same, until its user was told.

import { isRecord } from '../../../../common/values'
import type { Document } from '../../../documents/document'
import type { DocumentJson } from '../../../documents/json/documentJson'
import { childCollections } from '../../../documents/tree/childCollections'
import { BOOKKEEPING_ROW } from '../../messages/messageStore'
import type { MessageStore } from '../../messages/messageStore'
import type { SyncMessage } from '../../types'
import { changeOf } from '../ownJson'

const YEAR = 365 * 86_400

export interface Entry {
  readonly id: number
  /** Stays the same when the change is sent again, so that the cloud makes it once. */
  readonly uid: string
  /** Stands for the user who has made the change. */
  readonly user: string
  readonly body: EntryBody
}

export interface EntryBody {
  /** The changed documents by their names, each with what it held before. */
  readonly changed: Readonly<Record<string, DocumentJson>>
  /**
   * Those that are saved with the document above them: its name, and that of its list. The cloud gets them within it, with
   * those beside them that haven't changed, because its hooks may look at all of them.
   */
  readonly below?: Readonly<Record<string, readonly [parent: string, list: string]>>
  /** The names of the documents above a single one, the outermost first. */
  readonly above?: readonly string[]
  /** Properties that only the phone knows. */
  readonly leftOut?: readonly string[] | undefined
  /** It stays here. */
  readonly isSuspended?: boolean | undefined
  /** A hook has made it of what the phone has received. Nobody has to hear of it. */
  readonly isOfHook?: boolean
  /** The app doesn't share them. They are here while their user is away. */
  readonly isPutAway?: boolean
  /** They belong to one list, of which the cloud stores all or none. */
  readonly isList: boolean
  /** It may have reached the cloud. */
  readonly isSent?: boolean
  /** How often the cloud has failed. */
  readonly failures?: number
  /** Why the cloud has refused it. */
  readonly refused?: string
  /** The cloud has it. */
  readonly isDone?: boolean
  /**
   * Set when the cloud has sent the changed documents meanwhile: what others had written into the same properties, by
   * document.
   */
  readonly meanwhile?: Readonly<Record<string, DocumentJson>>
}

interface AddOptions extends Pick<EntryBody, 'leftOut' | 'isSuspended' | 'isOfHook' | 'isPutAway'> {
  /** Whether the cloud needs all of the document, because it hears of it for the first time. */
  readonly isNew?: (document: Document) => boolean
}

/** The body of an entry whose user has signed out. */
export interface Sealed {
  readonly sealed: string
}

/** What tells of an entry without its body, which may hold pictures. */
interface Label {
  readonly id: number
  readonly uid: string
  readonly user: string
  /** The names of the changed documents, as long as the change waits. Older versions of the app write none, and remove none. */
  readonly names?: readonly string[] | undefined
}

/**
 * The outbox within one transaction. After a day without a network there may be hundreds of pictures in it, so only rare steps
 * read all of it.
 */
export class Outbox {
  /** What was read, until something changes. Each step asks for it several times. */
  private loaded: Promise<SyncMessage[]> | undefined
  private labels: Promise<Label[]> | undefined
  private readonly opened = new Map<number, Promise<Entry | undefined>>()

  constructor(private readonly messages: MessageStore) {}

  async add(
    user: string,
    uid: string,
    documents: readonly Document[],
    isList: boolean,
    { isNew, ...more }: AddOptions = {},
  ): Promise<EntryBody> {
    const changed = documents.map((document) => {
      const change = changeOf(document)
      return [document.getDNA(), isNew?.(document) ? asNew(change) : change]
    })
    const above: string[] = []
    for (let parent = documents[0]?.parent; parent; parent = parent.parent) above.unshift(parent.getDNA())
    const below = placesOf(documents)
    const body: EntryBody = {
      changed: Object.fromEntries(changed) as EntryBody['changed'],
      isList,
      ...(below.length > 0 && { below: Object.fromEntries(below) }),
      ...(above.length > 0 && { above }),
      ...more,
    }
    this.forget()
    await this.messages.store({ uid, sender: user, ttl: YEAR, ...written(body) })
    return body
  }

  async entries(): Promise<Entry[]> {
    return (await this.load()).flatMap(entryOf)
  }

  /** What the user has left here. Nobody can read it before he is back. */
  async sealed(user: string): Promise<({ id: number; uid: string } & Sealed)[]> {
    return (await this.load()).flatMap(({ id, uid, sender, body }) =>
      sender === user && isSealed(body) ? [{ id: id!, uid: uid!, ...body }] : [],
    )
  }

  async has(uid: string): Promise<boolean> {
    return (await this.list()).some((label) => label.uid === uid)
  }

  replace(id: number, body: EntryBody | Sealed): Promise<void> {
    this.forget()
    return this.messages.update({ id, ...written(body) })
  }

  /**
   * What the user has changed and the cloud doesn't know yet, in the order in which it was done. `names`: only changes of these
   * documents.
   */
  async waiting(user: string, names?: readonly string[]): Promise<Entry[]> {
    if (!names) return (await this.entries()).filter((entry) => entry.user === user && isWaiting(entry))
    const entries = await this.read(user, (label) => !label.names || haveCommon(label.names, names))
    return entries.filter((entry) => isWaiting(entry) && haveCommon(Object.keys(entry.body.changed), names))
  }

  /** The first of them. */
  async next(user: string): Promise<Entry | undefined> {
    for (const { id, names } of (await this.list()).filter((label) => label.user === user)) {
      const entry = await this.open(id)
      if (entry && isWaiting(entry)) return entry
      // An older version of the app, which may be open in another tab, has settled it.
      if (!names) continue
      this.forget()
      await this.messages.update({ id, topics: null })
    }
    return undefined
  }

  /** For each of them, the names of its documents. */
  async waitingNames(user: string): Promise<(readonly string[])[]> {
    const labels = (await this.list()).filter((label) => label.user === user)
    const others = await this.read(user, ({ names }) => !names)
    return [
      ...labels.flatMap(({ names }) => (names ? [names] : [])),
      ...others.filter(isWaiting).map(({ body }) => Object.keys(body.changed)),
    ]
  }

  /** What no longer waits, and is here because the user has to hear of it, or because he was away. */
  async settled(user: string): Promise<Entry[]> {
    return (await this.read(user, ({ names }) => !names)).filter((entry) => !isWaiting(entry))
  }

  async update({ id }: Entry, { uid, ...body }: Partial<EntryBody> & { uid?: string }): Promise<void> {
    const known = await this.open(id)
    if (!known) return
    this.forget()
    await this.messages.update({ id, ...written({ ...known.body, ...body }), ...(uid && { uid }) })
  }

  async remove({ uid }: Pick<Entry, 'uid'>): Promise<void> {
    this.forget()
    await this.messages.delete({ uid })
  }

  /** Later changes of the same documents now begin with what the cloud has made of this one. */
  async follow({ uid, user }: Entry, answers: Readonly<Record<string, DocumentJson>>): Promise<void> {
    for (const entry of await this.waiting(user, Object.keys(answers))) {
      const { changed } = entry.body
      const names = Object.keys(answers).filter((dna) => changed[dna] && entry.uid !== uid)
      if (names.length === 0) continue
      const followed = names.map((dna) => [dna, follow(changed[dna]!, answers[dna]!)])
      await this.update(entry, { changed: { ...changed, ...Object.fromEntries(followed) } })
    }
  }

  private load(): Promise<SyncMessage[]> {
    this.loaded ??= this.messages.load({ fromId: BOOKKEEPING_ROW + 1 })
    return this.loaded
  }

  private list(): Promise<Label[]> {
    this.labels ??= this.messages.load({ fromId: BOOKKEEPING_ROW + 1, withoutBody: true }).then((messages) =>
      messages.map(({ id, uid, sender, topics }) => ({
        id: id!,
        uid: uid!,
        user: sender ?? '',
        names: Array.isArray(topics) ? (topics as string[]) : undefined,
      })),
    )
    return this.labels
  }

  private async read(user: string, isWanted: (label: Label) => boolean): Promise<Entry[]> {
    const found: Entry[] = []
    for (const label of await this.list()) {
      const entry = label.user === user && isWanted(label) ? await this.open(label.id) : undefined
      if (entry) found.push(entry)
    }
    return found
  }

  /** Nothing when its user has signed out. */
  private open(id: number): Promise<Entry | undefined> {
    const opened =
      this.opened.get(id) ??
      this.messages.load({ fromId: id, toId: id }).then((messages) => messages.flatMap(entryOf)[0])
    this.opened.set(id, opened)
    return opened
  }

  private forget(): void {
    this.loaded = undefined
    this.labels = undefined
    this.opened.clear()
  }
}

/** Where those of the documents stand that are below another one of them. */
function placesOf(documents: readonly Document[]): (readonly [string, readonly [string, string]])[] {
  const all = new Set(documents)
  return documents.flatMap((document) =>
    childCollections(document).flatMap(([list, { name }]) =>
      Array.from(list)
        .filter((child) => all.has(child))
        .map((child) => [child.getDNA(), [document.getDNA(), name]] as const),
    ),
  )
}

/** Whether the cloud has to hear of what has changed in the document, if anything has. */
export function concernsCloud(document: Document): boolean {
  const { inserted, deleted, originalValues, schema } = document
  if (!document.isModified(0) || !document.syncChanges) return false
  if (inserted || deleted || schema.apart.size === 0) return true
  return [...(originalValues?.keys() ?? [])].some((name) => !schema.apart.has(name))
}

/** An entry as it is stored. */
function written(body: EntryBody | Sealed): Pick<SyncMessage, 'body' | 'topics'> {
  const isOpen = !isSealed(body) && isWaiting({ body })
  return { body, topics: isOpen ? Object.keys(body.changed) : null }
}

function entryOf({ id, uid, sender, body }: SyncMessage): Entry[] {
  return isSealed(body) ? [] : [{ id: id!, uid: uid!, user: sender ?? '', body: body as EntryBody }]
}

function haveCommon(some: readonly string[], others: readonly string[]): boolean {
  return some.some((name) => others.includes(name))
}

function isSealed(body: unknown): body is Sealed {
  return isRecord(body) && 'sealed' in body
}

function isWaiting({ body }: Pick<Entry, 'body'>): boolean {
  return body.refused === undefined && !body.isDone && !body.isPutAway
}

/** The changed document as one that the cloud doesn't have yet. */
export function asNew(change: DocumentJson, loaded: unknown = false): DocumentJson {
  const values = Object.entries(change).filter(([key]) => !key.startsWith('@o.'))
  return { ...Object.fromEntries(values), '@s.inserted': true, '@s.loaded': loaded }
}

function follow(change: DocumentJson, answer: DocumentJson): DocumentJson {
  // A new document in the place of one that was deleted has nothing of that one.
  if (change['@s.inserted'] === true) return change
  const followed = { ...change }
  for (const name of Object.keys(change).filter((key) => !key.startsWith('@')))
    followed[`@o.${name}` in change ? `@o.${name}` : name] = answer[name] ?? null
  return followed
}
