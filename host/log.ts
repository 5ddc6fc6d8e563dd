// The server's log: one line an entry, errors on the error stream.

export type LogLevel = 'DEBUG' | 'INFO' | 'WARN' | 'ERROR'

export function log(level: LogLevel, message: string, data?: Record<string, unknown>): void {
  if (level === 'DEBUG') return
  const line = `${new Date().toISOString()} - ${level} - ${message}${data ? ` - ${JSON.stringify(data)}` : ''}`
  if (level === 'ERROR') console.error(line)
  else console.log(line)
}
