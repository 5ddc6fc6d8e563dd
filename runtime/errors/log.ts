// Log entries and their one-line form.

export type LogLevel = 'DEBUG' | 'INFO' | 'WARN' | 'ERROR'

export interface LogEntry {
  level: LogLevel
  message: string
  /** The operation that logs, for example "App.handleSync". */
  sender: string | undefined
  data: Record<string, unknown>
}

export type LogWriter = (entry: LogEntry) => void

/** A console gets no debug entries. Only a hosting process collects them. */
export function writeToConsole(entry: LogEntry, offline: boolean): void {
  if (entry.level === 'DEBUG') return
  const line = formatLogLine(entry, new Date())
  if (entry.level === 'ERROR' || offline) console.error(line)
  else console.log(line)
}

function formatLogLine({ level, message, sender, data }: LogEntry, time: Date): string {
  const from = sender ? `sender: ${sender}, ` : ''
  return `${time.toISOString()} - ${level} - ${message} - (${from}data: ${JSON.stringify(data)})`
}
