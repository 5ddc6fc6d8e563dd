// The cloud's half of copies on phones. It notes which documents have changed, and gives each phone those that it may
// load, as they are when the phone asks.

import type { Application } from '../../application/application'
import type { Database } from '../../database/database'
import { allDone } from '../../documents/allDone'
import type { DocumentClass } from '../../documents/documentClass'
import { findDocumentClass } from '../../documents/documentClasses'
import { documentsOf } from '../../documents/documents'
import type { DocumentSchema } from '../../documents/documentSchema'
import { StatusError } from '../../errors/statusError'
import { computeHash, hashPassword } from '../../fs/crypt'
import type { Session } from '../../session/session'
import type { Visitor } from '../../session/visitor'
import { ANY_ROW, findRows, mayWrite } from '../cloud/documentAccess'
import { getLastSynchronization, openDataStore } from '../messages/storedMessages'
import { leaveOutNamed } from '../sentTexts'
import type { SyncDO } from '../syncDO'
import { findChangedBelow } from './cloud/changedBelow'
import { concerns, findChanges, readOwners, record } from './cloud/changeNotes'
import { CONFLICT, copiedClasses, copiedModels, NEWS, ofAllModels } from './copyKeeper'
import type { Standing } from './copyKeeper'
import { findCurrent, loadPackage } from './cloud/copyPackages'
import { tableEntry } from './dataStoreHash'
import { minimizeNotes } from './cloud/minimizedNotes'
import { isSame } from './ownJson'

const OTHER_USER = 'Somebody else has signed in'
/** Milliseconds in which all phones that a change concerns hear of it. They don't all ask at once. */
const SPREAD = 1000

/**
 * Turns copies on, on the cloud of an app that has classes with the service "synchronization". Must be called once they
 * are registered. `userOf`: what stands for a user all the time, whatever else is known of him. Phones hear of what documents
 * save. Rows that a statement changes (`execute`, `update`) stay there as they were. Of changed rights a phone hears when it next
 * asks for something: at once, if they stand in a copied document that its user may load. For those that follow the clock, such as
 * the rows of today, it asks with `copiesOf(session).exchange()`.
 */
export function keepCopies(application: Application, userOf: (visitor: Visitor) => string | undefined): void {
  application.userOf ??= userOf
  const classes = copiedClasses(application)
  const models = copiedModels(application)
  for (const gap of findGaps(application, classes)) application.log('WARN', gap)
  const findUser = ({ visitor }: Session): Promise<string> => computeHash(userOf(visitor) ?? '')
  /** `asked`: the name of the database for whose copies the phone asks. */
  const modelOf = (asked?: unknown): string => models.find((model) => model === asked) ?? models[0]!
  const ofModel = (name?: string): DocumentClass[] =>
    classes.filter(({ schema }) => schema.datamodel === name)
  /** The notes are where the documents are, whatever the channel uses for its other messages. */
  const notesIn = ({ sync }: SyncDO, model: string): Database => openDataStore(sync.app, model)!
  const answer = async (
    plugin: SyncDO,
    asked: unknown,
    find: (model: string, standing: Standing) => Promise<object>,
  ): Promise<object> => {
    const { app } = plugin.sync
    const { visitor } = app
    const model = modelOf(asked)
    const standing = await findStanding(app, await findUser(app), ofModel(model))
    const found = { ...standing, ...(await find(model, standing)) }
    // Whatever else the phone asks meanwhile has its user confirmed anew.
    if (!isSame(app.visitor, visitor)) throw new StatusError(OTHER_USER, CONFLICT)
    return found
  }
  const told = { own: new WeakSet<SyncDO>(), others: new WeakSet<SyncDO>() }
  application.copies = {
    record: (plugin, document) => record(plugin, document, classes),
    async prepare(plugin, document) {
      await readOwners(document, classes)
      for (const below of await findChangedBelow(document, ofModel(document.getDataModel())))
        await record(plugin, below, [below.class])
    },
    minimize: (plugin) => ofAllModels(models, (model) => minimizeNotes(plugin, notesIn(plugin, model))),
    cloud: {
      commands: {
        changes: (plugin, { from, model: asked, sent }) =>
          answer(plugin, asked, async (model, { scopes, forAll }) => {
            const changes = await findChanges(plugin, from, notesIn(plugin, model), Object.keys(scopes))
            const mayChange = application.confirmIdentity !== null && forAll.length < ofModel(model).length
            return { ...changes, documents: await leaveOutNamed(changes.documents, sent), mayChange }
          }),
        resyncClass: (plugin, { dna, model }) => answer(plugin, model, () => loadPackage(plugin, dna)),
        currentCopies: (plugin, { dnas, model }) =>
          answer(plugin, model, () => findCurrent(plugin.sync.app, dnas)),
      },
      prepare: (plugin) =>
        allDone(models, (model) => getLastSynchronization(plugin.sync, plugin.id, notesIn(plugin, model))),
      async mustBe(session, user) {
        if ((await findUser(session)) !== user) throw new StatusError(OTHER_USER, CONFLICT)
      },
      concerns,
      tell(plugin, { sender }) {
        const { sync } = plugin
        // Whoever has changed something is about to look at it.
        const isOwn = sender === sync.senderId
        const waiting = isOwn ? told.own : told.others
        if (waiting.has(plugin)) return
        waiting.add(plugin)
        sync.ports.clock.start(isOwn ? 0 : Math.random() * SPREAD, () => {
          waiting.delete(plugin)
          sync.sendMessageToProxy({ class: plugin.id, type: NEWS, ...(isOwn && { isOwn }) })
        })
      },
    },
  }
}

/** What phones will lack, though nothing fails there. */
function findGaps(application: Application, classes: readonly DocumentClass[]): string[] {
  const tables = new Set(classes.map(({ schema }) => schema.dmCode))
  return classes.flatMap(({ schema }) => {
    const { className, datamodel, dmCode, properties, relatedDocs } = schema
    if (documentsOf(application).cloudParts.get(className)?.load === 'parent')
      return `Phones get no copies of ${className}: they may only load it with its parent`
    const first = classes.find(
      (other) => other.schema.dmCode === dmCode && other.schema.datamodel === datamodel,
    )!.schema.className
    const hidden =
      first === className
        ? []
        : `Phones with copies of ${first} have none of ${className}: both are in the table ${dmCode}`
    const missing = properties.flatMap(({ name, relatedDoc }) => {
      const related = relatedDocs.find((known) => known.name === relatedDoc)?.class
      const table = related && findDocumentClass(application, related)?.schema.dmCode
      return table === undefined || tables.has(table)
        ? []
        : `Copies of ${className} have no ${name}: it comes from ${related}, of which phones have none`
    })
    return [hidden, missing].flat()
  })
}

async function findStanding(
  session: Session,
  user: string,
  classes: readonly DocumentClass[],
): Promise<Standing> {
  const { application } = session
  const scopes: Record<string, string> = {}
  const forAll: string[] = []
  const writable: string[] = []
  const tables = new Set<string>()
  for (const { schema } of classes) {
    const conditions = findRows(session, schema, 'load')
    // In a phone's table the copies of two classes would replace each other.
    if (!conditions || tables.has(schema.dmCode!)) continue
    tables.add(schema.dmCode!)
    // Children that he may only change with their parent count, too.
    if (mayWrite(session, schema, ANY_ROW)) writable.push(schema.className)
    const rows = conditions.map((condition) => [...condition])
    // What only the phone has of them is that of one user.
    const own = schema.apart.size > 0 ? [user] : []
    scopes[schema.className] = await computeHash([rows, tableEntry(session, schema), ...own])
    if (own.length === 0 && isForEverybody(session, schema)) forAll.push(schema.className)
  }
  const secret = application.services?.cipherKey
  const key = secret ? await hashPassword(`copies ${user}`, secret) : undefined
  return { user, scopes, forAll, writable, key }
}

function isForEverybody({ application }: Session, { className }: DocumentSchema): boolean {
  return [documentsOf(application).cloudParts.get(className)?.load].flat().includes('everybody')
}
