// The file plugin of a played phone, with real files in a folder. Its errors have the codes of the real one.

import { appendFile, cp, mkdir, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises'
import { dirname, extname, join } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import type { PhonePlugin } from './playedPhone'

/**
 * One shape for all operations. The wrapper at the end casts to it without a check, so `from` and
 * `to` are there only for `rename` and `copy`.
 */
interface Options {
  path: string
  directory?: string
  data?: string
  encoding?: string
  recursive?: boolean
  from: string
  to: string
  toDirectory?: string
}

const URI = 'file://'
const CODES: Readonly<Record<string, string>> = { ENOENT: 'OS-PLUG-FILE-0008', EEXIST: 'OS-PLUG-FILE-0010' }
/**
 * Gives the stats or undefined. Whatever makes `stat` fail counts as absent.
 */
const isThere = (path: string): Promise<unknown> => stat(path).catch(() => undefined)

export function phoneFiles(folder: string, system: 'android' | 'ios' = 'android'): PhonePlugin {
  // With a directory the path lies below the test's folder: `a/b.txt` in `DATA` becomes
  // `DATA/a/b.txt` there. Without one it must be a whole file URI, as `writeFile` and `getUri`
  // return it, or a plain path, which is used as it is.
  const place = (path: string, directory?: string): string =>
    directory ? join(folder, directory, path) : path.startsWith(URI) ? fileURLToPath(path) : path
  const operations: Record<string, (options: Options) => Promise<unknown>> = {
    async writeFile({ path, directory, data = '', encoding, recursive }) {
      const file = place(path, directory)
      // Without `recursive` a missing parent folder makes the write fail with ENOENT, which the
      // wrapper turns into OS-PLUG-FILE-0008.
      if (recursive) await mkdir(dirname(file), { recursive })
      // Only the presence of an encoding counts, not its value: without one the data is base64,
      // here as in `appendFile` and `readFile`.
      await writeFile(file, Buffer.from(data, encoding ? 'utf8' : 'base64'))
      return { uri: pathToFileURL(file).href }
    },
    appendFile: ({ path, directory, data = '', encoding }) =>
      appendFile(place(path, directory), Buffer.from(data, encoding ? 'utf8' : 'base64')),
    readFile: async ({ path, directory, encoding }) => ({
      data: await readFile(place(path, directory), encoding ? 'utf8' : 'base64'),
    }),
    async mkdir({ path, directory, recursive }) {
      const made = place(path, directory)
      // Node's recursive `mkdir` accepts a folder that exists already, so this has to be checked
      // first.
      if (await isThere(made)) throw failure('EEXIST')
      await mkdir(made, { recursive })
    },
    rmdir: ({ path, directory, recursive }) => rm(place(path, directory), { recursive }),
    deleteFile: ({ path, directory }) => rm(place(path, directory)),
    // The entries are looked up together, and one that fails makes the whole listing fail.
    async readdir({ path, directory }) {
      const entries = await readdir(place(path, directory), { withFileTypes: true })
      return {
        files: await Promise.all(
          entries.map(async (entry) => infoOf(entry.name, join(place(path, directory), entry.name))),
        ),
      }
    },
    stat: ({ path, directory }) => infoOf(path.split('/').at(-1)!, place(path, directory)),
    /** What has no ending is taken for a folder, unless it is a file. */
    async getUri({ path, directory }) {
      const named = place(path, directory)
      const isFolder = await stat(named).then(
        (found) => found.isDirectory(),
        () => extname(named) === '',
      )
      // The URL keeps a slash at the end, so the address of a folder ends with one.
      return { uri: pathToFileURL(isFolder ? `${named}/` : named).href }
    },
    rename: ({ from, to, directory, toDirectory }) =>
      rename(place(from, directory), place(to, toDirectory ?? directory)),
    async copy({ from, to, directory, toDirectory }) {
      const [source, target] = [place(from, directory), place(to, toDirectory ?? directory)]
      // Node's `cp` would create the missing parent folders by itself, so the refusal must come
      // before it.
      if (!(await isThere(dirname(target)))) throw failure('ENOENT')
      // A folder is not merged into an existing target, but a file replaces an existing file. A
      // missing source already fails in this `stat`.
      if ((await stat(source)).isDirectory() && (await isThere(target))) throw failure('EEXIST')
      await cp(source, target, { recursive: true })
    },
  }
  // Wraps each operation under its own name, so that its rejections leave with the plugin's codes.
  // An error whose code is not in `CODES` keeps its own.
  return Object.fromEntries(
    Object.entries(operations).map(([name, run]) => [
      name,
      (options: object) =>
        run(options as Options).catch((error: NodeJS.ErrnoException) => {
          // For these, the code of an iPhone only says that it has failed.
          if (system === 'ios' && ['stat', 'readdir'].includes(name))
            throw Object.assign(new Error(`'${name}' failed with: Il file non esiste.`), {
              code: 'OS-PLUG-FILE-0013',
            })
          throw Object.assign(error, { code: CODES[error.code ?? ''] ?? error.code })
        }),
    ]),
  )
}

async function infoOf(name: string, path: string): Promise<object> {
  const { size, mtimeMs, ctimeMs } = await stat(path)
  const isFolder = (await stat(path)).isDirectory()
  return {
    name,
    type: isFolder ? 'directory' : 'file',
    size,
    mtime: mtimeMs,
    ctime: ctimeMs,
    uri: pathToFileURL(path).href,
  }
}

/**
 * Has the `code` property of Node's own errors, so the wrapper translates both alike.
 */
function failure(code: string): Error {
  return Object.assign(new Error(code), { code })
}
