// Serves the built pages and the app's public files.

import { createReadStream } from 'node:fs'
import { readFile } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { extname, join, sep } from 'node:path'
import { pipeline } from 'node:stream/promises'
import type { Address } from '../addresses'
import { Crowd } from '../limits/crowd'
import { KeptFiles } from './keptFiles'
import type { PageHeaders } from './pagePolicy'

const TYPES: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.gif': 'image/gif',
  '.html': 'text/html; charset=utf-8',
  '.jpeg': 'image/jpeg',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.m4a': 'audio/mp4',
  '.map': 'application/json',
  '.mp3': 'audio/mpeg',
  '.mp4': 'video/mp4',
  '.pdf': 'application/pdf',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.webm': 'video/webm',
  '.webmanifest': 'application/manifest+json',
  '.webp': 'image/webp',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
}

const FOLDER_PAGE = '/index.html'

export interface FileFolder {
  /** Beginning of the addresses that lead into the folder, with a final "/". */
  prefix: string
  root: string
  headers: Record<string, string>
  /** People upload what they like. A browser must not run it as a page of ours, nor our pages as a script. */
  isFromPeople?: true
  /** Strangers can leave files here. A page or drawing of theirs must not open under our address, where people trust it. */
  isFromStrangers?: true
  /** The folder has pages of ours, which get these headers instead. */
  pageHeaders?: PageHeaders
  /** Names of direct sub-folders that are never served. */
  hidden?: readonly string[]
}

/** Address of the folder with the app's own files. */
export const APP_ADDRESS = '/app'
const FILE_HEADERS = { 'content-security-policy': 'sandbox' }
const AS_TEXT = TYPES['.txt']!
const PAGES: ReadonlySet<string | undefined> = new Set([TYPES['.html'], TYPES['.svg']])

/** `appRoot`: the folder of the app's files. `built`: that of the built pages. */
export function publicFolders(appRoot: string, built: string, pageHeaders: PageHeaders): FileFolder[] {
  const ofApp = (name: string, hidden: string[] = []): FileFolder => ({
    prefix: `${APP_ADDRESS}/${name}/`,
    root: join(appRoot, name),
    headers: FILE_HEADERS,
    isFromPeople: true,
    hidden,
  })
  const ofPages: FileFolder = { prefix: '/', root: built, headers: pageHeaders(''), pageHeaders }
  const sent: FileFolder = { ...ofApp('files/temp'), isFromStrangers: true }
  return [sent, ofApp('files', ['private', 'temp']), ofApp('resources'), ofPages]
}

/** Bytes that may be on their way to one network at a time. Files that are read are there in a moment. */
const MOST_OF_NETWORK = 128 * 1024 * 1024
/** Of a longer file, the system holds no more than this while nobody reads it. */
const MOST_HELD = 2 * 1024 * 1024
/** Milliseconds in which somebody must take some more of his file. */
const LONGEST_REST = 60_000

/** Whoever asks for files and doesn't read them gets no more, so that he can't fill the memory. */
export function publicFiles(
  folders: readonly FileFolder[],
  addressOf: (request: IncomingMessage) => string,
  mostOfNetwork = MOST_OF_NETWORK,
): Address {
  const [crowd, kept] = [new Crowd(mostOfNetwork), new KeptFiles()]
  return {
    path: '/*',
    answer({ request, response, pathname }) {
      response.setTimeout(LONGEST_REST)
      const path = pathname.replace(/\/$/, FOLDER_PAGE)
      const admit = (size: number): Promise<boolean> =>
        crowd.admit(addressOf(request), response, Math.min(size, MOST_HELD))
      return sendPublicFile(folders, request, response, path, admit, kept)
    },
  }
}

/** Answers with the file of the address. False when none of the folders has it. `admit`: whether so many bytes may leave. */
export async function sendPublicFile(
  folders: readonly FileFolder[],
  request: IncomingMessage,
  response: ServerResponse,
  pathname: string,
  admit: (size: number) => boolean | Promise<boolean> = () => true,
  kept = new KeptFiles(),
): Promise<boolean> {
  const folder = folders.find(({ prefix }) => pathname.startsWith(prefix))
  const path = folder && filePath(folder, pathname.slice(folder.prefix.length))
  const found = path ? await kept.find(path) : null
  if (!folder || !path || !found?.isFile()) return false
  const { path: sent, size, encoding, content } = await kept.formOf(path, found, acceptedBy(request))
  const tag = `"${size.toString(36)}-${Math.trunc(found.mtimeMs).toString(36)}"`
  const headers = {
    'cache-control': cacheControl(path),
    'x-content-type-options': 'nosniff',
    etag: tag,
    vary: 'accept-encoding',
    ...(folder.pageHeaders && path.endsWith('.html')
      ? folder.pageHeaders(await readFile(path, 'utf8'))
      : folder.headers),
  }
  if (request.headers['if-none-match'] === tag) {
    response.writeHead(304, headers).end()
    return true
  }
  const part = encoding ? null : askedPart(request, size, tag)
  if (part === 'none') {
    response.writeHead(416, { ...headers, 'content-range': `bytes */${size}` }).end()
    return true
  }
  if (request.method !== 'HEAD' && !(await admit(size))) {
    response.writeHead(503, { 'retry-after': '1' }).end()
    return true
  }
  const type = TYPES[extname(path).toLowerCase()] ?? 'application/octet-stream'
  response.writeHead(part ? 206 : 200, {
    ...headers,
    'content-type': folder.isFromPeople && type === TYPES['.js'] ? AS_TEXT : type,
    ...(folder.isFromStrangers && PAGES.has(type) && { 'content-disposition': 'attachment' }),
    'content-length': part ? part.end - part.start + 1 : size,
    ...(part && { 'content-range': `bytes ${part.start}-${part.end}/${size}` }),
    ...(encoding ? { 'content-encoding': encoding } : { 'accept-ranges': 'bytes' }),
  })
  if (request.method === 'HEAD') response.end()
  else if (content) response.end(part ? content.subarray(part.start, part.end + 1) : content)
  else await pipeline(createReadStream(sent, part ?? {}), response)
  return true
}

/**
 * Browsers load films and sounds in parts, and Safari plays no others. Null: the whole file. Requests for several parts at
 * once get it, too, as does who has a part of an older file.
 */
function askedPart(
  { headers, method }: IncomingMessage,
  size: number,
  tag: string,
): { start: number; end: number } | 'none' | null {
  const [, from = '', to = ''] = /^bytes=(\d*)-(\d*)$/.exec(headers.range ?? '') ?? []
  const isOfOlder = headers['if-range'] !== undefined && headers['if-range'] !== tag
  if (method !== 'GET' || (from === '' && to === '') || isOfOlder) return null
  // "-500" are the last 500.
  const start = from === '' ? Math.max(0, size - Number(to)) : Number(from)
  const end = from === '' || to === '' ? size - 1 : Math.min(Number(to), size - 1)
  if (from !== '' && to !== '' && Number(to) < start) return null
  return start < size && start <= end ? { start, end } : 'none'
}

/**
 * A file keeps its name when it changes, so browsers ask each time. Meanwhile they show the pictures and letters that they
 * know. Icons change with the app, so their fonts, whose names have no weight and style, aren't shown before the answer. A
 * name with a hash never gets other content.
 * The page shows many pictures twice within moments, in its first look and in the app, and reads them only once.
 */
function cacheControl(path: string): string {
  if (/-[A-Z0-9]{8}\.\w+$/.test(path)) return 'public, max-age=31536000, immutable'
  return /\.(gif|jpe?g|png|svg|webp)$|-\d00-(normal|italic)\.woff2$/i.test(path)
    ? 'max-age=60, stale-while-revalidate=604800'
    : 'no-cache'
}

/** Ends the names of compressed forms. The build writes them beside their originals. */
export const COMPRESSED = /\.(br|gz)$/

function acceptedBy({ headers }: IncomingMessage): string[] {
  return (headers['accept-encoding'] ?? '')
    .replaceAll(' ', '')
    .split(',')
    .filter((one) => !one.endsWith(';q=0'))
    .map((one) => one.split(';')[0]!)
}

/** The file below the folder, or null for an address that leads out of it or into what is hidden. */
function filePath({ root, hidden = [] }: FileFolder, address: string): string | null {
  let relative: string
  try {
    relative = decodeURIComponent(address)
  } catch {
    return null
  }
  const path = join(root, relative)
  if (relative.includes('\0') || !path.startsWith(root + sep)) return null
  const first = path.slice(root.length + 1).split(sep)[0] ?? ''
  return hidden.includes(first) ? null : path
}
