// The server's log: one line an entry, errors on the error stream.

/** Error texts can repeat what a stranger has sent. */
const LONGEST_LINE = 10_000

export type LogLevel = 'DEBUG' | 'INFO' | 'WARN' | 'ERROR'

export function log(level: LogLevel, message: string, data?: Record<string, unknown>): void {
  if (level === 'DEBUG') return
  const text = `${level} - ${message}${data ? ` - ${JSON.stringify(data)}` : ''}`
  const line = `${new Date().toISOString()} - ${text.slice(0, LONGEST_LINE)}`
  if (level === 'ERROR') console.error(line)
  else console.log(line)
}
