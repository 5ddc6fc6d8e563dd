// The phone's files and its way to the web, for the file system of the apps.

import { isRecord } from '../../common/values'
import type { LauncherApp } from '../apps/app'
import { AppFiles } from '../files/appFiles'
import { fileErrorText } from '../files/errors'
import { requestForApp } from '../files/http'
import type { Adapter, Parameters } from './adapter'
import type { DeviceCall } from './deviceCall'

/**
 * `never[]` admits functions with parameters of any type into one table. In return, the compiler
 * doesn't check the arguments that `run` passes on.
 */
type Run = (files: AppFiles, ...args: never[]) => unknown

/** What an operation answers: a list with its result, or with its error in the place where the app looks for it. */
interface Answers {
  result: (value: unknown) => unknown[]
  error: (text: string) => unknown[]
}

/**
 * A length of 12 is answered as `[12]`, a failure as `[null, text]`: the error stands second.
 */
const VALUE: Answers = { result: (value) => [value], error: (text) => [null, text] }
/**
 * Without a value the error moves to the first place, and success is an empty list.
 */
const NOTHING: Answers = { result: () => [], error: (text) => [text] }
const REFUSED = 'Method not supported inside shell'

/**
 * Each operation takes the app's arguments in their order, after the files of that app. The second
 * entry decides where the app finds an error, so it has to fit what the app's callback expects.
 */
const OPERATIONS: ReadonlyMap<string, readonly [run: Run, answers: Answers]> = new Map<
  string,
  [Run, Answers]
>([
  ['getFileFullPath', [() => undefined, NOTHING]],
  ['close', [(files, file) => files.close(file), NOTHING]],
  ['createFile', [(files, file) => files.createFile(file), NOTHING]],
  ['openFile', [(files, file) => files.openFile(file), NOTHING]],
  ['openFileForAppend', [(files, file) => files.openFileForAppend(file), NOTHING]],
  ['write', [(files, file, data, ...where) => files.write(file, data, ...where), NOTHING]],
  ['copyFile', [(files, file, copy) => files.copyFile(file, copy), NOTHING]],
  ['renameObject', [(files, object, target) => files.renameObject(object, target), NOTHING]],
  ['deleteFile', [(files, file) => files.deleteFile(file), NOTHING]],
  ['unzip', [(files, archive, directory) => files.unzip(archive, directory), NOTHING]],
  ['mkDir', [(files, directory) => files.mkDir(directory), NOTHING]],
  ['copyDir', [(files, source, target) => files.copyDir(source, target), NOTHING]],
  ['removeDirRecursive', [(files, directory) => files.removeDirRecursive(directory), NOTHING]],
  ['fileExists', [(files, file) => files.fileExists(file), VALUE]],
  ['dirExists', [(files, directory) => files.dirExists(directory), VALUE]],
  ['getFilePublicUrl', [(files, file) => files.getFilePublicUrl(file), VALUE]],
  ['read', [(files, file, length, offset) => files.readBlock(file, length, offset), VALUE]],
  ['readAll', [(files, file) => files.readAll(file), VALUE]],
  ['fileLength', [(files, file) => files.fileLength(file), VALUE]],
  ['fileDateTime', [(files, file) => files.fileDateTime(file), VALUE]],
  ['readDirectory', [(files, directory, depth) => files.readDirectory(directory, depth), VALUE]],
  [
    'httpRequest',
    [(files, url: { url: string }, method, options) => requestForApp(files, url.url, method, options), VALUE],
  ],
])

export function shelldriverhandler(): Adapter {
  // Each app reaches its own files alone.
  const systems = new Map<LauncherApp, AppFiles>()
  return {
    operations: {
      /** `nid`: the app's file system. `cid`: the operation. The last argument is the number of the app's call. */
      async exec({ nid, cid, args }: Parameters, call: DeviceCall) {
        // Made at the first call of an app and kept until it stops, so that later calls work with
        // the same `AppFiles`.
        const files = systems.get(call.app) ?? new AppFiles(call.app)
        systems.set(call.app, files)
        // A copy, since `pop` would otherwise shorten the list in the app's message. From `[file,
        // 7]` the operation gets `[file]`, and 7 goes back as `cbId`.
        const given = Array.isArray(args) ? [...(args as unknown[])] : []
        const cbId = given.pop()
        const answer = await run(files, String(cid), given)
        const content = { result: { cbId, args: answer } }
        // The reply is addressed to the app's file system: the target of the call with `nid`
        // behind it. Failures travel the same way, because `run` turns them into a list instead of
        // throwing.
        call.reply({ obj: `${call.target}${String(nid)}`, id: 'CB', content })
      },
    },
    stopApp: (app) => systems.delete(app),
  }
}

async function run(files: AppFiles, name: string, args: readonly unknown[]): Promise<unknown[]> {
  // For an unknown name the refusal is given in the form of `NOTHING`, with its text in the first
  // place.
  const [operation, answers] = OPERATIONS.get(name) ?? [undefined, NOTHING]
  if (!operation) return answers.error(REFUSED)
  try {
    // A record with `_t` needs a text as its path before it reaches an operation. Other first
    // arguments, such as the `url` record of `httpRequest`, pass by this check.
    if (isRecord(args[0]) && '_t' in args[0] && typeof args[0].path !== 'string')
      return answers.error('Invalid path')
    // The `await` has to stay inside the `try`: without it, a promise that fails later would
    // escape the `catch`.
    return answers.result(await operation(files, ...(args as never[])))
  } catch (error) {
    return answers.error(fileErrorText(error))
  }
}
