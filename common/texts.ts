// Text helpers: translation, letter case, HTML and XML entities, numbered messages, stack texts.

/**
 * A text of the app with its translation id; `t` is the text in the app's default language, by which translations also
 * find it.
 */
export interface TranslatableText<T = string> {
  id?: string
  t: T
  lc?: string
}

/** Language code to a table from translation id to text, shared by all sessions of an application. */
export interface LanguageMap {
  defaultLangCode?: string
  languages: Map<string, Map<string, string>>
}

export type TextParameters = Record<string, unknown>

/**
 * Resolves a text in the language it asks for. Only a language without any table falls back to the default
 * language; a table that lacks the text gives the text's own default, in its own type (value lists hold numbers).
 */
export function t<T>(
  text: T | TranslatableText<T>,
  languages?: LanguageMap,
  parameters?: TextParameters,
): T | string {
  const resolved = isTranslatable(text) ? translate(text, languages) : text
  if (!parameters || typeof resolved !== 'string') return resolved
  return replaceNames(resolved, '@', parameters)
}

/** Replaces "@" (or another marker) followed by a name of the record by the value, in one pass, longest name first. */
export function replaceNames(text: string, marker: string, values: TextParameters, suffix = ''): string {
  const names = Object.keys(values).filter((name) => name !== '')
  if (names.length === 0) return text
  names.sort((a, b) => b.length - a.length)
  const pattern = new RegExp(`${escapeRegExp(marker)}(${names.map(escapeRegExp).join('|')})${suffix}`, 'g')
  return text.replace(pattern, (_match, name: string) => parameterText(values[name]))
}

export function escapeRegExp(text: string): string {
  return text.replace(/[\\^$.*+?()[\]{}|-]/g, (char) => `\\${char}`)
}

export function capitalize(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1)
}

/** "align-items" gives alignItems; a text without a dash comes back unchanged. */
export function camelCase(text: string): string {
  if (!text.includes('-')) return text
  return text.toLowerCase().replace(/-(.)/g, (_match, char: string) => char.toUpperCase())
}

/** alignItems gives "align-items". */
export function unCamelCase(text: string): string {
  return text.replace(/([a-z])([A-Z])/g, '$1-$2').toLowerCase()
}

export interface HtmlEncodeOptions {
  /** Line feeds become line breaks and carriage returns vanish. */
  lineBreaks?: boolean
  /** Markup is left alone; only characters outside printable ASCII are encoded. */
  keepTags?: boolean
  /** Characters that XML 1.0 does not allow are dropped. */
  xmlClean?: boolean
}

const NAMED_ENTITIES = new Map([
  ['"', '&quot;'],
  ['&', '&amp;'],
  ['<', '&lt;'],
  ['>', '&gt;'],
])
const ENTITY_CHARACTERS = new Map([...NAMED_ENTITIES].map(([char, entity]) => [entity, char]))

export function htmlEncode(value: string | null | undefined, options: HtmlEncodeOptions = {}): string {
  let encoded = ''
  const text = value ?? ''
  for (let i = 0; i < text.length; i++) {
    const char = text.charAt(i)
    const code = text.charCodeAt(i)
    if (options.xmlClean && !isXmlCharacter(code)) continue
    encoded += options.keepTags
      ? reference(char, code)
      : encodeCharacter(char, code, options.lineBreaks ?? false)
  }
  return encoded
}

/** Decodes numeric references, and the four named ones when asked; what can't be decoded stays as text. */
export function htmlDecode(value: string | null | undefined, options: { named?: boolean } = {}): string {
  return (value ?? '').replace(
    /&(?:#(\d+|x[0-9a-f]+)|quot|amp|lt|gt);/gi,
    (entity, number: string | undefined) => {
      if (number === undefined) return (options.named && ENTITY_CHARACTERS.get(entity)) || entity
      const code = /^x/i.test(number) ? Number.parseInt(number.slice(1), 16) : Number.parseInt(number, 10)
      return String.fromCharCode(code % 65536)
    },
  )
}

/** Makes a text safe to stand inside HTML. Nothing, false and zero give the empty text. */
export function htmlEscape(value: unknown): string {
  if (!value) return ''
  const text = value instanceof Date ? value.toISOString() : plainText(value)
  return text
    .replaceAll('&', '&amp;')
    .replaceAll('"', '&quot;')
    .replaceAll("'", '&#39;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
}

/** The value as an SQL text literal; the empty text for nothing or an empty value. */
export function sqlEscape(value: unknown): string {
  if (value === null || value === undefined || value === '') return ''
  return `'${plainText(value).replaceAll("'", "''")}'`
}

/** Replaces the marker followed by a number by that argument: "power(@1, @2)". */
export function formatMessage(message: string, args: readonly unknown[], marker: string): string {
  const [first = '', ...pieces] = message.split(marker)
  return pieces.reduce((text, piece) => {
    const digits = /^\d+/.exec(piece)?.[0]
    const index = Number(digits)
    if (digits === undefined || index < 1 || index > args.length) return text + marker + piece
    return text + plainText(args[index - 1]) + piece.slice(digits.length)
  }, first)
}

const beautified = new WeakSet<Error>()

/** Shortens the error's stack to function names with file, row and column, once. */
export function beautifyStack(error: Error): void {
  if (!error.stack || beautified.has(error)) return
  beautified.add(error)
  const lines = error.stack
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line !== '')
  if (lines[0] !== undefined && !/\.[cm]?[jt]s\b/.test(lines[0])) lines.shift()
  const shortened = lines.map(shortenStackLine)
  if (shortened.length > 0) error.stack = shortened.join('\n')
}

/** The text form of a value whose kind is not known. */
export function plainText(value: unknown): string {
  if (typeof value === 'string') return value
  if (typeof value === 'object' && value !== null && value.toString === Object.prototype.toString) {
    return JSON.stringify(value)
  }
  try {
    return String(value)
  } catch {
    // The value may come from a stranger, whose `toString` needn't be a function.
    return JSON.stringify(value)
  }
}

function isTranslatable<T>(text: T | TranslatableText<T>): text is TranslatableText<T> {
  return typeof text === 'object' && text !== null && 't' in text
}

function translate<T>({ id, t: text, lc }: TranslatableText<T>, map: LanguageMap | undefined): T | string {
  if (!map || !lc) return text
  const table = map.languages.get(lc) ?? map.languages.get(map.defaultLangCode ?? '')
  // Many texts have no id. Translations know them by their words.
  return (id && table?.get(id)) || (typeof text === 'string' && table?.get(text)) || text
}

function parameterText(value: unknown): string {
  return value === null || value === undefined || value === false ? '' : plainText(value)
}

function isXmlCharacter(code: number): boolean {
  return (
    code === 9 ||
    code === 10 ||
    code === 13 ||
    (code >= 32 && code <= 0xd7ff) ||
    (code >= 0xe000 && code <= 0xfffd)
  )
}

function encodeCharacter(char: string, code: number, lineBreaks: boolean): string {
  const named = NAMED_ENTITIES.get(char)
  if (named) return named
  if (char === '\n') return lineBreaks ? '<br/>' : '&#xA;'
  if (char === '\r') return lineBreaks ? '' : '&#xD;'
  return reference(char, code)
}

function reference(char: string, code: number): string {
  return code > 126 || code <= 13 ? `&#${code};` : char
}

function shortenStackLine(line: string): string {
  const { name, location } = splitStackLine(line)
  const file = location.split('/').findLast((piece) => piece !== '') ?? location
  const query = file.indexOf('?')
  const colon = file.indexOf(':')
  const shortFile = query < 0 ? file : file.slice(0, query) + (colon < 0 ? '' : file.slice(colon))
  return name ? `at ${name} (${shortFile})` : `at ${shortFile}`
}

function splitStackLine(line: string): { name: string; location: string } {
  if (line.startsWith('at ')) {
    const bracket = line.indexOf('(')
    if (bracket < 0) return { name: '', location: line.slice(3) }
    return { name: line.slice(3, bracket).trim(), location: line.slice(bracket + 1, -1) }
  }
  const at = line.indexOf('@')
  if (at > 0) return { name: line.slice(0, at), location: line.slice(at + 1) }
  return { name: '', location: line }
}
