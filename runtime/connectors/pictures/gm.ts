// Changes pictures with the program GraphicsMagick. Operations are noted, and done together when the picture is written:
//
//   const photo = new GM(session, 'photo.jpg')
//   photo.resize(400)
//   photo.rotate('white', 90)
//   await photo.save('small.jpg')
//
// The tool also reads files and addresses that a text or a drawing names, and some formats are small programs. So no text
// may begin with "@", no drawing may hold a picture, files are only given as objects of the app, and only formats made of
// pixels are read and written.

import { execFile } from 'node:child_process'
import { open, rename, rm } from 'node:fs/promises'
import { promisify } from 'node:util'
import { Directory } from '../../fs/directory'
import { File } from '../../fs/file'
import { NodeDriver } from '../../fs/node/nodeDriver'
import type { Access } from '../../fs/node/paths'
import type { Session } from '../../session/session'
import { generateUID36 } from '../../../common/ids'
import { optionalPackage } from '../../errors/optionalPackage'
import { FILE_OPERATIONS, OPERATIONS, QUERIES } from './operations'
import type { FileOperation, Operation, Query } from './operations'

type Answer<T> = (error: Error | null | undefined, result: T) => void

/** A picture of the package. Each operation gives the same picture again. */
type Tool = Record<string, (...args: unknown[]) => unknown>

interface Library {
  (path: string): Tool
  subClass(options: { readonly timeout: number }): Library
}

export interface NewPicture {
  readonly width: number
  readonly height: number
  readonly color: string
}

export interface ComparisonOptions {
  readonly file?: File
  readonly tolerance?: number
  readonly highlightColor?: string
}

export interface Comparison {
  readonly isEqual: boolean
  readonly equality: number
  readonly raw: string
}

/** The beginnings of files with pixels. */
const STARTS: readonly (readonly [format: string, start: RegExp])[] = [
  ['png', /^\x89PNG/],
  ['jpeg', /^\xff\xd8\xff/],
  ['gif', /^GIF8/],
  ['webp', /^RIFF.{4}WEBP/s],
  ['bmp', /^BM/],
  ['tiff', /^(II\*\0|MM\0\*)/],
]
const FORMATS = new Map([...STARTS.map(([name]) => [name, name] as const), ['jpg', 'jpeg'], ['tif', 'tiff']])
const INVALID_PATH = 'Invalid path'
/** Milliseconds for one run of the tool. */
const TIME_LIMIT = 60_000
/** A file of a few bytes can hold a picture that fills the disk. */
const MOST_PIXELS = 150_000_000
/** Mean difference of two pictures that still count as equal. */
const TOLERANCE = 0.4
const execute = promisify(execFile)

type Operations = Readonly<Record<Operation | FileOperation, (...args: unknown[]) => void>> &
  Readonly<Record<Query, () => Promise<unknown>>>

/** Only declares the operations, which stand in the table. */
const PictureOperations = Object as unknown as new () => Operations

export class GM extends PictureOperations {
  private readonly recorded: (readonly [name: string, args: readonly unknown[]])[] = []
  private readonly blank: NewPicture | undefined
  private source: File | undefined

  /** `source`: a file, the path of a permanent one, or a new picture. */
  constructor(
    private readonly app: Session,
    source: File | string | NewPicture,
  ) {
    super()
    if (typeof source === 'string') this.source = app.fs.file(source)
    else if (source instanceof File) this.source = source
    else {
      const { width, height, color } = source
      if (![width, height].every((length) => Number.isInteger(length) && length > 0) || !color)
        throw new Error('A new picture needs a width, a height and a colour')
      if (width * height > MOST_PIXELS) throw new Error('The picture would be too large')
      this.blank = source
    }
  }

  /**
   * Writes the picture to its file or to another path. That is another temporary file for one that a user has sent. To keep it, write
   * `getBuffer('jpeg')` into a file.
   */
  async save(path?: string): Promise<void> {
    const file = path === undefined ? this.source : this.app.fs.file(path, this.source?.type)
    await writeWhole(file, (target) => this.run((tool, done) => tool.write!(target, done)), this.chosenFormat)
    this.source = file
  }

  async getBuffer(format: string): Promise<Uint8Array> {
    const file = this.app.fs.file(`${generateUID36()}.${pixelFormat(format)}`, 'temp')
    try {
      await writeWhole(file, (target) => this.run((tool, done) => tool.write!(target, done)))
      return await file.readContent()
    } finally {
      await file.removeIfThere()
    }
  }

  async thumb(width: number, height: number, output: File, quality = 75): Promise<void> {
    await writeWhole(
      output,
      (target) => this.run((tool, done) => tool.thumb!(width, height, target, quality, done)),
      this.chosenFormat,
    )
  }

  /** Writes a picture between this one and the other. */
  async morph(other: File, output: File): Promise<void> {
    const from = await pathToRead(other)
    // The package looks for the result by this name, which must therefore be a mere path.
    await writeWhole(output, (_target, path) => this.run((tool, done) => tool.morph!(from, path, done)))
  }

  /** `file`: a picture of what differs is written there. */
  async compare(
    one: File,
    other: File,
    { file, tolerance = TOLERANCE, highlightColor }: ComparisonOptions = {},
  ): Promise<Comparison> {
    const pictures = [await pathToRead(one), await pathToRead(other)]
    const compared = ['compare', '-limit', 'pixels', String(MOST_PIXELS), '-metric', 'mse', ...pictures]
    if (highlightColor) compared.push('-highlight-color', highlightColor)
    const run = async (args: readonly string[]): Promise<string> => {
      const { stdout } = await execute('gm', args, { timeout: TIME_LIMIT })
      return stdout
    }
    const raw = await (file
      ? writeWhole(file, (target) => run([...compared, '-file', target]))
      : run(compared))
    const equality = Number(/Total: ([\d.]+)/.exec(raw)?.[1])
    return { isEqual: equality <= tolerance, equality, raw }
  }

  private get chosenFormat(): string | undefined {
    return this.recorded.findLast(([name]) => name === 'setFormat')?.[1][0] as string | undefined
  }

  protected record(name: string, args: readonly unknown[]): void {
    this.recorded.push([name, args])
  }

  protected async run<T>(end: (tool: Tool, done: Answer<T>) => unknown): Promise<T> {
    const { source, blank } = this
    const library = (await load()).subClass({ timeout: TIME_LIMIT })
    // The package's own form for new pictures can't measure them, and lays them over others instead of under them.
    const path = blank ? `xc:${blank.color}[${blank.width}x${blank.height}]` : await pathToRead(source)
    const tool = library(path)
    takeAll(tool)
    tool.in!('-limit', 'pixels', MOST_PIXELS)
    const names = this.recorded.map(([name]) => name)
    if (names.includes('drawText') && !names.includes('font')) tool.font!(await systemFont())
    for (const [name, args] of this.recorded) {
      const given = await Promise.all(args.map((argument) => pathOf(name, argument)))
      const [, colour] = /^(red|green|blue)Primary$/.exec(name) ?? []
      // The package writes these in a form that the tool refuses.
      if (name === 'transform') tool.out!('-transform')
      else if (colour) tool.out!(`-${colour}-primary`, given.join('x'))
      // The target names the format.
      else if (name !== 'setFormat') tool[name]!(...given)
    }
    return new Promise((resolve, reject) => {
      end(tool, (error, result) => (error ? reject(error) : resolve(result)))
    })
  }
}

for (const name of OPERATIONS)
  Object.defineProperty(GM.prototype, name, {
    value(this: GM, ...args: unknown[]) {
      for (const argument of args) mustBeHarmless(name, argument)
      if (name === 'drawText' && !args.slice(0, 2).every((place) => typeof place === 'number'))
        throw new Error('A text stands at two numbers')
      if (name === 'setFormat') this.record(name, [pixelFormat(String(args[0]))])
      else if (name === 'drawText') this.record(name, args.with(2, asWritten(String(args[2]))))
      else this.record(name, args)
    },
  })
for (const [name, access] of Object.entries(FILE_OPERATIONS))
  Object.defineProperty(GM.prototype, name, {
    value(this: GM, ...args: unknown[]) {
      for (const argument of args) {
        const isFontName = name === 'font' && typeof argument === 'string' && /^[a-z][\w-]*$/i.test(argument)
        const isPlain = ['number', 'boolean', 'undefined'].includes(typeof argument)
        if (isFileObject(argument)) checked(argument, access)
        else if (!isPlain && !isFontName) throw new Error(INVALID_PATH)
      }
      this.record(name, args)
    },
  })
for (const name of QUERIES)
  Object.defineProperty(GM.prototype, name, {
    value(this: GM) {
      return this.run((tool, done) => tool[name]!(done))
    },
  })

/** The one that the tool takes by itself is missing on many systems. */
async function systemFont(): Promise<string> {
  const found = await execute('fc-match', ['--format=%{file}', 'sans']).catch(() => undefined)
  if (found?.stdout) return found.stdout
  throw new Error(
    'Writing on pictures needs a font. Install the packages fontconfig and fonts-dejavu-core, or give a file with font()',
  )
}

async function load(): Promise<Library> {
  // The package has no types, which the compiler would look for.
  const name: string = 'gm'
  const { default: gm } = await optionalPackage(
    () => import(name) as Promise<{ default: Library }>,
    'gm',
    'Changing pictures',
  )
  return gm
}

/**
 * The package leaves out empty values. The tool would take what follows in their place, and the value after that for a file
 * or an address that it shall read.
 */
function takeAll(tool: Tool): void {
  for (const name of ['in', 'out']) {
    const add = tool[name]!
    tool[name] = (...words) =>
      add.apply(
        tool,
        words.map((word) => {
          if (word === '') return ' '
          if (typeof word === 'string' || Number.isFinite(word)) return String(word)
          throw new Error(`"${String(words[0])}" lacks a value`)
        }),
      )
  }
}

function mustBeHarmless(name: string, text: unknown): void {
  if (typeof text !== 'string') {
    const isPoint = Array.isArray(text) && text.every((part) => typeof part === 'number')
    if (isPoint || text === null || ['number', 'boolean', 'undefined'].includes(typeof text)) return
    throw new Error(`"${name}" takes texts, numbers and points`)
  }
  const isDrawing = /^(draw|setDraw)/.test(name) && name !== 'drawText'
  if (text.trimStart().startsWith('@') || (isDrawing && /@|\bimage\b/i.test(text)))
    throw new Error(`"${name}" can't show what a file holds`)
}

/**
 * The package only keeps quotes from ending the text, and a "\" before one would undo that. In place of "%d" the tool would write
 * the folder of the picture.
 */
function asWritten(text: string): string {
  return text.replaceAll('\\', '\\\\').replaceAll('%', '%%')
}

function isFileObject(given: unknown): given is File | Directory {
  return given instanceof File || given instanceof Directory
}

/** What the tool gets for an argument of an operation. */
async function pathOf(name: string, argument: unknown): Promise<unknown> {
  if (!isFileObject(argument)) return argument
  const path = checked(argument, FILE_OPERATIONS[name as FileOperation])
  const isPicture = argument instanceof File && name !== 'font' && name !== 'profile'
  return isPicture ? pathToRead(argument) : path
}

/** The file has the whole new picture or stays as it was. `chosen`: a format other than its name tells. */
async function writeWhole<T>(
  file: File | undefined,
  write: (target: string, path: string) => Promise<T>,
  chosen?: string,
): Promise<T> {
  const [format, path] = targetOf(file, chosen)
  const unfinished = `${path}.${crypto.randomUUID()}.${format}`
  try {
    const result = await write(`${format}:${unfinished}`, unfinished)
    await rename(unfinished, path)
    return result
  } finally {
    await rm(unfinished, { force: true })
  }
}

function checked(object: File | Directory, access: Access): string {
  const { driver } = object.fs
  const path = driver instanceof NodeDriver ? driver.checkPath(access, object) : null
  if (path === null) throw new Error(INVALID_PATH)
  return path
}

/** The format is named, so that the tool doesn't guess it from the name. */
function targetOf(file: File | undefined, chosen?: string): [format: string, path: string] {
  if (!file) throw new Error(INVALID_PATH)
  // Even so, the file shall pass for a picture everywhere.
  const usual = pixelFormat(file.extension())
  return [chosen ?? usual, checked(file, 'write')]
}

async function pathToRead(file: File | undefined): Promise<string> {
  if (!file) throw new Error(INVALID_PATH)
  const path = checked(file, 'read')
  const handle = await open(path)
  try {
    const { buffer } = await handle.read(Buffer.alloc(16), 0, 16, 0)
    const start = buffer.toString('latin1')
    const format = STARTS.find(([, known]) => known.test(start))?.[0]
    if (!format) throw new Error('The file is no picture that can be changed')
    return `${format}:${path}`
  } finally {
    await handle.close()
  }
}

function pixelFormat(name: string): string {
  const format = FORMATS.get(name.toLowerCase())
  if (!format) throw new Error(`Pictures can't be written as "${name}"`)
  return format
}
