// The server's log: one line an entry, errors on the error stream.

export type LogLevel = 'DEBUG' | 'INFO' | 'WARN' | 'ERROR'

/** Errors can repeat what a stranger has sent, so entries are cut to this length. */
const LONGEST_LINE = 10_000
/**
 * Strangers can cause as many entries as they like, and a full disk would stop the database as well. More characters
 * than these are left out.
 */
const MOST_A_MINUTE = 1_000_000
/** Half of it is left to what doesn't come from phones, or anybody could push the server's own errors out. */
const MOST_OF_PHONES = MOST_A_MINUTE / 2
const PHONES = new Set<unknown>(['DTT', 'SyncLog', 'sockets'])
/**
 * Most characters of entries that begin alike. Somebody who causes one again and again gets no further, and the others
 * stay in sight.
 */
const MOST_ALIKE = 20_000
const LONGEST_BEGINNING = 80
/** A stranger may find a way to begin each entry in another way. Those beyond these only have the common limits. */
const MOST_BEGINNINGS = 500
const OTHERS = 'others'
/** The next minute names so many beginnings of entries that were left out. */
const MOST_NAMED = 5
const MINUTE = 60_000

/** One record for the whole process, since its output is one, too. */
const current = {
  minute: 0,
  written: 0,
  ofPhones: 0,
  /** Characters by the beginning of their entries, written or not, and how many entries were left out. */
  alike: new Map<string, number>(),
  leftOut: new Map<string, number>(),
}
/** Why the log has lost an entry, until the log itself could say so. */
let loss = ''
let hidden: readonly string[] = []
let isDebugging = false

/** These texts appear in no entry, whoever writes them. */
export function hideInLog(secrets: readonly string[]): void {
  // Entries are JSON in part, which writes some characters differently.
  hidden = secrets.flatMap((secret) => [secret, JSON.stringify(secret).slice(1, -1)])
}

/** The log takes debug entries, too. */
export function logDebugEntries(isWanted: boolean): void {
  isDebugging = isWanted
}

/** Lets the process go on when nobody takes its log, for example because the disk is full. */
export function outliveLostEntries(): void {
  for (const output of [process.stdout, process.stderr])
    output.on('error', ({ message }) => {
      loss = message
    })
}

/**
 * Lets the process go on after an error that nobody has taken. It may come from a single connection, and all others would be
 * cut off with it. For a server that runs: one that can't start should end.
 */
export function outliveErrors(): void {
  const note = (error: unknown): void =>
    log('ERROR', `Nobody has taken an error: ${(error instanceof Error && error.stack) || String(error)}`)
  process.on('uncaughtException', note)
  process.on('unhandledRejection', note)
}

export function log(level: LogLevel, message: string, data?: Record<string, unknown>): void {
  if (level === 'DEBUG' && !isDebugging) return
  beginMinute()
  const full = `${level} - ${message}${data ? ` - ${JSON.stringify(data)}` : ''}`
  const text = hidden
    .reduce((shown, secret) => shown.replaceAll(secret, '…'), full)
    .slice(0, LONGEST_LINE)
    // Otherwise a stranger's text could look like entries of its own.
    .replaceAll(/\p{Cc}+/gu, ' | ')
  const isOfPhone = PHONES.has(data?.sender)
  const beginning = beginningOf(text)
  const alike = (current.alike.get(beginning) ?? 0) + text.length
  current.alike.set(beginning, alike)
  const isTooMuch =
    current.written + text.length > MOST_A_MINUTE ||
    (isOfPhone && current.ofPhones + text.length > MOST_OF_PHONES) ||
    (level !== 'DEBUG' && beginning !== OTHERS && alike > MOST_ALIKE)
  if (isTooMuch) {
    current.leftOut.set(beginning, (current.leftOut.get(beginning) ?? 0) + 1)
    return
  }
  current.written += text.length
  if (isOfPhone) current.ofPhones += text.length
  write(level, text)
}

/** For what strangers can cause as often as they like. */
export function logOfPhone(message: string): void {
  log('WARN', message, { sender: 'sockets' })
}

/** What stands before the first colon is the same for all entries of a kind. */
function beginningOf(text: string): string {
  const [beginning = ''] = text.slice(0, LONGEST_BEGINNING).split(':')
  return current.alike.size < MOST_BEGINNINGS || current.alike.has(beginning) ? beginning : OTHERS
}

function beginMinute(): void {
  const minute = Math.trunc(Date.now() / MINUTE)
  if (minute === current.minute) return
  const leftOut = [...current.leftOut].sort(([, a], [, b]) => b - a)
  Object.assign(current, { minute, written: 0, ofPhones: 0 })
  current.alike.clear()
  current.leftOut.clear()
  if (leftOut.length === 0) return
  const all = leftOut.reduce((sum, [, count]) => sum + count, 0)
  const named = leftOut.slice(0, MOST_NAMED).map(([beginning, count]) => `${count} × "${beginning}"`)
  write('WARN', `WARN - ${all} entries of a busy minute were left out, mostly ${named.join(', ')}`)
}

function write(level: LogLevel, text: string): void {
  if (loss) {
    const reason = loss
    // When this entry is lost as well, the output says so again.
    loss = ''
    write('WARN', `WARN - Entries are missing here: ${reason}`)
  }
  const line = `${new Date().toISOString()} - ${text}`
  if (level === 'ERROR') console.error(line)
  else console.log(line)
}
