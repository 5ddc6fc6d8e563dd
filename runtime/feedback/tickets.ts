// Keeps the tickets on the cloud. Testers may file them while feedback is on. The developer's page, which no other server has,
// may read them, vote, comment and remove them, but only at the machine of that server. Whoever runs a server may do so, too.

import type { FiledTicket } from '../../common/feedback'
import { msgTypeMap } from '../../common/hostProtocol'
import { generateUID24, isGuid, UID36ToUID24 } from '../../common/ids'
import { isOwnMachine } from '../../common/networks'
import { plainText } from '../../common/texts'
import { asRecord, isRecord, parseJson } from '../../common/values'
import { forNetwork, mayUse } from '../channel/cloud/limits'
import type { Database } from '../database/database'
import type { Row } from '../database/driver'
import { ensureTable } from '../database/ownTable'
import type { Application } from '../application/application'
import { inOwnSession } from '../application/serverSessions'
import { cloudPart, registerCloudParts } from '../documents/cloudPart'
import { registerDocuments } from '../documents/documentClass'
import { inBackground } from '../errors/inBackground'
import { File } from '../fs/file'
import type { Session } from '../session/session'
import { askForTickets, OFF } from './desk'
import { answerForwarded } from './forwarded'
import { keepPicture, PICTURE_DAYS, removePicture } from './pictures'
import { HOST_DATABASE, TICKET_TABLES } from './tables'
import { Ticket } from './ticket'
import type { Reply, TicketCommand } from './ticket'

/** Tickets that people of one network may file in an hour. */
const MOST = 200
/**
 * Size of one page of `list`. The next page is asked for by `offset`: 20 skips two pages and gives
 * the 21st to the 30th ticket.
 */
const CHUNK = 10
/**
 * Of five addresses on a ticket only the first three hear of a comment.
 */
const MOST_ADDRESSES = 3
/** An ordinary ticket. */
const ISSUE_TYPE = 1
/**
 * Any other `buildformat` is stored as 'SRV'. The format is part of the key in `register`, so one
 * application has a row for each format it files under.
 */
const FORMATS = ['MOB', 'ONL', 'SRV']

const TOO_MANY = 'Troppe segnalazioni: riprova più tardi.'

/**
 * `run` calls it once the tables are there. A refusal that the caller should see comes back as
 * `err`; only unexpected failures are thrown.
 */
type Operation = (
  session: Session,
  database: Database,
  command: TicketCommand,
  picture: unknown,
) => Promise<Reply>

/**
 * Adding is missing on purpose: `answer` lets testers do it without these rights, and
 * `askForOwner` can't reach it. A Map finds nothing for an unknown `op`, not even for a name like
 * 'constructor'.
 */
const FOR_DEVELOPERS: ReadonlyMap<unknown, Operation> = new Map<unknown, Operation>([
  ['gettickets', list],
  ['list', list],
  ['removeticket', remove],
  ['updateticket', update],
])

/** Somebody has commented on a ticket whose author wants to know. */
export interface TicketNews {
  /**
   * A single address. A ticket with several gives one piece of news for each.
   */
  readonly to: string
  /**
   * Counted within one application, so two applications may both have a ticket 7.
   */
  readonly code: number
  readonly author: string
  readonly comment: string
}

/**
 * The method is optional. Without it `tellOfComment` sends no news, and the comment is stored all
 * the same.
 */
declare module '../application/application' {
  interface Application {
    /** Sends testers the news of their tickets. */
    tellTester?: (session: Session, news: TicketNews) => Promise<void>
  }
}

export function takeTickets(application: Application): void {
  application.loadFeedbackDesk = async () => askForTickets
  // `answer` is handed over, so that forwarded requests can go through the same checks as direct
  // calls.
  application.takeForwarded = (session, request) => answerForwarded(session, request, answer)
  registerDocuments(application, [Ticket])
  // Everybody may call it, because the rights depend on the command. `answer` decides on them.
  registerCloudParts(application, [cloudPart(Ticket, { call: { answer: { by: 'everybody', run: answer } } })])
}

/**
 * Every refusal here is the same OFF, whether feedback is off, the command is unknown or the
 * caller isn't the developer. So the reply doesn't tell which of them it was.
 */
async function answer(session: Session, sent: unknown, picture: unknown): Promise<Reply> {
  const command = asRecord(sent)
  // Apps elsewhere have no session here, and nobody knows who sends their tickets.
  const isHere = !session.isSS && isOwnMachine(session.device.ipAddress ?? '')
  // Both are needed: the server's own machine and the development parameter. A session with `isSS`
  // fails the first, so it can only add tickets.
  const isDeveloper = isHere && session.getParameter('development') === 'true'
  // Gives false for somebody who isn't the developer and undefined for an unknown command. The
  // check below catches both.
  const operation = command.op === 'addticket' ? add : isDeveloper && FOR_DEVELOPERS.get(command.op)
  if (!session.feedback.enabled || !operation) return { err: OFF }
  return run(session, operation, command, picture)
}

/** For whoever runs the server: the caller must have made sure that it is he. `command`: as the developer's page sends it. */
export async function askForOwner(application: Application, command: TicketCommand): Promise<unknown> {
  // The `op` must be a key of FOR_DEVELOPERS. For any other, 'addticket' included, there would be
  // no function for `run` to call.
  const operation = FOR_DEVELOPERS.get(command.op)!
  const { res, err } = await inOwnSession(application, (own) => run(own, operation, command))
  // The owner gets the bare result, so a refusal has to reach him as an exception.
  if (err !== undefined) throw new Error(err)
  return res
}

async function run(
  session: Session,
  operation: Operation,
  command: TicketCommand,
  picture?: unknown,
): Promise<Reply> {
  // The first database of the application, or the host's own when the list is empty.
  const [name = HOST_DATABASE.name] = session.application.databaseList
  const database = session.getDefaultInstance(name) as Database
  // One after the other, so they are made in the order of TICKET_TABLES, and all exist before the
  // operation's first statement.
  for (const table of TICKET_TABLES) await ensureTable(session, database, table)
  return operation(session, database, command, picture)
}

/**
 * Numbers count up within one application: after 7 comes 8. The aggregate gives a row even when
 * nothing matches, so the first ticket gets coalesce(null, 0) + 1 = 1. Two inserts at once could
 * read the same maximum, which is why `add` takes a lock first.
 */
const ADD = `insert into z_issues (id, issueapplicationid, projectjsonid, applicationjsonid, code, buildid, buildname, buildformat,
    forkchainid, authorid, authorname, authorlanguage, notificationemails, description, sourceobject, screenshot, trace, issuetype)
  select $1, $2, $3, $4, coalesce(max(code), 0) + 1, $5, $6, $7, $8, $9, $10, $11, $12, $13, $14, $15, $16, $17
  from z_issues where applicationjsonid = $4
  returning code`

async function add(
  session: Session,
  database: Database,
  command: TicketCommand,
  picture: unknown,
): Promise<Reply> {
  // Comes first, so that a refused ticket leaves neither a picture nor a row.
  if (!(await mayUse(session, database, forNetwork(session, 'tickets', MOST)))) return { err: TOO_MANY }
  const { application, dttobj } = session
  // An app elsewhere says itself which one it is.
  const { id, projectID, forkChainID, name } = session.isSS ? asRecord(command.appinfo) : application.info
  const [project, own] = [uid24(projectID), text(id, 100)]
  const format = FORMATS.includes(command.buildformat as string) ? (command.buildformat as string) : 'SRV'
  const source = parseJson(text(command.sourceObj, 1000))
  // Stored before the transaction, so the lock isn't held while a picture is being written.
  // Anything that isn't a File counts as no picture.
  const screenshot = picture instanceof File ? await keepPicture(picture) : null
  const fid = generateUID24()
  // Of an app elsewhere nothing is recorded here.
  const trace = session.isSS ? '' : dttobj.keep()
  try {
    const code = await database.transaction(async () => {
      // Tickets that come at the same moment get their numbers one after the other.
      await database.lock(`tickets ${own}`)
      // In the same transaction, so a ticket that fails leaves no new application row either.
      const registered = await register(database, [project, own, text(name, 200), format])
      // The values stand in the order of $1 to $17 in ADD. Whoever adds a column must change both.
      const { rows } = await database.executeSQL(ADD, false, [
        fid,
        registered,
        project,
        own,
        uid24(text(command.buildid, 100).split('@')[0]),
        text(command.buildname, 100),
        format,
        uid24(forkChainID),
        text(command.authorId, 24) || generateUID24(),
        text(command.authorname, 200),
        text(command.authorlanguage, 2),
        text(command.notificationemails, 500) || null,
        text(command.description, 10_000),
        JSON.stringify(asRecord(source)),
        screenshot && (await screenshot.getPublicUrl({ relative: true })),
        trace,
        ISSUE_TYPE,
      ])
      return Number(rows[0]!.code)
    })
    // After the transaction, so the host hears of no ticket that was rolled back.
    notify(session, { op: 'addticket', id: fid, code, trace })
    const res: FiledTicket = { fid, code, ...(typeof command.idx === 'number' && { idx: command.idx }) }
    return { res }
  } catch (error) {
    // A rollback doesn't reach the stored picture, so it is removed by hand before the error goes
    // on.
    await screenshot?.removeIfThere()
    throw error
  }
}

/** Gives the id of the application's row. */
async function register(database: Database, values: readonly string[]): Promise<unknown> {
  // `do nothing` would return no row for an application already known. The update makes
  // `returning` give the existing id; the newly generated one is used only for a new row.
  const { rows } = await database.executeSQL(
    `insert into z_issueapplications (id, projectjsonid, applicationjsonid, applicationname, format)
     values ($1, $2, $3, $4, $5)
     on conflict (applicationjsonid, projectjsonid, format) do update set applicationname = excluded.applicationname
     returning id`,
    false,
    [generateUID24(), ...values],
  )
  return rows[0]!.id
}

/** Testers' addresses stay here. */
const LIST = `select id, issueapplicationid, projectjsonid, applicationjsonid, code, buildid, buildname, buildformat, forkchainid,
    authorid, authorname, authorlanguage, description, sourceobject, trace, creationdate, issuetype, activities, votes,
    case when creationdate > now() - interval '${PICTURE_DAYS} days' then screenshot end as screenshot
  from z_issues
  where ($1::text is null or applicationjsonid = $1) and ($2::text is null or sourceobject->>'viewId' = $2)
  order by case when $1 is null then creationdate end desc, code desc limit ${CHUNK} offset $3`

/** Whoever runs the server has the tickets of all apps that leave theirs here. */
const appOf = ({ isSS, application }: Session): unknown => (isSS ? null : application.info.id)

async function list(session: Session, database: Database, command: TicketCommand): Promise<Reply> {
  const { offset = 0, viewFilter = null } = command
  const skipped = offset === '' ? 0 : Number.parseInt(plainText(offset), 10)
  // Written as a negation to refuse NaN as well, for which `skipped < 0` would be false.
  if (!(skipped >= 0)) return { err: 'Invalid offset' }
  // With an application given, the date key is null for every row and the number alone decides the
  // order. Without one, numbers of different applications don't compare, so the date comes first.
  const { rows } = await database.executeSQL(LIST, true, [appOf(session), viewFilter, skipped])
  const found = rows.map((row) => ({
    ...row,
    activities: (row.activities as string[]).map((activity) => withoutAddress(JSON.parse(activity))),
  }))
  // The result is JSON text, not a list: the receiver has to parse it.
  return { res: JSON.stringify(found) }
}

async function remove(session: Session, database: Database, { id }: TicketCommand): Promise<Reply> {
  // Deleting and reading the picture's address is one statement. A ticket of another application
  // matches no row and looks just like one that doesn't exist.
  const { rows } = await database.executeSQL(
    'delete from z_issues where id = $1 and ($2::text is null or applicationjsonid = $2) returning screenshot',
    false,
    [text(id, 24), appOf(session)],
  )
  const [ticket] = rows
  if (!ticket) return { err: 'Unknown ticket' }
  if (typeof ticket.screenshot === 'string') await removePicture(session.fs, ticket.screenshot)
  return { res: 'OK' }
}

/**
 * Leaves out the address only on the way to the page. The stored activity isn't changed.
 */
function withoutAddress({ AuthorEmail: _address, ...activity }: Record<string, unknown>): object {
  return activity
}

/** For each kind of update its statement. Parameters: the ticket, the application, and the activity. */
const UPDATES: Readonly<Record<string, string>> = {
  addvote: 'set activities = activities || $3::text, votes = votes + 1',
  // A vote that isn't there takes none away.
  removevote: `set activities = array_remove(activities, $3::text),
    votes = votes - cardinality(activities) + cardinality(array_remove(activities, $3::text))`,
  addcomment: 'set activities = activities || $3::text',
}

async function update(session: Session, database: Database, command: TicketCommand): Promise<Reply> {
  const type = text(command.type, 20)
  const sent = text(command.act, 10_000)
  const activity = parseJson(sent)
  // The statement is put into the SQL as text, so only the table's own keys may pass. `hasOwn`
  // keeps out inherited names such as 'toString'.
  if (!Object.hasOwn(UPDATES, type)) return { err: 'Invalid update' }
  if (!isRecord(activity)) return { err: 'Invalid activity' }
  const { AuthorID, AuthorName, ActivityDate, ActivityType } = activity
  // Gives a stored vote these four fields in this order, whatever else was sent:
  // {"ActivityType":1,"AuthorID":"u1"} becomes {"AuthorID":"u1","ActivityType":1}.
  const vote = JSON.stringify({ AuthorID, AuthorName, ActivityDate, ActivityType })
  const { id: application } = session.application.info
  // All expressions of a `set` see the old row. When `removevote` finds its text once among five
  // activities, it counts votes - 5 + 4; when it finds none, votes - 5 + 5.
  const { rows } = await database.executeSQL(
    `update z_issues ${UPDATES[type]} where id = $1 and applicationjsonid = $2 returning code, trace, notificationemails`,
    false,
    [text(command.id, 24), application, type === 'addvote' ? vote : sent],
  )
  if (rows.length === 0) return { err: 'Unknown ticket' }
  if (type === 'addcomment') tellOfComment(session, rows[0]!, activity)
  return { res: 'OK' }
}

/**
 * The host learns only the number and the trace, while the testers get the author and the words.
 * Nobody waits for the sending, so the reply to the comment doesn't depend on it.
 */
function tellOfComment(
  session: Session,
  ticket: Row,
  { AuthorName, Message }: Record<string, unknown>,
): void {
  const code = Number(ticket.code)
  notify(session, { op: 'updateticket', type: 'addcomment', code, trace: ticket.trace })
  const [author, comment] = [text(AuthorName, 200), text(Message, 10_000)]
  // Without addresses the field is null, `text` makes it '', and the split gives one empty word,
  // which the filter drops.
  for (const to of text(ticket.notificationemails, 500)
    .split(/[\s,;]+/)
    .filter(isAddress)
    .slice(0, MOST_ADDRESSES))
    inBackground(session, () => session.application.tellTester?.(session, { to, code, author, comment }))
}

const isAddress = (word: string): boolean => /^[^@]+@[^@]+$/.test(word)

/** The hosting process tells the server's owner. It gets nothing that people have typed. */
function notify({ application }: Session, cnt: Record<string, unknown>): void {
  if (application.parentType === 'master')
    application.sendToHost({ type: msgTypeMap.notifyFeedbackToConsole, cnt })
}

/**
 * Gives '' for anything but a string, so 42 and null both become ''. Callers rely on that when
 * they put a default after `||`.
 */
function text(value: unknown, longest: number): string {
  return typeof value === 'string' ? value.slice(0, longest) : ''
}

/**
 * Brings both long spellings of an id, with hyphens or as 32 hex digits, to the short one, so that
 * they compare as equal. Anything else stays as it is, up to 100 characters.
 */
function uid24(value: unknown): string {
  const id = text(value, 100)
  return isGuid(id) || /^[0-9a-f]{32}$/i.test(id) ? UID36ToUID24(id) : id
}
